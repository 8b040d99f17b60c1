// Codes, their masks and lookups; bank accounts; roundings and quarters.
#include "datamodel/helpers/quarters.h"
#include "datamodel/helpers/roundings.h"
#include "datamodel/records/F_DUCS1.h"
#include "datamodel/records/F_ETC.h"
#include "datamodel/records/F_KES.h"
#include "datamodel/tables/bank_accounts.h"
#include "datamodel/tables/code_masks.h"
#include "datamodel/tables/code_tables.h"
#include "datamodel/tables/fund_copies.h"
#include "datamodel/tables/pay_items.h"
#include "forms/input_masks.h"
#include "runtime/dates.h"
#include "support/company/company_fixture.h"

#include <cmath>

namespace ravo {
namespace {

class Tables : public test::CompanyTest {};

TEST(Roundings, APowerOfTenIgnoresBinaryNoise)
{
    struct {
        int pas, methode;
        double valeur, expected;
    } const cases[] = {
        {3, 1, 2.679, 2.67}, {3, 2, 2.671, 2.68}, {3, 1, -12.341, -12.35}, {3, 1, 1.15, 1.15},
        {3, 2, 1.1, 1.1},    {1, 0, 2.5, 3},      {1, 0, -2.5, -3},        {3, 3, 2.675, 2.68},
        {0, 1, 2.5, 2.5},    {6, 1, 2.5, 2.5},    {5, 1, 1e300, 1e300},
    };
    for (const auto& [pas, methode, valeur, expected] : cases)
        EXPECT_EQ(ArrondiPuissanceDix(pas, methode, valeur), expected) << valeur;
    EXPECT_FALSE(std::signbit(ArrondiPuissanceDix(1, MethodeArrondi::Superieur, -0.4)));
}

TEST(Roundings, TheNextWholeNumber)
{
    for (const auto& [valeur, expected] : {std::pair{2.1, 3}, {-2.5, -1}, {4, 4}, {1.1 * 100, 110}})
        EXPECT_EQ(ArrondiSelonType(valeur, TypeArrondi::EntierSuivant, 0), expected);
}

TEST(CodeMasks, TheNextCode)
{
    struct {
        const char *forme, *code, *next;
        Byte justification = 0;
    } const cases[] = {
        {"AA", "99", nullptr},    {"LE", "A9", "B0"},    {"AAAAAAAAAA", "12", "13"},
        {"EEE", "  9", " 10", 1}, {"LL", " Z", "AA", 1}, {"EE-EE", "01-99", "02-00"},
        {"AA", "", nullptr},      {"BE", "19", nullptr}, {"", "1", nullptr},
    };
    for (const auto& entry : cases) {
        QString code = entry.code;
        const TMasqueCode masque{.Forme = entry.forme, .Justification = entry.justification};
        EXPECT_EQ(CodeSuivant(masque, code), entry.next != nullptr) << entry.code;
        EXPECT_EQ(code, entry.next ? entry.next : entry.code);
    }
}

TEST(CodeMasks, EachTableHasItsForm)
{
    for (const auto& [type, completed] : {std::pair{TypeTable::RuptureDUCS + 0, "____7"},
                                          {TypeTable::Nationalite, "  7"},
                                          {TypeTable::TypeEntree, "7 "},
                                          {200, "7         "}}) {
        TABLE_DefinitMasqueCode(type);
        EXPECT_EQ(MASQUE_Applique(masqueDesCodes, false, "7"), completed);
    }
}

TEST(CodeTables, TitlesRunOverTwoLists)
{
    EXPECT_EQ(titreTable(TypeTable::Metier), "Métiers");
    EXPECT_EQ(titreTable(TypeTable::RegimeChomage), "Régimes d'assurance chômage");
    EXPECT_EQ(titreTableGRH(TypeTableGRH::NatureCout), "Natures de coûts");
    EXPECT_EQ(titreTableGRH(TypeTableGRH::StatutSouhait), "Statuts des souhaits");
    EXPECT_EQ(TABGRH_DonneTableSQL(19), "T_CRITERESEVAL3");
    EXPECT_EQ(TABGRH_DonneTableSQL(16), "");
}

TEST_F(Tables, ACodeIsUniqueWithinItsFundAndAnEmptyOneIsSearchedOnlyOnRequest)
{
    const auto tables = openFile<F_TAB>();
    const auto add = [&](int caisse, const char* code) {
        TABLE_PrepareCleComplete(tables, TypeTable::CodeDUCS, caisse, 0, code, {});
        return written(SCREER(tables));
    };
    EXPECT_TRUE(add(1, "100") && add(2, "100") && add(1, ""));
    EXPECT_FALSE(add(1, "100"));

    EXPECT_TRUE(TABLE_ChercheCode(tables, TypeTable::CodeDUCS, "100"));
    EXPECT_FALSE(TABLE_ChercheCode(tables, TypeTable::Pays, "100"));
    EXPECT_FALSE(TABLE_ChercheCode(tables, TypeTable::CodeDUCS, ""));
    EXPECT_TRUE(TABLE_ChercheCode(tables, TypeTable::CodeDUCS, "", true));
}

TEST_F(Tables, TheKeyOfABankAccount)
{
    TRibCFONB rib{"20041", "01005", "0500013M026", "06"};
    EXPECT_TRUE(CleRibValide(rib));

    rib.Cle = "07";
    EXPECT_FALSE(ControleRib(rib, false, true));
    EXPECT_EQ(rib.Cle, "07");
    user.answers = {Reponse::Oui};
    EXPECT_TRUE(ControleRib(rib, false, true));
    EXPECT_EQ(rib.Cle, "06");

    TRibCFONB multiple{"00000", "00000", "00000000097", "00"};
    EXPECT_TRUE(ControleRib(multiple, false, false));
    EXPECT_EQ(multiple.Cle, "97");
}

TEST_F(Tables, OnlyOneEstablishmentsAccountsAreDeleted)
{
    for (const auto& [code, numero] : {std::pair{"1", 2}, {"1", 5}, {"2", 1}})
        create<F_RIB>([&](F_RIB& rib) { PrepareCleRib(rib, ribEtablissement, code, numero); });

    EXPECT_TRUE(SupprimeRibs(openFile<F_RIB>(), ribEtablissement, "1"));

    ASSERT_EQ(all<F_RIB>().size(), 1u);
    EXPECT_EQ(all<F_RIB>()[0].ET_Code, "2");
}

TEST(FundCopies, AnEstablishmentsOwnFieldsAreNoPartOfTheCopy)
{
    F_KES caisse;
    caisse.KE_Banque_[2].Taux = 40;
    F_ETC organisme{.ET_Code = "1", .EC_AcomptesVerses = 500};
    EXPECT_FALSE(AdresseOrganismeIdentiqueCaisse(organisme, caisse));

    CopieCaisseVersAdresseOrganisme(caisse, organisme);

    EXPECT_TRUE(AdresseOrganismeIdentiqueCaisse(organisme, caisse));
    EXPECT_EQ(organisme.EC_AcomptesVerses, 500);
}

TEST_F(Tables, CountingItemsLeavesTheFileOnItsRecord)
{
    for (const auto& [type, code] : {std::pair{1, 10}, {2, 2100}, {2, 2200}, {2, 2300}, {3, 8000}})
        create<F_RUB>([&](F_RUB& rubrique) {
            PrepareCleRubriqueType(rubrique, type, code);
            rubrique.ZR_RU_FlagInfosGenerales = code == 2200 ? 0x80 : 0;
        });
    const auto rubriques = openFile<F_RUB>();
    SPREMIERE(rubriques, 1);

    EXPECT_EQ(NombreRubriquesDuType(rubriques, 2), 2);

    SAVANCER(rubriques, 1);
    EXPECT_EQ(rubriques->RU_Rubrique, 2100);
}

TEST_F(Tables, QuartersAndReturnsFollowTheCompanysYear)
{
    const auto periode = [](Byte trimestre, Byte mois) {
        const Periode p = PeriodeDUCS({.D1_Annee = 26, .D1_Trimestre = trimestre, .D1_Mois = mois});
        return FormateDate(p.debut) + " " + FormateDate(p.fin);
    };
    EXPECT_EQ(periode(1, 2), "01/02/2026 28/02/2026");
    EXPECT_EQ(periode(4, 0), "01/10/2026 31/12/2026");
    EXPECT_EQ(periode(0, 0), "01/01/2026 31/12/2026");

    setParameters([](F_PAI& parametres) { parametres.PP_DebutAnnee = 5; });
    EXPECT_EQ(periode(3, 0), "01/11/2026 31/01/2027");
    EXPECT_EQ(periode(4, 0), "01/02/2026 30/04/2026");
    EXPECT_EQ(periode(0, 0), "01/05/2025 30/04/2026");
    EXPECT_EQ(NumeroTrimestre(3, false), 4);
    EXPECT_EQ(MoisDansTrimestre(3, false), 2);
    EXPECT_EQ(NumeroTrimestre(3, true), 1);
}

} // namespace
} // namespace ravo
