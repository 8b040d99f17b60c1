// The batches of the pay cycle, through the menus, on the sample company in February.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/pay_calendar.h"
#include "core/datamodel/company/run_mode.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/employee/payslip_flags.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/periods/period_closing.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/session/commands.h"
#include "features/ducs/rules/ducs_computation.h"
#include "support/core/child_process.h"
#include "support/payroll/mark_printed.h"
#include "support/print/printed_pdf.h"
#include "support/program/level_withheld.h"
#include "support/program/program_fixture.h"
#include "toolkit/launcher/company_runs.h"

#include <QScopedValueRollback>

#include <set>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::ElementsAre;
using ::testing::Not;

constexpr int infoBox = 124;

class PayCycle : public ProgramTest {
protected:
    // The distinct states of the employees of the pay run.
    std::set<int> states()
    {
        std::set<int> seen;
        for (const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1)) {
            if (isActif(salarie))
                seen.insert(salarie.SA_Etat_Paie);
        }
        return seen;
    }

    Class_CumulSalarie& readFirstEmployee()
    {
        const auto salarie = owner.files().add<F_SAL>();
        SPREMIERE(salarie, 1);
        LIRE_SAL(owner.files(), salarie->SA_No_Salarie, LireSal::Tout);
        return Get_PCumulSalarie(owner);
    }

    double firstSalary()
    {
        return CSAL_X_Lire_Cum_sal(readFirstEmployee(), Cumul::SalaireMensuel)
            ->VB_.ElementCum.value();
    }

    // To the first employee.
    void payAdvance(double montant)
    {
        auto& acompte =
            CSAL_X_Free_Cum2_Sal<F_CUM2SAL>(readFirstEmployee(), NumeroCumul::DernierAcompte)
                ->VC_Cumul_;
        acompte.EtatAcompte = EtatAcompte::Verse;
        acompte.ValeurAVerser = montant;
        ASSERT_TRUE(saveSalarie(owner.files()));
    }

    void waitForScreen(int numero)
    {
        ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == numero; }))
            << user.screenNumber();
    }

    // Clicks, and answers what the last box of the batch says.
    QString run(const QString& button)
    {
        user.click(button);
        waitForScreen(infoBox);
        const QString said = user.boxText();
        user.press(Qt::Key_Return);
        return said;
    }

    QString report(const QString& button, int screenAfter)
    {
        PrintedPdf pdf;
        user.click(button);
        EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == screenAfter; }))
            << user.screenNumber();
        return pdf.text();
    }

    void calculate()
    {
        user.command("Calculer les bulletins");
        EXPECT_THAT(run("Calculer"), Says("calculé"));
    }

    // Only 0009 has one.
    void takeBonusOutOfTheGross()
    {
        const auto rubriques = openFile<F_RUB>();
        PrepareCleRubrique(*rubriques, 310);
        ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
        ASSERT_TRUE(setSensDuCumul(*rubriques, Cumul::Brut, 0));
        ASSERT_TRUE(written(SMODIFIER(rubriques)));
    }

    void startClosing()
    {
        user.command("Clôturer le mois");
        user.choose("Compte rendu", "Aucun");
    }

    FileOwner owner;
    const int home = user.screenNumber();
};

TEST_F(PayCycle, CalculateCloseAndOpen)
{
    EXPECT_THAT(states(), ElementsAre(EtatPaie::ACalculer));
    calculate();
    EXPECT_THAT(states(), ElementsAre(EtatPaie::Calcule));
    markAllPrinted();

    const PrintedPdf pdf;
    user.command("Clôturer le mois");
    EXPECT_EQ(user.text("Bulletins"), "19 édités");
    EXPECT_THAT(run("Clôturer"), Says("février 2026 est clôturée"));
    EXPECT_TRUE(pdf.path().isEmpty()) << "there is no anomaly to report";
    EXPECT_THAT(states(), ElementsAre(EtatPaie::Cloture));

    user.command("Ouvrir le mois");
    EXPECT_THAT(run("Ouvrir"), Says("mars 2026 est ouverte"));
    EXPECT_THAT(states(), ElementsAre(EtatPaie::ACalculer));
    EXPECT_EQ(parametresPaie().PP_MoisEnCours, 3);
}

