// The company's tables: codes, their masks and lookups, funds and payroll items.
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_ETC.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/TAdresse.h"
#include "core/datamodel/tables/addresses.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/code_tables.h"
#include "core/datamodel/tables/das_parameters.h"
#include "core/datamodel/tables/ducs_organisms.h"
#include "core/datamodel/tables/fund_copies.h"
#include "core/datamodel/tables/pay_items.h"
#include "core/forms/input_masks.h"
#include "core/runtime/dates.h"
#include "support/company/company_fixture.h"

namespace ravo {
namespace {

class Tables : public test::CompanyTest {};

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

TEST(Addresses, HaveNumberedFields)
{
    TAdresse adresse{.Commune = "Lyon", .Pays = "France"};
    EXPECT_EQ(DonneChampAdresse(3, adresse).text(), "Lyon");
    EXPECT_EQ(DonneChampAdresse(10, adresse).text(), "France");
    EXPECT_FALSE(DonneChampAdresse(12, adresse));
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

TEST(Organisations, HaveAFamilyThatTellsHowADeclarationIsWritten)
{
    EXPECT_EQ(TObjetDUCS::TypeOrganisme("1z"), 0);
    EXPECT_EQ(TObjetDUCS::TypeOrganisme("8a"), 6);
    EXPECT_EQ(TObjetDUCS::TypeOrganisme("93"), 10);
    EXPECT_EQ(TObjetDUCS::GroupeOrganisme("27"), 1);

    F_DUCS1 entete;
    entete.D1_Annee = entete.D1_AnneeEditee = 11;
    entete.D1_Trimestre = entete.D1_TrimestreEdite = 3;
    entete.D1_Mois = entete.D1_MoisEdite = 2;
    EXPECT_EQ(TObjetDUCS::FormatePeriodeEditee(entete, "30"), (ValeurDUCS{3, "201108"}));
    EXPECT_EQ(TObjetDUCS::FormatePeriodeEditee(entete, "10"), (ValeurDUCS{0, "1132"}));
    EXPECT_EQ(TObjetDUCS::NatureDeclaration(entete, "30", false), 5);
    EXPECT_EQ(TObjetDUCS::NatureDeclaration(entete, "20", true), 3);
    const DayNumber first = JourDepuisDate(1, 8, 2011);
    EXPECT_EQ(TObjetDUCS::FormatePeriodeDeclaration(entete, "20", first, first),
              (ValeurDUCS{0, "20110801-20110801"}));
    EXPECT_EQ(TObjetDUCS::FormatePeriodeCaisse("60", first, first), ValeurDUCS());
    EXPECT_EQ(TObjetDUCS::FormateDateOrganisme("10", first, true), (ValeurDUCS{0, "00000000"}));
    EXPECT_EQ(TObjetDUCS::FormateDateASSEDIC("20", first, 2, false), (ValeurDUCS{1, "01"}));
    EXPECT_EQ(TObjetDUCS::FormateDateQualifiee(first), (QStringList{"138", "20110801", "102"}));

    entete.D1_TrimestreEdite = 4;
    entete.D1_MoisEdite = 3;
    const auto reference = TObjetDUCS::ReferencePaiement(entete, "20", "031", "12345");
    EXPECT_EQ(reference.texte, "99S220114312345" + QString(14, ' '));
    EXPECT_EQ(TObjetDUCS::ReferencePaiement(entete, "10", "z10", {}),
              (TObjetDUCS::Reference{"CR", "URSSAF 1143"}));
    EXPECT_EQ(TObjetDUCS::CodeModePaiement("30", "031"), "OR");
    EXPECT_EQ(TObjetDUCS::CodeModePaiement("10", "031"), "");

    EXPECT_EQ(TObjetDUCS::MontantEDI("30", 2, 12.25), 1225);
    EXPECT_EQ(TObjetDUCS::MontantEDI("10", 2, 1234.567), 1235);
    EXPECT_EQ(TObjetDUCS::MontantEDIAvecSigne("30", 2, -5, 10), 1500);
    EXPECT_EQ(TObjetDUCS::MontantEDIPositif("30", 2, -5), 0);
    EXPECT_EQ(TObjetDUCS::TauxEDI(2, 7.3), 73000);
    EXPECT_EQ(TObjetDUCS::CodeMontantSigne("10", false, "568P", -1), 0);
    EXPECT_EQ(TObjetDUCS::CodeLigneSigne("10", false, 4, 5, false, -1), 7);
    EXPECT_EQ(TObjetDUCS::LimiteCode8(3, 0x80 | 9), 3);
    entete.D1_EffCT_.F_EmploiJ = 4;
    EXPECT_EQ(TObjetDUCS::DonneEffectif(entete.D1_EffAss_, entete.D1_EffCT_, 18), 4);
    EXPECT_EQ(TObjetDUCS::DonneEffectif(entete.D1_EffAss_, entete.D1_EffCT_, 29), 0);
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

TEST(Categories, TheQualificationOfAJob)
{
    constexpr Byte representant = 5;
    const struct {
        int type;
        const char* pcs;
        Byte modalite, expected; // of choice list 171, from 0
    } cases[] = {
        {TypeCategorie::Ouvrier, "682a", 0, 0},
        {TypeCategorie::Ouvrier, "632c", 0, 1},
        {TypeCategorie::Employe, "543a", 0, 2},
        {TypeCategorie::Intermediaire, "474a", 0, 3},
        {TypeCategorie::Intermediaire, "485a", 0, 4},
        {TypeCategorie::AutreCadre, "388a", 0, 5},
        {TypeCategorie::Employe, "463a", representant, 6},
    };
    for (const auto& entry : cases) {
        F_RENSSAL fiche;
        fiche.FP_CategorielConvention = Byte(entry.type);
        fiche.FP_DAS_.CodeINSEE = entry.pcs;
        fiche.FP_ModaliteDeLActivite = entry.modalite;
        EXPECT_EQ(qualificationDe(fiche), entry.expected) << entry.pcs;
    }
}

TEST_F(Tables, TheParametersOfAnnualDeclarationsAreMadeOnceFromTheHoursWorked)
{
    const auto parametres = openFile<F_DAS0>();
    ASSERT_TRUE(ChargeParametresDAS(parametres));
    EXPECT_EQ(parametres->D0_DefHeureAT_, parametresPaie().PP_DefTotalHTrav_);
    EXPECT_EQ(parametres->D0_Diviseur.value(), 52);
    EXPECT_TRUE(parametres->D0_ConstanteAAjouter.test(8));

    parametres->D0_Diviseur.setValue(47);
    ASSERT_TRUE(written(SMODIFIER(parametres)));
    ASSERT_TRUE(ChargeParametresDAS(parametres));
    EXPECT_EQ(parametres->D0_Diviseur.value(), 47);
    EXPECT_EQ(SFINFO(parametres).used, 1);
}

} // namespace
} // namespace ravo
