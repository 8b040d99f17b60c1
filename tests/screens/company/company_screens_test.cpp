#include "database/company/bases.h"
#include "datamodel/company/company.h"
#include "datamodel/records/F_ETC.h"
#include "datamodel/records/F_ORG.h"
#include "datamodel/records/F_PARFOR_ETA.h"
#include "datamodel/records/F_RIB.h"
#include "datamodel/sheets/sheets.h"
#include "datamodel/tables/code_tables.h"
#include "datamodel/tables/lookups.h"
#include "forms/decimals.h"
#include "forms/marks/marked_set.h"
#include "runtime/code_tables.h"
#include "screens/company/code_fields.h"
#include "screens/company/establishments/establishments.h"
#include "screens/company/registration.h"
#include "screens/company/tables/code_table_screens.h"
#include "screens/company/tables/units.h"
#include "session/commands.h"
#include "support/payroll/payroll_fixture.h"
#include "support/print/printed_pdf.h"
#include "support/ui/scenario.h"

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Not;

class CompanyScreens : public ::testing::Test, public PayrollCompany {
protected:
    CompanyScreens() { registerCompanyScreens(); }

    void menu(int commande)
    {
        user.run([=] { runCommand(commande); });
    }

    void expectMessage(int number)
    {
        EXPECT_THAT(user.messages(), Contains(number)) << user.boxText().toStdString();
        user.click("OK");
    }

    void createEstablishment()
    {
        menu(116);
        user.command("Créer");
        user.fill("Code", "1");
        expectMessage(1);
        user.fill("Code", "2");
        user.fill("Nom", "Agence de Nantes");
        user.fill("Convention collective", "BOIS");
        user.click("Créer");
        user.fill("Intitulé", "Industries du bois");
        user.click("Enregistrer");
        user.click("Accidents du travail");
        user.fill("Taux 1/Taux %", "2,35");
        user.command("Enregistrer");
    }

    template <typename R>
    int count()
    {
        return SFINFO(openFile<R>()).used;
    }

    Scenario user;
};

TEST_F(CompanyScreens, AnEstablishmentGetsItsAgreementRateBankAndFundAndTakesThemAway)
{
    createEstablishment();
    user.selectRow("Agence de Nantes");
    user.command("Banques");
    user.command("Créer");
    user.fill("Banque", "Banque de la Maine");
    user.fill("Code banque", "99901");
    user.fill("Code guichet", "1426");
    user.fill("Compte", "4081050724");
    user.click("Enregistrer");
    EXPECT_THAT(user.rows(), ElementsAre(Says("FR76 9990 1014 2604 0810 5072 411")));
    user.command("Fermer");

    user.command("Caisses");
    for (const char* affiliation : {"", "A-42"}) {
        user.command(*affiliation ? "Modifier" : "Créer");
        user.fill(*affiliation ? "Numéro d'affiliation" : "Caisse",
                  *affiliation ? affiliation : "1");
        user.click("Enregistrer");
        EXPECT_EQ((*records(openFile<F_ETC>(), 1).begin()).EC_Modifiee, *affiliation != 0);
    }
    user.command("Fermer");

    const auto stored = openFile<F_ETA>();
    ASSERT_TRUE(ChercheEtablissement(stored, "   2"));
    EXPECT_FLOAT_EQ(stored->ET_.AT_[0].Taux, 2.35F);
    EXPECT_EQ(stored->ET_ClotureConges[0], moisClotureNonDefini);
    EXPECT_EQ(libelleCode(NatureCode::ConventionCollective, stored->CO_Convention),
              "Industries du bois");

    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(count<F_ETA>(), 1);
    EXPECT_EQ(count<F_RIB>() + count<F_ETC>(), 0);
    user.command("Supprimer"); // the main one
    expectMessage(3);
}

TEST_F(CompanyScreens, EstablishmentsArePrintedOverARangeAndTickedForABatch)
{
    createEstablishment();
    const PrintedPdf pdf;
    user.command("Imprimer");
    user.fill("Du code", "2");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Convention collective Industries du bois"));
    EXPECT_THAT(pdf.text(), Holds("2,35"));
    EXPECT_EQ(pdf.text().count("SIRET"), 1);

    EnsembleMarques exclus;
    user.run([&] { ETA_L_ChoisitEtablissement(exclus); });
    user.selectRow("Agence de Nantes");
    user.command("Écarter");
    user.command("Fermer");
    ASSERT_EQ(exclus.count(), 1);
    const auto left = openFile<F_ETA>();
    readRecord(left, exclus.positions().front());
    EXPECT_EQ(left->ET_Code, "   2");
}