TEST_F(PayCycle, ARemarkOnSeveralEmployeesIsSaidOnceAfterThoseOnOne)
{
    for (F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1)) {
        const QString matricule = fiche.SA_Matricule.text().trimmed();
        if (matricule != "0001" && matricule != "0002" && matricule != "0003")
            continue;
        fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
        fiche.FP_Contrat_.DateFint = JourDepuisDate(matricule == "0003" ? 20 : 28, 2, 2026);
        const auto file = openFile<F_RENSSAL>();
        *file = fiche;
        ASSERT_TRUE(written(SMODIFIER(file)));
    }
    user.command("Calculer les bulletins");
    const QString said = run("Calculer");
    EXPECT_EQ(said.count("finit le 28/02/2026"), 1) << said.toStdString();
    EXPECT_LT(said.indexOf("finit le 20/02/2026"), said.indexOf("finit le 28/02/2026"));
}

TEST_F(PayCycle, AReportProposesWhatWasLastPrinted)
{
    calculate();
    const PrintedPdf pdf;
    for (const char* proposed : {"Toutes", "En activité"}) {
        user.command("Livre de paie");
        EXPECT_EQ(user.text("Rubriques"), proposed);
        user.choose("Rubriques", "En activité");
        user.click("Imprimer");
        EXPECT_THAT(pdf.text(), Says("Net à payer"));
        user.press(Qt::Key_Escape);
    }
}

TEST_F(PayCycle, AnIndividualClosingMakesRoomForAnotherPayslip)
{
    calculate();
    markAllPrinted();
    const int payslips = SFINFO(owner.files().add<F_HAFF>()).used;
    user.command("Clôture individuelle");
    user.click("Choisir"); // it starts with nobody
    user.selectRow("AUBRY");
    user.press(Qt::Key_Plus);
    user.click("Fermer");
    EXPECT_THAT(run("Clôturer"), AllOf(Says("clôturés : 1."), Says("reste ouverte")));
    EXPECT_EQ(SFINFO(owner.files().add<F_HAFF>()).used, payslips + 1);

    // Her second payslip is given up; the first still counts for the month.
    const PrintedPdf pdf;
    user.command("Clôturer le mois");
    EXPECT_EQ(user.text("Bulletins"), "1 à calculer, 18 édités");
    user.click("Clôturer");
    waitForScreen(388);
    EXPECT_THAT(user.boxText(), AllOf(Says("AUBRY"), Not(Says("BENALI"))));
    EXPECT_THAT(run("Effacer ces bulletins et clôturer"), Says("est clôturée"));
    EXPECT_THAT(pdf.text(),
                AllOf(Says("AUBRY"), Says("déjà clôturé ce mois"), Not(Says("BENALI"))));
    EXPECT_EQ(CSAL_X_Lire_Cum_sal(readFirstEmployee(), Cumul::Brut)->VB_.ValeurCum_.Annee,
              2 * 7800);
}

TEST_F(PayCycle, AnIndividualClosingIsForWhoWasPaidBeforeTheOthers)
{
    calculate();
    markAllPrinted();
    const auto salarie = owner.files().add<F_SAL>();
    SPREMIERE(salarie, 1);
    ASSERT_TRUE(noteSortie(owner, {.salarie = salarie->SA_No_Salarie}, Voie::Paiement,
                           {.montant = 100, .date = dernierJourClos()}));
    user.command("Clôture individuelle");
    EXPECT_THAT(run("Clôturer"), AllOf(Says("clôturés : 1."), Says("reste ouverte")));
    user.press(Qt::Key_Escape);
    user.command("Clôture individuelle"); // of all the others
    user.choose("Compte rendu", "Aucun");
    EXPECT_THAT(run("Clôturer"), Says("clôturés : 18."));
}

