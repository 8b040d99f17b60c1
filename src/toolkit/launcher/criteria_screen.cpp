#include "toolkit/launcher/criteria_screen.h"

#include "core/datamodel/company/run_mode.h"
#include "core/forms/input_masks.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/interaction.h"
#include "core/runtime/text_forms.h"
#include "core/session/choosers.h"
#include "toolkit/fields/choices/choice_fields.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int groupeCritere = 200;
enum Champ { Genre = 1, BorneInf = 2, BorneSup = 3, GenreChoisi = 6, Rupture = 10, Total = 11 };
enum Fonction { ChoixDuGenre = 2, SaisieInf = 3, SaisieSup = 4, Cases = 5, Grille = 10 };
constexpr int tableCriteres = 38;
constexpr int lignesDeSelection = 4;
constexpr int lignesDeTri = 5;

// With the bounds that let every code through.
Critere critereOuvert(int genre)
{
    F_SEL scratch;
    return *TRIS_InsereCritere(scratch, genre);
}

// A bound need not be a code, but one that fits the mask is laid out as codes are: "1" is "0001".
QString asStored(const QString& typed, int genre)
{
    const MasqueSaisie mask = MASQUE_Lit(isCritereDAffectation(genre) ? genre : masqueMatricule);
    const std::optional<QString> code = mask.arrange(typed.toUpper());
    return code && !typed.isEmpty() ? mask.complete(*code) : typed;
}

bool inOrder(const QString& lower, const QString& upper)
{
    return foldText(lower) <= foldText(upper);
}

class EcranCriteres : public ContexteStandard {
public:
    EcranCriteres(const F_SEL& selection, const OptionsCriteres& options) : options_(options)
    {
        const auto inUse = criteresDe(selection);
        lignes.assign(inUse.begin(), inUse.end());
        if (lignes.empty())
            lignes.push_back(critereOuvert(GenreCritere::Matricule));

        bindGroup(groupeCritere, [this](int numero) { return champ(numero); });
        grille_->procLigne = [this, opening = true](RowRequest request) mutable {
            if (request != RowRequest::Current)
                return RowAnswer::Accept;
            grille_->nbLignes = int(lignes.size());
            if (std::exchange(opening, false))
                LigneCouranteMemoire = grille_->nbLignes;
            return RowAnswer::Accept;
        };
        handlers().addList(grille_->numero, grille_);

        onField(ChoixDuGenre, {.display = [this](FieldCall& call) { return offreGenres(call); }});
        const FieldHandler enter = [](FieldCall&) { return yesIf(!EstModeTraitementLot()); };
        for (const int fonction : {SaisieInf, SaisieSup})
            onField(fonction, {.enter = enter, .validate = [this](FieldCall& call) {
                                   return validateBorne(call);
                               }});
        onField(
            Cases,
            {.display = [this](FieldCall&) { return isLast() ? Answer::Disabled : Answer::Yes; },
             .enter = enter,
             .validate = [this](FieldCall& call) { return validateCase(call); }});
        onValidate(Grille, [this](FieldCall& call) {
            if (call.command != Commande::Creer && call.command != Commande::Supprimer)
                return Answer::Yes;
            execute(call.command);
            return Answer::YesRedisplay;
        });
        for (const int commande : {Commande::Creer, Commande::Supprimer}) {
            FIN_STD_DeclareCommande(commande, [this, commande] {
                execute(commande);
                return ScreenAnswer::Redisplay;
            });
        }
    }

    std::vector<Critere> lignes;

private:
    int rang() const { return std::clamp(LigneCouranteMemoire, 1, int(lignes.size())) - 1; }
    Critere& ligne() { return lignes[rang()]; }
    bool isLast() const { return rang() + 1 == std::ssize(lignes); }
    bool estImpose(const Critere& critere) const
    {
        return critere.No < options_.imposes.size() && options_.imposes[critere.No];
    }

    ValueRef champ(int numero)
    {
        Critere& critere = ligne();
        const int genre =
            critere.No == GenreCritere::NomDeNaissance ? GenreCritere::Nom : critere.No;
        switch (numero) {
        case Genre:
            return libelle_ = LibelleCodeTable(tableCriteres, genre + 1);
        case BorneInf:
            return critere.BorneInf;
        case BorneSup:
            return critere.BorneSup;
        case Rupture:
            return critere.Rupture;
        case Total:
            return critere.Total;
        case GenreChoisi:
            return genreChoisi_;
        default:
            return {};
        }
    }

    Answer offreGenres(FieldCall& call)
    {
        std::bitset<32> offerts;
        for (int genre = GenreCritere::Departement; genre <= GenreCritere::Etablissement; ++genre)
            offerts.set(genre);
        offerts[GenreCritere::Nom] = options_.tri && lignes.back().No == GenreCritere::Matricule;
        for (const Critere& critere : lignes)
            offerts.reset(critere.No % offerts.size());
        if (!offerts[genreChoisi_] && offerts.any())
            genreChoisi_ = std::countr_zero(offerts.to_ulong());

        AjouteCodes(call.field, offerts.to_ulong());
        RetireCodes(call.field, ~offerts.to_ulong());
        const bool editable = !EstModeTraitementLot();
        MENU_ActiveCommande(editable && offerts.any(), Commande::Creer);
        MENU_ActiveCommande(editable, Commande::Supprimer);
        return editable && offerts.any() ? Answer::Yes : Answer::Disabled;
    }