TEST_F(CompanyScreens, UnitsAreCreatedByKindChosenAndKeptWhileInUse)
{
    menu(112);
    for (const char* code : {"ATEL", "PAIE"}) {
        user.command("Créer");
        user.fill("Code", code);
        user.fill("Intitulé", QString("Service ") + code);
        user.click("Enregistrer");
    }
    user.command("Créer");
    user.fill("Code", "PAIE");
    expectMessage(1);
    user.fill("Code", "X");
    user.click("Fermer");

    user.click("Catégories");
    EXPECT_THAT(user.rows(), IsEmpty());
    user.command("Créer");
    user.fill("Code", "10");
    user.choose("Statut conventionnel", "Autre cadre");
    user.click("Enregistrer");
    const auto categorie = openFile<F_ORG>();
    SDERNIERE(categorie, 1);
    EXPECT_EQ(categorie->OR_StatutProf, "12");

    QString chosen;
    user.run([&] { SelectionneUniteOrganisation(TypeUnite::Service, chosen, "B"); });
    EXPECT_THAT(user.rows(), ElementsAre("PAIE|Service PAIE"));
    user.command("Choisir");
    ASSERT_EQ(chosen, "PAIE");

    hirePaid("0001", 2000);
    fiche().FP_Affectation_.Service = chosen;
    save();
    user.click("Services");
    user.selectRow("PAIE");
    user.command("Supprimer");
    expectMessage(3);
    user.selectRow("ATEL");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_THAT(user.rows(), ElementsAre("PAIE|Service PAIE"));

    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("PAIE Service PAIE"));
}

TEST_F(CompanyScreens, ATableTakesCodesInItsOwnFormAndPrintsOnlyThem)
{
    menu(109);
    user.command("Créer");
    user.fill("Code", "300");
    EXPECT_EQ(user.focusedLabel(), "Code");
    user.fill("Code", "007");
    user.fill("Intitulé", "Portugaise");
    user.click("Pays de l'Union européenne");
    user.click("Enregistrer");
    const auto tables = openFile<F_TAB>();
    ASSERT_TRUE(TABLE_ChercheCode(tables, TypeTable::Nationalite, "  7"));
    EXPECT_EQ(tables->TA_CodeBilanSocial, "L");

    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("7 Portugaise"));
    EXPECT_THAT(pdf.text(), Not(Holds("Démission")));
}

TEST_F(CompanyScreens, ACodeThatBelongsToAFundIsFreeForAnother)
{
    for (const int caisse : {1, 2, 1}) {
        user.run([=] {
            QString code;
            TABLE_G_GereCode({TypeTable::Classification, caisse}, code);
        });
        user.fill("Code", "N1");
        if (!user.messages().empty())
            break;
        user.click("Enregistrer");
    }
    expectMessage(1);
    user.run([] { TAB_L_ChoisitCode({TypeTable::Classification, 2}, {}); });
    EXPECT_EQ(user.rows().size(), 1);
}

TEST_F(CompanyScreens, ARenamedFunctionReachesThoseWhoHoldIt)
{
    create<F_TAB>(
        [](F_TAB& code) { TABLE_PrepareCle(code, TypeTable::FonctionEntreprise, "CHEF"); });
    const int numero = hirePaid("0001", 2000);
    fiche().FP_CodeFctEntreprise = "CHEF";
    save();

    menu(337);
    user.command("Modifier");
    user.fill("Intitulé", "Chef d'atelier");
    user.click("Enregistrer");
    user.click("Oui");

    LIRE_SAL(files(), numero, LireSal::Tout);
    EXPECT_EQ(fiche().FP_Affectation_.EmploiOccupe, "Chef d'atelier");
}

TEST_F(CompanyScreens, PayrollParametersRefuseWhatWouldBreakStoredData)
{
    hirePaid("0001", 2000);
    menu(127);
    EXPECT_FALSE(user.enabled("Mois en cours"));
    user.fill("Taux", "4");
    user.fill("Montants", "3");

    user.click("Calcul");
    user.fill("D'un bulletin/Cotisations", "60");
    user.fill("D'un bulletin modèle/Cotisations", "40");
    expectMessage(895);
    user.fill("D'un bulletin modèle/Cotisations", "55");

    user.click("Codification");
    EXPECT_FALSE(user.enabled("Matricule/Forme"));
    user.fill("Service/Forme", "eee");
    user.click("Libellés");
    user.fill("Mode 3", "Carte");
    user.click("Enregistrer");

    EXPECT_EQ(parametresPaie().PP_MaxiCOTMod, 55);
    EXPECT_EQ(parametresPaie().PP_.Masque[1].Justification, 1);
    EXPECT_EQ(SAISVARS_NbDecimales(GenreDecimales::Taux), 4);
    EXPECT_EQ(LibelleCodeTable(65, 3), "Carte");
    menu(120);
    EXPECT_EQ(user.text("Capital"), "0,000");
}

TEST_F(CompanyScreens, TheYearEndsTheMonthBeforeItStarts)
{
    menu(127);
    user.choose("Début de l'année de paie", "avril");
    user.click("Enregistrer");
    EXPECT_EQ(parametresPaie().PP_FinAnnee, 3);
}

TEST_F(CompanyScreens, AWrongSiretOnlyWarnsAndTheCompanyPrints)
{
    menu(120);
    user.fill("Raison sociale", "Ateliers Martin");
    user.fill("SIRET", "99912345800014");
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("SIRET"));
    user.click("OK");
    EXPECT_EQ(parametresSociete().PS_Raison, "Ateliers Martin");

    const PrintedPdf pdf;
    menu(121);
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("SIRET 99912345800014"));
}

TEST_F(CompanyScreens, ANewCompanyHasFourActiveTrainingSteps)
{
    F_PARFOR_ETA etape;
    ASSERT_TRUE(Get_PARFOR(1, etape));
    EXPECT_EQ(etape.FE_.FORM_.CodeEtape, "INS");
    ASSERT_TRUE(Get_PARFOR(6, etape));
    EXPECT_FALSE(etape.FE_.FORM_.Actif);
}

} // namespace
} // namespace ravo::test