TEST_F(PayCycle, ANewPayrollYearEndsWithThePurge)
{
    SocieteCourante->DonnePAI().FixeDebutAnnee(3);
    ASSERT_TRUE(SocieteCourante->DonnePAI().Sauve());
    ASSERT_EQ(DUCS_E_LanceCalcul({.plage = PlageDUCS::entiere()}).issue, BilanDUCS::Calculee);
    const auto january = owner.files().add<F_HAFF>();
    for (F_HAFF& booked : records(january, 1)) {
        booked.HA_FlagsBulletin |= bulletinTransfere;
        ASSERT_TRUE(written(SMODIFIER(january)));
    }
    calculate();
    markAllPrinted();
    startClosing();
    run("Clôturer");

    user.command("Ouvrir le mois");
    run("Ouvrir");                                         // nothing is purged unasked
    EXPECT_EQ(user.text("Purger jusqu'au"), "28/02/2025"); // the last year is still to be declared
    EXPECT_TRUE(user.shows("Purger en gardant la dernière année"));
    user.fill("Purger jusqu'au", "28/02/2026");
    user.click("Purger");
    // Nobody could pay, declare or book them any more.
    EXPECT_THAT(user.boxText(),
                AllOf(Says("février 2026 : aucun paiement noté"),
                      Says("4e trimestre 2025 : AGIRC-ARRCO"), Says("Février 2026 : URSSAF"),
                      Says("février 2026 : 19 bulletins"),
                      Not(Says("janvier 2026 : 19 bulletins"))));
    EXPECT_THAT(run("Oui"), Says("terminée"));
    // Only the provisional history of events is left, for the next calculation to replace.
    for (const F_HAFF& bulletin : records(owner.files().add<F_HAFF>(), 1))
        EXPECT_EQ(bulletin.HA_Date, DateSansFin);
}

TEST_F(PayCycle, TheMonthStaysOpenAndSaysWhy)
{
    calculate();
    startClosing();
    user.click("Clôturer");
    waitForScreen(388);
    EXPECT_THAT(run("Laisser le mois ouvert"), AllOf(Says("pas été édité"), Says("reste ouverte")));

    markAllPrinted();
    startClosing();
    user.click("Choisir");
    user.press(Qt::Key_Return);
    user.click("Fermer");
    EXPECT_THAT(run("Clôturer"), AllOf(Says("Salariés non clôturés : 1."), Says("reste ouverte")));

    payAdvance(250);
    startClosing();
    EXPECT_THAT(run("Clôturer"), AllOf(Says("à intégrer"), Says("reste ouverte")));

    user.command("Intégrer les acomptes");
    user.fill("Rubrique", "100"); // his salary would become the advance
    EXPECT_THAT(user.boxText(), Says("ne se retient pas du net"));
    user.press(Qt::Key_Return);
    EXPECT_THAT(report("Intégrer", home), AllOf(Says("250,00"), Says("8500 Acompte")));
    EXPECT_THAT(states(), ElementsAre(EtatPaie::ACalculer, EtatPaie::Cloture));

    startClosing();
    user.click("Clôturer");
    waitForScreen(388);
    EXPECT_THAT(run("Effacer ces bulletins et clôturer"), Says("est clôturée"));
}

TEST_F(PayCycle, AMonthIsNotClosedAtFormerAmountsUnawares)
{
    constexpr int outdatedBox = 390;
    calculate();
    markAllPrinted();
    takeBonusOutOfTheGross();
    startClosing();
    user.click("Clôturer");
    waitForScreen(outdatedBox);
    EXPECT_THAT(user.boxText(), AllOf(Says("0009"), Not(Says("0001"))));
    user.press(Qt::Key_Escape);
    EXPECT_THAT(states(), ElementsAre(EtatPaie::ACloturer));
    user.click("Clôturer");
    waitForScreen(outdatedBox);
    EXPECT_THAT(run("Remettre à calculer"),
                AllOf(Says("clôturés : 18."), Says("0009"), Says("reste ouverte")));
    EXPECT_THAT(states(), ElementsAre(EtatPaie::ACalculer, EtatPaie::Cloture));

    calculate();
    markAllPrinted();
    startClosing();
    EXPECT_THAT(run("Clôturer"), Says("février 2026 est clôturée"));
}

