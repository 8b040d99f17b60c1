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
    GrilleDeclares = 21,
    SiPrimePeriodique = 159,
};
enum Colonne { CodeTotal = 1, LibelleTotal, Ajoute, Retranche };
enum Part : Byte { Patronale, Salariale, LesDeux };

constexpr int listeCumuls = 3;
constexpr int listeDeclares = 4;
constexpr int groupeCumuls = 203;
constexpr int groupeDeclares = 204;
constexpr int primePeriodique = 2;
constexpr int primeDeRachat = 4;

} // namespace

void FicheRubrique::readTotaux()
{
    pageCotisation_ = isCotisation();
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
        grille.ligne.setSens(fiche, call.value.integer() != 0 ? sens : 0);
        return Answer::YesRedisplay;
    });
}

void FicheRubrique::declareDeclarationFields()
{
    using enum Declaration;
    declareTotals(cumuls_, listeCumuls, groupeCumuls, GrilleCumuls);
    declareTotals(declares_, listeDeclares, groupeDeclares, GrilleDeclares);

    // Each option goes with one or two of the declared amounts.
    const auto optionOf = [this](const FieldKey& champ, Declaration declaration,
                                 std::vector<int> bits) {
        enabledIf(champ, [=, this] {
            return std::ranges::any_of(
                bits, [&](int bit) { return sensDeclare(fiche, declaration, bit) != 0; });
        });
    };
    optionOf(fiche.RU_DasTaux, Das, {0});
    optionOf(fiche.RU_AATPeriodicite, Divers2, {20, 22});
    optionOf(fiche.RU_TypeDeRemunerationHS, DadsuTemps, {7, 9});
    optionOf(fiche.RU_TypeDeRappelDePaie, DadsuTemps, {17});
    optionOf(fiche.RU_TypeAutresSommesExonerees, DadsuTemps, {0});
    optionOf(fiche.RU_TypeDEpargneSalariale, Dadsu, {26});
    optionOf(fiche.RU_TypeFinanceAvantagesPart, Dadsu, {27});
    enabledIf(fiche.RU_das_avnat, [this] {
        return sensDuCumul(fiche, Cumul::AvantagesEnNature) != 0 ||
               sensDeclare(fiche, Das2, 1) != 0;
    });
    declareTypeCode(fiche.RU_TypeBaseBruteSpecifique, "libelleBaseSpecifique",
                    TypeTable::BaseBruteSpecifique, {7});
    declareTypeCode(fiche.RU_TypeSommesIsolees, "libelleSommesIsolees", TypeTable::SommesIsolees,
                    {8, 9});
    declareTypeCode(fiche.RU_TypeExoneration, "libelleExoneration", TypeTable::Exoneration,
                    {11, 12});
    declareTypeCode(fiche.RU_TypeBaseBrutePlafonnee, "libelleBasePlafonnee",
                    TypeTable::BaseBrutePlafonnee, {14});

    onValidate(fiche.RU_DASRisque, [](FieldCall& call) {
        constexpr int dernierGroupe = 15;
        return call.value.integer() <= dernierGroupe ? Answer::YesRedisplay : Answer::No;
    });
    enabledIf(fiche.RU_das_cas, [this] { return declareBasePlafonnee(fiche); });
    bind("parts", parts_);
    onField(parts_, [this](FieldCall& call) {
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

    onValidate(fiche.RU_TypeDePrimeVersee, [this](FieldCall& call) {
        if (call.changed() && call.value.integer() != primePeriodique)
            fiche.RU_PeriodiciteDeLaPrime = fiche.RU_PrimeVerseeATermeEchu = 0;
        return Answer::YesRedisplay;
    });
    enabledIf(SiPrimePeriodique, [this] {
        return fiche.RU_TypeDePrimeVersee == primePeriodique ||
               fiche.RU_TypeDePrimeVersee == primeDeRachat;
    });
    bind("nomContrat", nomContrat_);
    onField(fiche.RU_ContratPrevoyance, [this](FieldCall& call) {
        if (call.displaying())
            nomContrat_ = libelleCode(NatureCode::ContratPrevoyance, call.value.text());
        return controlCode(call, NatureCode::ContratPrevoyance);
    });
}

void FicheRubrique::declareTypeCode(const FieldKey& champ, const QString& libelle, int table,
                                    std::initializer_list<int> bits)
{
    QString& intitule = libelles_[libelle];
    bind(libelle, intitule);
    onField(champ, [=, this, &intitule, bits = std::vector(bits)](FieldCall& call) {
        if (call.validating())
            return controlCode(call, NatureCode::CodeTable, table);
        if (call.displaying())
            intitule = libelleCode(NatureCode::CodeTable, call.value.text(), table);
        const auto declared = [this](int bit) {
            return sensDeclare(fiche, Declaration::Dadsu, bit) != 0;
        };
        return std::ranges::any_of(bits, declared) ? Answer::Yes : Answer::Disabled;
    });
}

} // namespace ravo
