// The distribution of one cost line over several financings: shares are typed as amounts or as
// percentages, of two pairs of amounts for a course and of four for a session.
#include "core/datamodel/helpers/roundings.h"
#include "core/datamodel/tables/table_types.h"
#include "core/forms/decimals.h"
#include "core/runtime/interaction.h"
#include "features/training/cost_grid.h"
#include "features/training/training_codes.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {

namespace {

constexpr int ecranVentilation = 1318;
constexpr int messagePourcentages = 96;
constexpr int paires = 4;
enum Groupe { Colonnes = 210, Totaux = 211 };
enum Champ { Code = 321, PremiereValeur }; // then an amount and a percentage for each pair
enum Commandes { Reste = 119 };

struct Part {
    ShortString<10> code;
    std::array<double, 2 * paires> valeurs{}; // amount, percentage...

    bool operator==(const Part&) const = default;
};

class Ventilation : public ContexteStandard {
public:
    Ventilation(const LigneDeCout& ligne, bool parOrganisme)
        : ligne_(ligne),
          type_(parOrganisme ? TypeTableGRH::OrganismeFinancement : TypeTableGRH::TypeFinancement)
    {
        bind("nature", nature_ = ligne.nature.text().trimmed() + "  " +
                                 intituleGRH(TypeTableGRH::NatureCout, ligne.nature));
        bindGroup(Totaux, [this](int rang) -> ValueRef { return totaux_.at(rang - 1); });
        Part premiere{.code = parOrganisme ? ligne.organisme : ligne.typeFinancement};
        for (int paire = 0; paire < paires; ++paire) {
            premiere.valeurs[2 * paire] = total(paire);
            premiere.valeurs[2 * paire + 1] = total(paire) == 0 ? 0 : 100;
        }
        parts_.set(proposees_ = {premiere});
        additionne();

        onValidate(Code, [this](FieldCall& call) {
            const Answer answer = checkCodeDeFormation(call, NatureCode::CodeTableGRH, type_);
            Part& part = parts_.courante();
            if (accepts(answer) && !call.value.text().trimmed().isEmpty() &&
                part.valeurs == decltype(part.valeurs){})
                complete();
            additionne();
            return accepts(answer) ? Answer::YesRedisplay : answer;
        });
        for (int i = 0; i < 2 * paires; ++i)
            onField(PremiereValeur + i,
                    {.enter =
                         [=, this](FieldCall&) {
                             return total(i / 2) != 0 && !parts_.courante().code.isBlank()
                                        ? Answer::Yes
                                        : Answer::LockCell;
                         },
                     .validate = siChange([=, this](FieldCall& call) { return enter(call, i); })});
        FIN_STD_DeclareCommande(Reste, [this] {
            complete();
            additionne();
            return ScreenAnswer::Redisplay;
        });
        declareSaving([this] { return parts_.lignes() != proposees_; },
                      [this] { return validate(); });
    }

    LignesDeCout resultat;

private:
    // The amounts to distribute: budget, its deductible part, then the real ones.
    int rangDuMontant(int paire) const { return 2 * paire + (ligne_.collectif ? 1 : 0); }
    double total(int paire) const { return ligne_.montants[rangDuMontant(paire)]; }

    double montantDe(int paire, double pourcentage) const
    {
        return ArrondiSelonDecimales(GenreDecimales::Montants, total(paire) * pourcentage / 100);
    }

    Answer enter(FieldCall& call, int rang)
    {
        const double valeur = call.value.number();
        if (valeur < 0)
            return Answer::No;
        auto& valeurs = parts_.courante().valeurs;
        const int paire = rang / 2;
        const bool montant = rang % 2 == 0;
        const double avant = montant ? valeurs[rang + 1] : call.before.number();
        valeurs[rang] = valeur;
        if (montant)
            valeurs[rang + 1] = valeur / total(paire) * 100;
        else
            valeurs[rang - 1] = montantDe(paire, valeur);
        // The deductible part is shared in the same way, until another share is typed for it.
        constexpr double arrondis = 0.1;
        if (paire % 2 == 0 && total(paire + 1) != 0 &&
            std::abs(valeurs[2 * paire + 3] - avant) < arrondis) {
            valeurs[2 * paire + 3] = valeurs[2 * paire + 1];
            valeurs[2 * paire + 2] = montantDe(paire + 1, valeurs[2 * paire + 1]);
        }
        additionne();
        return Answer::YesRedisplay;
    }

    // The current share takes what the others have left.
    void complete()
    {
        Part& courante = parts_.courante();
        courante.valeurs = {};
        additionne();
        for (int paire = 0; paire < paires; ++paire) {
            const double reste = std::max(total(paire) - totaux_[2 * paire], 0.0);
            courante.valeurs[2 * paire] = reste;
            courante.valeurs[2 * paire + 1] = total(paire) == 0 ? 0 : reste / total(paire) * 100;
        }
    }

    void additionne()
    {
        totaux_ = {};
        for (const Part& part : parts_.lignes()) {
            for (std::size_t i = 0; i < totaux_.size(); ++i)
                totaux_[i] += part.valeurs[i];
        }
    }

    bool validate()
    {
        std::vector<Part> parts = parts_.lignes();
        for (int paire = 0; paire < paires; ++paire) {
            constexpr double tolerance = 0.01;
            if (total(paire) != 0 && std::abs(totaux_[2 * paire + 1] - 100) >= tolerance) {
                MAIN_AfficheMessage(Boite::Information, messagePourcentages);
                return false;
            }
        }
        for (const Part& part : parts) {
            LigneDeCout& ligne = resultat.emplace_back(ligne_);
            (type_ == TypeTableGRH::OrganismeFinancement ? ligne.organisme
                                                         : ligne.typeFinancement) = part.code;
            ligne.montants = {};
            if (resultat.size() > 1)
                ligne.identifiant = 0;
        }
        for (int paire = 0; paire < paires; ++paire) {
            std::vector<double> poids;
            for (const Part& part : parts)
                poids.push_back(part.valeurs[2 * paire]);
            const std::vector<double> montants = partage(total(paire), poids);
            for (std::size_t i = 0; i < resultat.size(); ++i)
                resultat[i].montants[rangDuMontant(paire)] = montants[i];
        }
        return true;
    }

    const LigneDeCout ligne_;
    const int type_;
    QString nature_;
    QString libelle_;
    std::array<double, 2 * paires> totaux_{};
    std::vector<Part> proposees_;
    LignesSaisies<Part> parts_{*this, 9, Colonnes,
                               [this](Part& part, int colonne) -> ValueRef {
                                   if (colonne == 1)
                                       return part.code;
                                   if (colonne == 2)
                                       return libelle_ = intituleGRH(type_, part.code);
                                   return part.valeurs.at(colonne - 3);
                               },
                               [](const Part& part) { return part.code.isBlank(); }};
};

} // namespace

LignesDeCout ventileCout(const LigneDeCout& ligne, bool parOrganisme, bool avecReel)
{
    const auto ventilation = std::make_shared<Ventilation>(ligne, parOrganisme);
    OuvreEcran(ecranVentilation, ventilation,
               {.modes = avecReel ? JeuModes{0, 1, 2} : JeuModes{0, 1}, .alwaysModal = true});
    return ventilation->resultat;
}

} // namespace ravo