TEST_F(PayCycle, ARunOnSeveralCompaniesLeavesOutFormerAmountsAndNamesThem)
{
    calculate();
    markAllPrinted();
    takeBonusOutOfTheGross();
    const QScopedValueRollback companies(SocietesMarquees, std::function([own = GSOC_CheminBase()] {
                                             return SocietesDuLot{{own}};
                                         }));
    const ModeTraitementScope unattended(ModeTraitement::Lot);
    startClosing();
    user.click("Clôturer");
    waitForScreen(ecranJournalEdition);
    EXPECT_THAT(user.rows(), testing::Contains(AllOf(Says("plus à jour"), Says("0009"))));
    for (int depth = 0; depth < 3 && user.screenNumber() != home; ++depth)
        user.press(Qt::Key_Escape); // the run is over when its screen is
    EXPECT_EQ(user.screenNumber(), home);
    EXPECT_THAT(states(), ElementsAre(EtatPaie::ACloturer, EtatPaie::Cloture));
}

// In each of them nobody is there to answer, and the run would be given up.
TEST_F(PayCycle, ARunOnSeveralCompaniesAsksItsQuestionOnceAndBeforeTheFirst)
{
    constexpr int confirmationBox = 1300;
    const PrintedPdf pdf;
    const QScopedValueRollback companies(SocietesMarquees, std::function([own = GSOC_CheminBase()] {
                                             return SocietesDuLot{{own}};
                                         }));
    const ModeTraitementScope unattended(ModeTraitement::Lot);
    user.command("Modification globale des fiches");
    user.click("Simulation : rien n'est enregistré");
    user.click("Mise en sommeil/Modifier");
    user.choose("Mise en sommeil/Nouvelle valeur", "Oui");
    user.click("Lancer");
    waitForScreen(confirmationBox);
    user.click("Modifier les fiches");
    waitForScreen(ecranJournalEdition);
    for (int depth = 0; depth < 3 && user.screenNumber() != home; ++depth)
        user.press(Qt::Key_Escape);
    EXPECT_THAT(states(), testing::IsEmpty());
}

TEST_F(PayCycle, AnEmployeeOpenOnAnotherWorkstationIsReportedAndLeftAlone)
{
    const double before = firstSalary();
    const ChildProcess other([&](const auto& ready) {
        takeOwnSession();
        closeCompany(); // for locks of its own
        ASSERT_TRUE(openCompany(sampleCompanyPath()));
        const auto salarie = openFile<F_SAL>();
        SPREMIERE(salarie, 1);
        if (SLOCK(salarie) == Status::Done)
            ready();
    });
    ASSERT_TRUE(other.isReady());
    const auto leave = [this] {
        for (int depth = 0; depth < 3 && user.screenNumber() != home; ++depth)
            user.press(Qt::Key_Escape);
    };

    user.command("Calculer les bulletins");
    EXPECT_THAT(run("Calculer"), Says("sur un autre poste : 1."));
    EXPECT_THAT(user.rows(), ElementsAre(Says("0001")));
    leave();
    EXPECT_THAT(states(), ElementsAre(EtatPaie::ACalculer, EtatPaie::Calcule));

    markAllPrinted();
    user.command("Clôture individuelle");
    user.choose("Compte rendu", "Aucun");
    EXPECT_THAT(run("Clôturer"), AllOf(Says("clôturés : 18."), Says("autre poste")));

    user.command("Augmentation des salaires");
    user.fill("Salaire mensuel/Montant à ajouter", "10");
    user.click("Simulation : rien n'est enregistré");
    const PrintedPdf pdf; // a report of many pages must not be all that names him
    EXPECT_THAT(run("Lancer"), AllOf(Says("modifié"), Says("AUBRY"), Says("autre poste")));
    leave();
    EXPECT_EQ(firstSalary(), before);

    constexpr int messageSalarieUtilise = 204;
    user.command("Saisie des bulletins");
    user.press(Qt::Key_Return);
    EXPECT_THAT(user.messages(), ::testing::Contains(messageSalarieUtilise));
}

