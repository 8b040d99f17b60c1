// The two grids of what an item feeds, and the options of the declarations.
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "features/parameters/items/item_record.h"
#include "toolkit/common/code_fields.h"
#include "toolkit/screens/lists/memory_rows.h"

namespace ravo {
namespace {

enum Champ {
    GrilleCumuls = 17,
    Avantage = 20,
    GrilleDeclares = 21,
    Risque = 22,
    TauxTaxe = 24,
    CasDas = 27,
    Parts = 28,
    Rappel = 84,
    Contrat = 86,
    HeuresSupplementaires = 88,
    RappelDePaie = 89,
    BaseSpecifique = 150,
    SommesIsolees = 151,
    Exoneration = 152,
    BasePlafonnee = 153,
    Epargne = 156,
    AutresSommes = 157,
    TypeDePrime = 158,
    SiPrimePeriodique = 159,
    Financement = 170,
};
enum Colonne { CodeTotal = 1, LibelleTotal, Ajoute, Retranche };
enum Part : Byte { Patronale, Salariale, LesDeux };

constexpr int listeCumuls = 3;
constexpr int listeDeclares = 4;
constexpr int groupeCumuls = 203;
constexpr int groupeDeclares = 204;
constexpr int texteContrat = 8;
constexpr int primePeriodique = 2;
constexpr int primeDeRachat = 4;

} // namespace

void FicheRubrique::litTotaux()
{
    pageCotisation_ = estCotisation();
    cumuls_.lignes = cumulsDeLaRubrique(fiche);
    declares_.lignes = montantsDeclares(fiche.RU_type);
}

void FicheRubrique::declareTotals(GrilleTotaux& grille, int liste, int groupe, int champ)
{
    MemoryRows::declare(*this, liste, grille.lignes, [this, &grille](const auto& ligne) {
        grille.ligne = ligne;
        grille.ajoute = grille.ligne.sens(fiche) > 0;
        grille.retranche = grille.ligne.sens(fiche) < 0;
    });
    bind(groupe, CodeTotal, grille.ligne.code);
    bind(groupe, LibelleTotal, grille.ligne.libelle);
    bind(groupe, Ajoute, grille.ajoute);
    bind(groupe, Retranche, grille.retranche);

    onField(champ, [&, this](FieldCall& call) {
        if (!call.validating())
            return grille.ligne.disponible(fiche) ? Answer::Yes
                   : call.displaying()            ? Answer::Disabled
                                                  : Answer::No;
        if (!call.changed())
            return Answer::Yes;
        const int sens = call.field.CodeChamp == Ajoute ? 1 : -1;
        grille.ligne.fixeSens(fiche, call.value.integer() != 0 ? sens : 0);
        return Answer::YesRedisplay;
    });
}

void FicheRubrique::declareDeclarationFields()
{
    using enum Declaration;
    declareTotals(cumuls_, listeCumuls, groupeCumuls, GrilleCumuls);
    declareTotals(declares_, listeDeclares, groupeDeclares, GrilleDeclares);

    // Each option goes with one or two of the declared amounts.
    const auto optionOf = [this](int champ, Declaration declaration, std::vector<int> bits) {
        enabledIf(champ, [=, this] {
            return std::ranges::any_of(
                bits, [&](int bit) { return sensDeclare(fiche, declaration, bit) != 0; });
        });
    };
    optionOf(TauxTaxe, Das, {0});
    optionOf(Rappel, Divers2, {20, 22});
    optionOf(HeuresSupplementaires, DadsuTemps, {7, 9});
    optionOf(RappelDePaie, DadsuTemps, {17});
    optionOf(AutresSommes, DadsuTemps, {0});
    optionOf(Epargne, Dadsu, {26});
    optionOf(Financement, Dadsu, {27});
    enabledIf(Avantage, [this] {
        return sensDuCumul(fiche, Cumul::AvantagesEnNature) != 0 ||
               sensDeclare(fiche, Das2, 1) != 0;
    });
    declareTypeCode(BaseSpecifique, TypeTable::BaseBruteSpecifique, {7});
    declareTypeCode(SommesIsolees, TypeTable::SommesIsolees, {8, 9});
    declareTypeCode(Exoneration, TypeTable::Exoneration, {11, 12});
    declareTypeCode(BasePlafonnee, TypeTable::BaseBrutePlafonnee, {14});

    onValidate(Risque, [](FieldCall& call) {
        constexpr int dernierGroupe = 15;
        return call.value.integer() <= dernierGroupe ? Answer::YesRedisplay : Answer::No;
    });
    enabledIf(CasDas, [this] { return declareBasePlafonnee(fiche); });
    bind(200, 3, parts_);
    onField(Parts, [this](FieldCall& call) {
        if (call.validating() && call.changed()) {
            fiche.RU_PartSalariale = call.value.integer() != Patronale;
            fiche.RU_PartPatronal = call.value.integer() != Salariale;
        } else if (call.displaying()) {
            parts_ = !fiche.RU_PartSalariale ? Patronale
                     : fiche.RU_PartPatronal ? LesDeux
                                             : Salariale;
        }
        const bool asked = declareBasePlafonnee(fiche) && fiche.RU_das_cas != 1;
        return asked || call.validating() ? Answer::Yes : Answer::Disabled;
    });

    onValidate(TypeDePrime, [this](FieldCall& call) {
        if (call.changed() && call.value.integer() != primePeriodique)
            fiche.RU_PeriodiciteDeLaPrime = fiche.RU_PrimeVerseeATermeEchu = 0;
        return Answer::YesRedisplay;
    });
    enabledIf(SiPrimePeriodique, [this] {
        return fiche.RU_TypeDePrimeVersee == primePeriodique ||
               fiche.RU_TypeDePrimeVersee == primeDeRachat;
    });
    onField(Contrat, [this](FieldCall& call) {
        if (call.displaying())
            textes_[texteContrat] = libelleCode(NatureCode::ContratPrevoyance, call.value.text());
        return controleCode(call, NatureCode::ContratPrevoyance);
    });
}

void FicheRubrique::declareTypeCode(int champ, int table, std::initializer_list<int> bits)
{
    constexpr int premierTexte = 4;
    onField(champ, [=, this, bits = std::vector(bits)](FieldCall& call) {
        if (call.validating())
            return controleCode(call, NatureCode::CodeTable, table);
        if (call.displaying())
            textes_[premierTexte + champ - BaseSpecifique] =
                libelleCode(NatureCode::CodeTable, call.value.text(), table);
        const auto declared = [this](int bit) {
            return sensDeclare(fiche, Declaration::Dadsu, bit) != 0;
        };
        return std::ranges::any_of(bits, declared) ? Answer::Yes : Answer::Disabled;
    });
}

} // namespace ravo