    Answer validateBorne(FieldCall& call)
    {
        const Critere& critere = ligne();
        const bool upper = call.field.CodeChamp == BorneSup;
        if (!call.zoom() && !call.changed())
            return Answer::Yes;
        QString code = asStored(call.value.text().trimmed(), critere.No);
        if (call.zoom()) {
            code = critere.BorneInf;
            if (!chooseBorne(critere.No, code))
                return Answer::No;
        }
        if (!upper)
            code = trimmedRight(code);
        if (upper && code.isEmpty())
            code = critereOuvert(critere.No).BorneSup;
        if (!(upper ? inOrder(critere.BorneInf, code) : inOrder(code, critere.BorneSup)))
            return Answer::No;
        call.value.setText(code);
        return Answer::YesRedisplay;
    }

    // A total needs a break. In a sort a break needs those above it; in a plain selection it brings
    // those below.
    Answer validateCase(FieldCall& call)
    {
        const bool checked = call.value.integer() != 0;
        if (call.field.CodeChamp == Total && !checked)
            return Answer::Yes;
        const int last = int(lignes.size()) - 1;
        for (int other = 0; other < last; ++other) {
            if (other != rang() && (other < rang()) != (checked == options_.tri))
                continue;
            lignes[other].Rupture = checked;
            lignes[other].Total &= checked;
        }
        return Answer::YesRedisplay;
    }

    void execute(int commande)
    {
        if (EstModeTraitementLot() || !(commande == Commande::Creer ? insert() : remove()))
            bip_erreur();
    }

    bool insert()
    {
        if (genreChoisi_ == GenreCritere::Nom) {
            lignes.back().No = GenreCritere::Nom;
            return true;
        }
        const bool oneMore = options_.tri && lignes.back().No != GenreCritere::Nom;
        if (std::ssize(lignes) >= (oneMore ? lignesDeTri : lignesDeSelection) ||
            std::ranges::count(lignes, genreChoisi_, &Critere::No) != 0)
            return false;
        auto at = lignes.begin() + rang();
        while (at + 1 != lignes.end() && estImpose(*at))
            ++at;
        at = lignes.insert(at, critereOuvert(genreChoisi_));
        // Staying on the same criterion puts the next one after this one.
        LigneCouranteMemoire = int(at - lignes.begin()) + 2;
        return true;
    }

    bool remove()
    {
        if (estImpose(ligne()) || (isLast() && ligne().No != GenreCritere::Nom))
            return false;
        genreChoisi_ = ligne().No;
        if (isLast())
            ligne().No = GenreCritere::Matricule;
        else
            lignes.erase(lignes.begin() + rang());
        return true;
    }

    const OptionsCriteres options_;
    const std::shared_ptr<DescripteurListe> grille_ = std::make_shared<DescripteurListe>();
    QString libelle_;
    Byte genreChoisi_ = 0;
};

} // namespace

bool chooseBorne(int genre, QString& code)
{
    FileOwner apart;
    DemandeCode demande{
        .owner = apart, .nature = NatureCode::Salarie, .code = code, .liste = true, .accepte = {}};
    if (genre == GenreCritere::Etablissement) {
        demande.nature = NatureCode::Etablissement;
    } else if (isCritereDAffectation(genre)) {
        demande.nature = NatureCode::UniteOrganisation;
        demande.type = genre - GenreCritere::Departement;
    } else if (genre == GenreCritere::Analytique || genre > GenreCritere::NomDeNaissance) {
        return false;
    }
    return hasCode(ChoisitCodeParNature(demande));
}

bool restreint(const F_SEL& criteres)
{
    return std::ranges::any_of(criteresDe(criteres), [](const Critere& critere) {
        return !critere.BorneInf.isBlank() ||
               borneSuperieure(critere) != borneSuperieure(critereOuvert(critere.No));
    });
}

bool SEL_G_ChoisitSelection(F_SEL& criteres, const OptionsCriteres& options)
{
    const auto ecran = std::make_shared<EcranCriteres>(criteres, options);
    if (OuvreEcran(options.ecran, ecran, {.alwaysModal = true}) != Commande::Valider)
        return false;
    criteres.SE_Ventil = {};
    std::ranges::copy(ecran->lignes, criteres.SE_Ventil.begin());
    criteres.SE_NbCriteres = ecran->lignes.size();
    return true;
}

void registerCriteriaScreen()
{
    for (const int ecran : {EcranCriteresEdition, EcranTri, EcranSelection}) {
        declareScreenSample(ecran, [ecran] {
            F_SEL criteres;
            TRIS_RazCriteres(criteres);
            TRIS_InsereCritere(criteres, GenreCritere::Etablissement, 1, true, true);
            SEL_G_ChoisitSelection(criteres, {.ecran = ecran});
        });
    }
}

} // namespace ravo