TEST_F(PayCycle, TheCalculationReportDetailsTheChosenParts)
{
    user.command("Calculer les bulletins");
    user.click("Y détailler les calculs");
    user.click("Cumuls de fin de calcul");
    user.click("OK");
    EXPECT_THAT(report("Calculer", home),
                AllOf(Says("Net imposable"), Not(Says("Taux salarial")), Says("Bulletin calculé")));

    // An item that is followed is detailed alone.
    user.command("Calculer les bulletins");
    user.click("Y détailler les calculs");
    user.fill("Rubrique", "2100");
    user.click("OK");
    EXPECT_THAT(report("Calculer", home),
                AllOf(Says("2100 Maladie"), Says("Taux salarial"), Not(Says("valeurs de base"))));
}

TEST_F(PayCycle, TheReportsOfTheRunsKeepThePayThatTheUsersLevelHides)
{
    constexpr int hisLevel = 5;
    readFirstEmployee();
    owner.files().add<F_RENSSAL>()->FP_Identite_.Confidentialite = hisLevel;
    ASSERT_TRUE(saveSalarie(owner.files()));

    const auto reportOfBase = [&] {
        user.command("Calculer les bulletins");
        user.click("Y détailler les calculs");
        user.fill("Rubrique", "100");
        user.click("OK");
        return report("Calculer", home);
    };
    EXPECT_THAT(reportOfBase(), AllOf(Says("7 800,00"), Says("7800,00")));
    const LevelWithheld level(hisLevel);
    EXPECT_THAT(reportOfBase(), AllOf(Says("AUBRY"), Says("4 900,00"), Says("4900,00"),
                                      Not(Says("7 800,00")), Not(Says("7800,00"))));

    payAdvance(250);
    user.command("Intégrer les acomptes");
    EXPECT_THAT(report("Intégrer", home), AllOf(Says("8500 Acompte"), Not(Says("250,00"))));
}

TEST_F(PayCycle, ARaiseIsSimulatedThenApplied)
{
    calculate();
    const double before = firstSalary();
    user.command("Augmentation des salaires");
    user.fill("Salaire mensuel/Montant à ajouter", "12,5");
    EXPECT_THAT(report("Lancer", 333).simplified(),
                AllOf(Says("Simulation"), Says("Total des salaires mensuels"), Says("7 812,50")));
    EXPECT_EQ(firstSalary(), before);

    user.click("Simulation : rien n'est enregistré");
    user.click("Éditer un compte rendu");
    user.click("Dater l'historique du"); // and no date
    EXPECT_THAT(run("Lancer"), Says("Donnez la date"));
    EXPECT_EQ(firstSalary(), before);
    user.click("Dater l'historique du");
    EXPECT_THAT(run("Lancer"), AllOf(Says("modifié"), Says("avec l'ancien salaire : 19")));
    EXPECT_EQ(firstSalary(), before + 12.5);

    user.command("Augmentation des salaires");
    user.fill("Salaire mensuel/Montant à ajouter", "-99999");
    user.click("Simulation : rien n'est enregistré");
    user.click("Éditer un compte rendu");
    EXPECT_THAT(run("Lancer"), AllOf(Says("modifiés : 0"), Says("serait négatif")));
    EXPECT_EQ(firstSalary(), before + 12.5);
}

