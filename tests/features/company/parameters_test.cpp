#include "company_screens.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/forms/decimals.h"
#include "core/payroll/employees/new_employee.h"
#include "core/runtime/choice_tables.h"

namespace ravo::test {
namespace {

using Parameters = CompanyScreens;

TEST_F(Parameters, PayrollParametersRefuseWhatWouldBreakStoredData)
{
    hirePaid("0001", 2000);
    menu(127);
    EXPECT_TRUE(user.enabled("Mois en cours")) << "nothing is closed yet";
    user.fill("Taux", "4");
    user.fill("Montants", "3");

    user.click("Calcul");
    user.fill("D'un bulletin/Cotisations", "90");
    user.fill("D'un bulletin modèle/Cotisations", "40");
    expectMessage(895);
    user.fill("D'un bulletin modèle/Cotisations", "85");
    user.fill("Cumuls d'un salarié", "100");
    expectMessage(895);
    user.fill("Cumuls d'un salarié", "700");

    user.click("Codification");
    EXPECT_FALSE(user.enabled("Matricule/Forme"));
    user.fill("Service/Forme", "eee");
    user.click("Libellés");
    user.fill("Mode 3", "Carte");
    user.click("Enregistrer");

    EXPECT_EQ(parametresPaie().PP_MaxiCOTMod, 85);
    EXPECT_EQ(parametresPaie().PP_MaxiCumul, 700);
    EXPECT_EQ(parametresPaie().PP_.Masque[1].Justification, 1);
    EXPECT_EQ(SAISVARS_NbDecimales(GenreDecimales::Taux), 4);
    EXPECT_EQ(LibelleCodeTable(65, 3), "Carte");
    menu(120);
    EXPECT_EQ(user.text("Capital"), "0,000");
}

TEST_F(Parameters, AnEmployeesCodeFollowsTheChosenForm)
{
    menu(127);
    user.click("Codification");
    user.fill("Matricule/Forme", "leee");
    user.click("Enregistrer");
    EXPECT_EQ(proposeMatricule(), std::nullopt) << "nobody has given the letter";
    hirePaid("H009", 2000);
    EXPECT_EQ(proposeMatricule(), "H010");
}

// The plan brings eight digits; the company's accountant may have six.
TEST_F(Parameters, TheAccountsFollowAnotherNumberOfDigits)
{
    menu(127);
    user.click("Comptabilité");
    user.fill("Général/Forme", "EEE");
    EXPECT_THAT(user.boxText(), Says("seuls des zéros"));
    user.press(Qt::Key_Return);
    user.fill("Général/Forme", "EEEEEE");
    user.click("Enregistrer");
    std::set<QString> accounts;
    for (const F_CPG& each : records(openFile<F_CPG>(), 1))
        accounts.insert(each.CG_Compte.text());
    EXPECT_TRUE(accounts.contains("641100"));
    EXPECT_TRUE(accounts.contains(parametresPaie().PP_CollectifSalarie.text()));
    int entries = 0;
    for (const F_ECR& each : records(openFile<F_ECR>(), 1)) {
        EXPECT_TRUE(accounts.contains(each.EG_CompteGeneral.text()));
        ++entries;
    }
    EXPECT_GT(entries, 0);
}

TEST_F(Parameters, FewerDecimalsNameWhatThePayWouldRound)
{
    const auto sites = openFile<F_ETA>();
    ASSERT_TRUE(hasRecord(SPREMIERE(sites, 1)));
    sites->ET_.AT_[0].Taux = 2.35F;
    ASSERT_TRUE(written(SMODIFIER(sites)));
    hirePaid("0001", 2000);
    enter(2200, Element::TauxSalarial, 1.375);
    save();
    menu(127);
    user.fill("Taux", "2");
    EXPECT_THAT(user.boxText(), Says(" : calculé"));
    EXPECT_THAT(user.boxText(), Says("salarié 0001, 2200"));
    user.click("Non");
    user.fill("Constantes", "");
    EXPECT_THAT(user.boxText(), Says("les salaires et les heures"));
    EXPECT_THAT(user.boxText(), Says("accidents du travail : 2,35"));
    user.click("Non");
    user.fill("Montants", "0");
    EXPECT_THAT(user.boxText(), Says("ce que la paie calcule"));
    user.click("Non");
    EXPECT_EQ(user.text("Montants"), "2");
}

// The lines of that bracket would leave the payslips.
TEST_F(Parameters, NoBracketOfTheContributionsMayBeEmpty)
{
    menu(127);
    user.click("Calcul");
    for (const auto& [champ, valeur] :
         {std::pair("Plafond de la tranche B", ""), {"Plafond de la tranche C", "3"}}) {
        const QString avant = user.text(champ);
        user.fill(champ, valeur);
        user.click("Enregistrer");
        EXPECT_THAT(user.boxText(), Says("disparaîtraient des bulletins")) << champ;
        user.click("OK");
        user.fill(champ, avant);
    }
    user.fill("Plafond d'abattement", "");
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("Plafond d'abattement : 0"));
    user.click("Oui");
    EXPECT_EQ(parametresPaie().PP_Plafond_Abat, 0);
    EXPECT_EQ(parametresPaie().PP_RapportTB, 4);
}

TEST_F(Parameters, TheYearEndsTheMonthBeforeItStarts)
{
    menu(127);
    user.choose("Début de l'année de paie", "avril");
    EXPECT_THAT(user.boxText(), Says("déclarations annuelles"));
    user.press(Qt::Key_Return);
    user.click("Enregistrer");
    EXPECT_EQ(parametresPaie().PP_FinAnnee, 3);
}

TEST_F(Parameters, ANumberDrawnWhileTheirScreenIsOpenIsNotDrawnAgain)
{
    menu(127);
    user.fill("Taux", "4");
    const int drawn = DonneNumeroLienSuivantCourant().value();
    user.click("Enregistrer");
    EXPECT_EQ(DonneNumeroLienSuivantCourant(), drawn + 1);
}

TEST_F(Parameters, AWrongSiretOnlyWarnsAndTheCompanyPrints)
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
    EXPECT_THAT(pdf.text(), Holds("SIRET 999 123 458 00014"));
}

TEST_F(Parameters, TheCountryOfTheCompanyIsACodeAndItsPrintHasTheWholeAddress)
{
    menu(120);
    user.click("Coordonnées");
    user.fill("Pays", "BEL");
    user.fill("Télécopie", "02 500 00 00");
    user.click("Enregistrer");
    EXPECT_EQ(parametresSociete().PS_CodePays, "BEL");
    EXPECT_EQ(parametresSociete().PS_Adr.Pays, "Belgique");
    const PrintedPdf pdf;
    menu(121);
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), testing::AllOf(Holds("Belgique"), Holds("02 500 00 00")));

    // What a closing keeps
    menu(127);
    user.click("Comptabilité");
    user.click("Garder après la clôture celle qui est propre à un salarié");
    user.click("Enregistrer");
    EXPECT_EQ(parametresPaie().PP_ReportConges, 3);
}

TEST_F(Parameters, ANewCompanyHasFourActiveTrainingSteps)
{
    F_PARFOR_ETA etape;
    ASSERT_TRUE(Get_PARFOR(1, etape));
    EXPECT_EQ(etape.FE_.FORM_.CodeEtape, "PRE");
    ASSERT_TRUE(Get_PARFOR(6, etape));
    EXPECT_FALSE(etape.FE_.FORM_.Actif);
}

} // namespace
} // namespace ravo::test
