#include "features/training/cost_grid.h"

#include "core/datamodel/tables/table_types.h"
#include "core/runtime/interaction.h"
#include "core/session/rights.h"
#include "features/training/training_codes.h"
#include "toolkit/fields/constant_values.h"

namespace ravo {

namespace {

using namespace Cout;

enum Liste { Lignes = 4, Groupes = 7 };
enum Groupe { Colonnes = 203, ColonnesDesGroupes = 207, Totaux = 222 };
enum Champ {
    Nature = 176,
    Collectif,
    TypeFinancement = 180,
    Organisme,
    PremierMontant, // in the order of the totals
    Cadre = 190
};
enum Commandes { Retirer = 301, ParType, ParOrganisme };

enum Colonne {
    CodeNature = 1,
    Intitule,
    IndColl,
    Financement = 6,
    OrganismeFinanceur,
    CadreDeLaLigne = 12,
    PremiereColonneMontant = 101
};

} // namespace

JeuModes GrilleDeCouts::modes(Genre genre)
{
    enum Famille { Toujours, Budgets, ReelsIndividuels, Reels, Cadres };
    switch (genre) {
    case Genre::Stage:
        return {Toujours, Budgets};
    case Genre::Session:
        return {Toujours, Budgets, ReelsIndividuels, Reels};
    default:
        return {Toujours, ReelsIndividuels, Cadres};
    }
}

GrilleDeCouts::GrilleDeCouts(ContexteStandard& ecran, Options options)
    : ecran_(ecran), options_(std::move(options)),
      lignes_(
          ecran, Lignes, Colonnes,
          [this](LigneDeCout& ligne, int numero) { return colonne(ligne, numero); },
          [](const LigneDeCout& ligne) { return ligne.estVide(); })
{
    declareColonnes();
    ecran.bindGroup(Totaux, [this](int rang) -> ValueRef { return totaux_.at(rang - 1); });
    MemoryRows::declare(ecran, Groupes, groupes_,
                        [this](const RegroupementDeCouts& groupe) { groupe_ = groupe; });
    ecran.bindGroup(ColonnesDesGroupes, [this](int numero) -> ValueRef {
        return numero == 1   ? ValueRef(groupe_.code)
               : numero == 2 ? ValueRef(groupe_.intitule)
                             : ValueRef(groupe_.montants.at(numero - 3));
    });
    ecran.FIN_STD_DeclareCommande(Retirer, [this] {
        if (!options_.modifiable() || lignes_.courante().estVide())
            return ScreenAnswer::Stay;
        lignes_.remove();
        remplacee_ = {};
        change();
        return ScreenAnswer::Redisplay;
    });
    ecran.FIN_STD_DeclareCommande(ParType, [this] { return distribute(false); });
    ecran.FIN_STD_DeclareCommande(ParOrganisme, [this] { return distribute(true); });
}

void GrilleDeCouts::set(const LignesDeCout& lignes)
{
    remplacee_ = {};
    replace(lignes);
    modifiee_ = false;
}

void GrilleDeCouts::replace(const LignesDeCout& lignes)
{
    lignes_.set(lignes);
    change();
}

void GrilleDeCouts::recompute()
{
    LignesDeCout lignes = lignes_.lignes();
    computeCouts(lignes, options_.regles());
    replace(lignes);
}

// The amounts go with the nature, and come back when it was mistyped and is put right.
void GrilleDeCouts::remplace(const LigneDeCout& avant, const LigneDeCout& neuve)
{
    LigneDeCout& ligne = lignes_.courante();
    if (remplacee_.rang != &ligne)
        remplacee_ = {&ligne, avant};
    const bool putRight =
        neuve.nature == remplacee_.avant.nature && neuve.collectif == remplacee_.avant.collectif;
    ligne = putRight ? remplacee_.avant : neuve;
    ligne.typeFinancement = neuve.typeFinancement;
    ligne.organisme = neuve.organisme;
    ligne.cadre = neuve.cadre;
}

void GrilleDeCouts::change()
{
    modifiee_ = true;
    const LignesDeCout montrees =
        options_.payeCachee() ? sansPaye(lignes_.lignes()) : lignes_.lignes();
    totaux_ = totalDe(montrees);
    groupes_ = regroupe(montrees);
}

bool GrilleDeCouts::isCache(const LigneDeCout& ligne, int montant) const
{
    return ligne.isPaye(montant) && options_.payeCachee();
}

ValueRef GrilleDeCouts::colonne(LigneDeCout& ligne, int numero)
{
    switch (numero) {
    case CodeNature:
        return ligne.nature;
    case Intitule:
        return libelle_ = intituleGRH(TypeTableGRH::NatureCout, ligne.nature);
    case IndColl:
        return ligne.collectif;
    case Financement:
        return ligne.typeFinancement;
    case OrganismeFinanceur:
        return ligne.organisme;
    case CadreDeLaLigne:
        return ligne.cadre;
    default:
        if (isCache(ligne, numero - PremiereColonneMontant))
            return zero_ = 0;
        return ligne.montants.at(numero - PremiereColonneMontant);
    }
}

void GrilleDeCouts::declareColonnes()
{
    const auto declare = [this](int champ, std::function<bool()> ouvert, FieldHandler valide,
                                FieldHandler montre = {}) {
        ecran_.onField(champ, {.display = std::move(montre),
                               .enter =
                                   [this, ouvert](FieldCall&) {
                                       return options_.modifiable() && ouvert() ? Answer::Yes
                                                                                : Answer::LockCell;
                                   },
                               .validate = siChange(std::move(valide))});
    };
    const auto toujours = [] { return true; };
    const auto remplie = [this] { return !lignes_.courante().estVide(); };
    declare(Nature, toujours, [this](FieldCall& call) { return enterNature(call); });
    declare(
        Collectif,
        [this] {
            const int type = lignes_.courante().typeCalcul;
            return !lignes_.courante().estVide() && options_.genre != Genre::Participant &&
                   (type == TypeCalculCout::Saisi || type == TypeCalculCout::MinimumGaranti);
        },
        [this](FieldCall& call) {
            LigneDeCout avant = lignes_.courante();
            avant.collectif = Byte(call.before.integer());
            LigneDeCout neuve = avant;
            neuve.montants = {};
            neuve.collectif = Byte(call.value.integer());
            remplace(avant, neuve);
            change();
            return Answer::YesRedisplay;
        });
    for (const auto& [champ, type] : {std::pair(TypeFinancement, TypeTableGRH::TypeFinancement),
                                      {Organisme, TypeTableGRH::OrganismeFinancement},
                                      {Cadre, TypeTableGRH::CadreFonctionnement}})
        declare(
            champ, remplie, [this, type](FieldCall& call) { return enterFinancement(call, type); },
            [type](FieldCall& call) {
                montreIntituleDuCode(call.field, intituleGRH(type, call.value.text()));
                return Answer::Yes;
            });
    for (int i = 0; i < NombreDeMontants; ++i) {
        const auto montant = Montant(i);
        declare(
            PremierMontant + i,
            [=, this] {
                const LigneDeCout& ligne = lignes_.courante();
                return canEnter(ligne, montant) && !isCache(ligne, montant);
            },
            [=, this](FieldCall& call) { return enter(call, montant); });
    }
}

Answer GrilleDeCouts::enterNature(FieldCall& call)
{
    LigneDeCout& ligne = lignes_.courante();
    // A nature that this screen cannot value is refused, with the list of the others.
    const QString typed =
        codeDeFormation(NatureCode::CodeTableGRH, TypeTableGRH::NatureCout, call.value.text());
    const int type = codeGRH(TypeTableGRH::NatureCout, typed).TG_.TypeCalcul;
    const bool sansValeur = options_.genre == Genre::Participant
                                ? type == TypeCalculCout::SalaireEtCharges
                                : options_.genre == Genre::Stage && type != TypeCalculCout::Saisi &&
                                      type != TypeCalculCout::MinimumGaranti;
    if (sansValeur && !call.zoom())
        call.command = commandeZoom;
    const Answer answer =
        checkCodeDeFormation(call, NatureCode::CodeTableGRH, TypeTableGRH::NatureCout);
    if (!accepts(answer))
        return answer;
    ligne.nature = call.value.text(); // the cell already holds what was typed, without its mask
    if (call.value.text().trimmed().isEmpty()) {
        ligne = {};
        remplacee_ = {};
    } else if (call.value.text() != call.before.text() || call.zoom()) {
        LigneDeCout avant = ligne;
        avant.nature = call.before.text();
        LigneDeCout neuve = ligne;
        takeOneNature(neuve, codeGRH(TypeTableGRH::NatureCout, call.value.text()));
        neuve.montants = {};
        if (options_.genre == Genre::Participant)
            neuve.collectif = 0;
        remplace(avant, neuve);
        LignesDeCout toutes = lignes_.lignes();
        propageFinancement(toutes);
        lignes_.set(toutes);
    }
    recompute();
    call.value.setText(lignes_.courante().nature.text());
    return Answer::YesRedisplay;
}

Answer GrilleDeCouts::enterFinancement(FieldCall& call, int type)
{
    const Answer answer = checkCodeDeFormation(call, NatureCode::CodeTableGRH, type);
    if (accepts(answer))
        modifiee_ = true;
    return answer;
}

Answer GrilleDeCouts::enter(FieldCall& call, Montant montant)
{
    LigneDeCout& ligne = lignes_.courante();
    const double valeur = call.value.number();
    ligne.montants[montant] = call.before.number(); // the cell already holds the new one
    if (valeur < 0 || !enterMontant(ligne, montant, valeur, options_.regles()))
        return Answer::No;
    remplacee_ = {};
    change();
    return Answer::YesRedisplay;
}

ScreenAnswer GrilleDeCouts::distribute(bool parOrganisme)
{
    const LigneDeCout ligne = lignes_.courante();
    const auto& financement = parOrganisme ? ligne.organisme : ligne.typeFinancement;
    if (!options_.modifiable() || ligne.estVide() || financement.isBlank()) {
        bip_erreur();
        return ScreenAnswer::Stay;
    }
    if (isCache(ligne, Reel)) {
        reportMissingRight();
        return ScreenAnswer::Stay;
    }
    LignesDeCout parts = ventileCout(ligne, parOrganisme, options_.genre != Genre::Stage);
    if (parts.empty())
        return ScreenAnswer::Stay;
    totalLignes(parts, options_.regles());
    lignes_.replace(parts);
    remplacee_ = {};
    change();
    return ScreenAnswer::Redisplay;
}

} // namespace ravo