TEST_F(PayCycle, WhoeverIsAboveTheUsersLevelIsCountedByTheRunsAndLosesNothing)
{
    constexpr int hisLevel = 5;
    calculate();
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(salaries, 1)));
    salaries->SA_Confidentialite = hisLevel;
    ASSERT_TRUE(written(SMODIFIER(salaries)));
    const LevelWithheld level(hisLevel);

    user.command("Clôturer le mois");
    EXPECT_THAT(run("Clôturer"), Says("un utilisateur qui en a le droit doit les éditer"));
    user.press(Qt::Key_Return);
    EXPECT_TRUE(parametresPaie().PP_Mois_Ouvert);
    EXPECT_THAT(states(), ElementsAre(EtatPaie::Calcule));
    user.press(Qt::Key_Escape);

    const double before = firstSalary();
    user.command("Augmentation des salaires");
    user.fill("Salaire mensuel/Montant à ajouter", "10");
    user.click("Simulation : rien n'est enregistré");
    user.click("Éditer un compte rendu");
    EXPECT_THAT(run("Lancer"), AllOf(Says("modifié"), Says("niveau de confidentialité : 1")));
    EXPECT_EQ(firstSalary(), before);
}

TEST_F(PayCycle, AGlobalModificationShowsOldAndNewValues)
{
    user.command("Modification globale des fiches");
    EXPECT_THAT(run("Lancer"), Says("au moins une"));
    EXPECT_FALSE(user.enabled("Mise en sommeil/Nouvelle valeur"));
    user.click("Mise en sommeil/Modifier");
    user.choose("Mise en sommeil/Nouvelle valeur", "Oui");
    EXPECT_THAT(report("Lancer", 1158).simplified(), Says("Mise en sommeil Non Oui"));
    EXPECT_FALSE(states().empty());

    user.click("Motif d'entrée/Modifier"); // and nothing typed
    user.click("Établissement/Modifier");
    user.fill("Établissement/Nouvelle valeur", "2");
    user.click("Simulation : rien n'est enregistré");
    user.click("Éditer un compte rendu");
    user.click("Lancer");
    EXPECT_THAT(user.boxText(), AllOf(Says("vidés : Motif d'entrée"), Not(Says("Établissement"))));
    run("Modifier les fiches");
    readFirstEmployee();
    EXPECT_EQ(owner.files().add<F_SAL>()->ET_Etablissement.text().toInt(), 2);
    EXPECT_TRUE(states().empty());
}

TEST_F(PayCycle, AGlobalModificationIsForThoseWhoAreTicked)
{
    user.command("Modification globale des fiches");
    user.click("Mise en sommeil/Modifier");
    user.choose("Mise en sommeil/Nouvelle valeur", "Oui");
    user.click("Choisir");
    user.selectRow("BENALI");
    user.press(Qt::Key_Plus);
    user.click("Fermer");
    EXPECT_THAT(report("Lancer", 1158), AllOf(Says("BENALI"), Not(Says("AUBRY"))));
}

TEST_F(PayCycle, AGlobalModificationAddsAContractOnItsOwnTermsThenRemovesIt)
{
    const auto contrat = openFile<F_PREVOYANCE>();
    contrat->CP_Code = "DECES";
    contrat->CP_Intitule = "Capital décès";
    ASSERT_TRUE(written(SCREER(contrat)));
    const auto references = [] {
        QStringList found;
        for (const F_PREVOYANCESALARIE& copie : records(openFile<F_PREVOYANCESALARIE>(), 1)) {
            if (copie.CP_Code.text().trimmed() == "DECES")
                found << copie.PS_Reference;
        }
        return found;
    };
    const auto start = [this](const QString& action) {
        user.command("Modification globale des fiches");
        user.click("Prévoyance");
        user.click("Contrat de prévoyance/Modifier");
        user.choose("Action", action);
        user.click("Choisir le contrat");
    };
    const auto finish = [this] {
        user.click("Simulation : rien n'est enregistré");
        user.click("Éditer un compte rendu");
        user.click("Lancer");
        run("Modifier les fiches");
    };

    start("Ajouter");
    user.fill("Contrat", "DECES");
    user.fill("Référence", "AVENANT 2");
    user.click("Valider");
    finish();
    EXPECT_THAT(references(),
                testing::AllOf(testing::SizeIs(testing::Gt(1)), testing::Each("AVENANT 2")));

    start("Supprimer");
    user.selectRow("Capital décès");
    user.press(Qt::Key_Return);
    finish();
    EXPECT_TRUE(references().isEmpty());
}

TEST_F(PayCycle, ThePurgeRefusesTheCurrentYearAndEscapePurgesNothing)
{
    const int payslips = SFINFO(owner.files().add<F_HAFF>()).used;
    ASSERT_GT(payslips, 0);
    user.command("Purger les historiques de paie");
    user.type("31/01/2026");
    user.click("Purger");
    EXPECT_GT(user.beeps(), 0);
    EXPECT_EQ(user.screenNumber(), 366);
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.screenNumber(), home);
    EXPECT_EQ(SFINFO(owner.files().add<F_HAFF>()).used, payslips);
}

TEST_F(PayCycle, ConstantValuesAreSavedAndAnUnknownOneIsGreyed)
{
    const auto constantes = owner.files().add<F_CST>();
    const auto find = [&](const char* code) {
        BSEL_D_PoseCleConstante(*constantes, code, 0);
        return found(SCHERCHER(constantes, 1));
    };
    ASSERT_TRUE(find("TP_FNAL") && written(SDETRUIRE(constantes)));
    user.command("Valeurs des constantes");
    EXPECT_FALSE(user.enabled("FNAL, moins de 50 salariés"));
    EXPECT_EQ(user.text("FNAL, moins de 50 salariés"), "");
    EXPECT_EQ(user.text("Formation, dès 11 salariés"), "1,00");
    user.fill("Effectif de la société", "5");
    EXPECT_EQ(user.text("Formation, moins de 11 salariés"), "0,55");
    user.fill("Effectif de la société", "19");
    user.fill("SMIC horaire", "1250");
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("1250 au lieu de 12,02"));
    user.click("Non");
    user.fill("SMIC horaire", "12,5");
    user.press(Qt::Key_Escape);
    user.click("Enregistrer");
    DonneesDePaie donnees;
    EXPECT_EQ(valeurDeLaSociete(donnees, "SMIC"), 12.5);
    const DayNumber january = JourDepuisDate(31, 1, 2026); // which is closed
    EXPECT_EQ(valeurDeLaSociete(donnees, "SMIC", {january, january}), 12.02);
}

// January is closed, at 1 %.
TEST_F(PayCycle, ARateTypedLateTellsWhatTheClosedPayslipsOweBesides)
{
    double due = 0;
    const auto lines = owner.files().add<F_HCOT>();
    for (const F_HAFF& payslip : records(owner.files().add<F_HAFF>(), 1)) {
        constexpr int accidents = 2400;
        PrepareCleHistoCotisation(*lines, payslip.SA_No_Salarie, accidents, payslip.HA_Date,
                                  payslip.HA_TypeDuBulletin);
        if (payslip.ET_Etablissement.text().trimmed() == "1" && found(SCHERCHER(lines, 1)))
            due += lines->HC_Base * 1.5 / 100;
    }
    ASSERT_GT(due, 100);
    user.command("Établissements");
    user.selectRow("Angers");
    user.press(Qt::Key_Return);
    user.click("Accidents du travail");
    user.fill("Taux 1/Taux %", "2,5");
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), AllOf(Says("Régularisations"), Says(formatAmount(due))));
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Escape);

    user.command("Valeurs des constantes");
    user.fill("Versement mobilité", "2");
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("l'ancienne valeur : Versement mobilité."));
}

TEST_F(PayCycle, ThePayrollParametersPrintWithTheirCumuls)
{
    user.run([] { runCommand(128); });
    EXPECT_THAT(report("Imprimer", home),
                AllOf(Says("février 2026"), Says("BQ Banque"), Says("JOURS_OUV"), Says("H_SUP25")));
}

} // namespace
} // namespace ravo::test
