// The administrator enters February's pay of the sample company.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "core/runtime/amounts.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/employees/record/employee_entry.h"
#include "features/payslips/entry/assistant/assistant.h"
#include "features/payslips/entry/payslip_screen.h"
#include "support/print/printed_pdf.h"
#include "support/program/level_withheld.h"
#include "support/program/program_fixture.h"
#include "toolkit/common/employee_actions.h"
#include "toolkit/fields/grids/list_grid.h"

#include <QLineEdit>

namespace ravo::test {

namespace {

class PayslipEntry : public ProgramTest {
protected:
    // A fresh reading of the first employee.
    std::unique_ptr<BulletinEnSaisie> stored() const
    {
        auto bulletin = std::make_unique<BulletinEnSaisie>();
        const auto salarie = bulletin->files().add<F_SAL>();
        SPREMIERE(salarie, 1);
        bulletin->load(salarie.recordNumber());
        return bulletin;
    }
    RecordNumber employee() const { return stored()->salarie().NoEnreg; }
    int state() const { return stored()->salarie().SA_Etat_Paie; }
    double cumul(int numero) const { return stored()->cumul(numero).VB_.ValeurCum_.Intermediaire; }

    void openPayslip()
    {
        user.run([this] { BSAL_G_SaisitBulletin({employee()}); });
    }

    // Clicks the cell of the row that holds `text`; an empty text is the last row.
    void goTo(const QString& text, int colonne)
    {
        TTableurL& grid = *user.screen().find<TTableurL>();
        int ligne = 1;
        const auto holds = [&](int c) {
            return c <= grid.view().model()->columnCount() && grid.cellule({ligne, c}).text == text;
        };
        while (ligne < grid.NbLignes() && (text.isEmpty() || !(holds(2) || holds(3))))
            ++ligne;
        const QModelIndex index = grid.view().model()->index(ligne - 1, colonne - 1);
        user.click(*grid.view().viewport(), grid.view().visualRect(index).center());
    }

    void enter(const QString& value)
    {
        user.type(value);
        user.press(Qt::Key_Return);
    }

    static constexpr int gain = 6;
};

} // namespace

TEST_F(PayslipEntry, ACompanyMayOpenPayslipsOnTheirVariablesAndGroupItsCumuls)
{
    const auto openGroup = [this](const QString& number) {
        user.click("Groupes et mémos");
        user.click("Cumuls#" + number);
    };
    user.command("Paramètres de paie");
    user.click("Options");
    user.click("Ouvrir les bulletins sur les variables du mois");
    openGroup("2");
    user.selectRow("H_PERIODE");
    user.click("Ajouter");
    user.click("OK");
    // A cumul is in one group only.
    openGroup("1");
    user.selectRow("H_PERIODE");
    user.click("Ajouter");
    user.click("OK");
    user.click("Enregistrer");
    EXPECT_EQ(parametresPaie().PP_VarPaie_.NbItems[0], 1);
    EXPECT_EQ(parametresPaie().PP_VarPaie_.NbItems[1], 0);

    user.command("Liste des salariés");
    user.command("Bulletin");
    user.press(Qt::Key_Escape); // its assistant
    EXPECT_EQ(user.screenNumber(), EcranBulletin::Variables);
}

TEST_F(PayslipEntry, ABonusIsEnteredCalculatedAndGivenBack)
{
    openPayslip();
    user.press(Qt::Key_F9);
    const double brut = cumul(Cumul::Brut);
    EXPECT_EQ(state(), EtatPaie::Calcule);

    goTo("Prime exceptionnelle", gain);
    enter("250,50");
    EXPECT_THAT(user.text("État"), Says("modifié"));
    user.command("Enregistrer");
    EXPECT_EQ(state(), EtatPaie::ACalculer);
    user.press(Qt::Key_F9);
    EXPECT_NEAR(cumul(Cumul::Brut), brut + 250.50, 0.001);
    EXPECT_EQ(user.text("Salaire brut"), formatAmount(brut + 250.50));
    EXPECT_EQ(user.text("Net à payer"), formatAmount(cumul(Cumul::NetAPayer)));

    // A typed zero stands; an emptied cell goes back to the calculation.
    const std::vector<Qt::Key> emptyings[] = {{Qt::Key_Delete},
                                              {Qt::Key_F2, Qt::Key_Backspace, Qt::Key_Return}};
    for (const std::vector<Qt::Key>& keys : emptyings) {
        goTo("Salaire de base", gain);
        enter("0");
        user.press(Qt::Key_F9);
        EXPECT_THAT(user.boxText(), Says("moins que le SMIC"));
        user.click("OK");
        EXPECT_NEAR(cumul(Cumul::Brut), 250.50, 0.001);
        goTo("Salaire de base", gain);
        for (const Qt::Key key : keys)
            user.press(key);
        user.press(Qt::Key_F9);
        EXPECT_NEAR(cumul(Cumul::Brut), brut + 250.50, 0.001);
    }

    goTo("Prime exceptionnelle", gain);
    enter("9000");
    user.command("Salarié suivant");
    user.click("Ne pas enregistrer");
    EXPECT_EQ(state(), EtatPaie::Calcule);
    EXPECT_THAT(user.screen().title(), Says("0002"));
}

TEST_F(PayslipEntry, HisPayslipOpensBesideHisRecordAndFollowsIt)
{
    user.command("Saisie des bulletins");
    TMDIChildDeBase& liste = user.screen();
    const Command salaire{Command::Field, commandeDePage(PageSalarie::Salaire)};
    user.command(salaire);
    TMDIChildDeBase& fiche = user.screen();
    user.switchTo(liste);
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Escape); // the assistant
    ASSERT_EQ(user.screenNumber(), EcranBulletin::Saisie);
    TMDIChildDeBase& bulletin = user.screen();
    user.press(Qt::Key_F9);

    user.switchTo(fiche);
    user.fill("Salaire mensuel", "6100");
    user.command("Enregistrer");
    user.click("Valider");
    user.switchTo(bulletin);
    EXPECT_THAT(user.text("État"), Says("À calculer"));
    user.press(Qt::Key_F9);
    EXPECT_EQ(user.text("Salaire brut"), formatAmount(6100));

    // Each command has its own window, and comes back to it.
    for (int time = 0; time < 2; ++time) {
        user.switchTo(liste);
        user.press(Qt::Key_Return);
        EXPECT_EQ(&user.screen(), &bulletin);
        user.switchTo(liste);
        user.command(salaire);
        EXPECT_THAT(user.screen().title(), Says("Salarié"));
    }
    EXPECT_EQ(TMyMDIChild::openScreens().size(), 3u);
}

TEST_F(PayslipEntry, FromTheListAnItemIsAddedCommentedAndPreviewed)
{
    user.command("Saisie des bulletins");
    user.press(Qt::Key_Return);
    user.click("Terminer"); // the assistant comes first
    ASSERT_EQ(user.screenNumber(), EcranBulletin::Saisie);
    user.press(Qt::Key_F9);
    const double net = cumul(Cumul::NetAPayer);

    user.click("Ajouter une rubrique");
    user.selectRow("Remboursement de frais");
    user.press(Qt::Key_Return);
    user.click("Détail et commentaire");
    enter("80");
    user.fill("Ligne 1", "Train");
    user.click("OK");
    user.command("Aperçu");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.screenNumber(), EcranBulletin::Saisie);
    EXPECT_EQ(state(), EtatPaie::Calcule);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), net + 80, 0.001);
    EXPECT_EQ(stored()->commentaire(8100).lignes[0], "Train");
}

TEST_F(PayslipEntry, ItsPeriodIsConfirmedOutsideTheMonthAndComesBackWithItsStart)
{
    openPayslip();
    user.fill("Au", "28/02/2062");
    EXPECT_THAT(user.boxText(), Says("hors de l'année de paie"));
    user.press(Qt::Key_Return);
    user.fill("Du", "01/03/2026");
    EXPECT_THAT(user.boxText(), Says("après le mois de paie"));
    user.click("Oui");
    EXPECT_EQ(user.text("Au"), "01/03/2026");
    user.fill("Du", "01/02/2026");
    EXPECT_EQ(user.text("Au"), "28/02/2026");

    // Nothing would pay the days that it leaves out.
    user.fill("Du", "16/02/2026");
    user.press(Qt::Key_F9);
    EXPECT_THAT(user.boxText(), Says("Aucun bulletin ne le paie du 01/02/2026 au 15/02/2026"));
    user.press(Qt::Key_Return);
}

TEST_F(PayslipEntry, AMonthOfTheLastYearIsPaidAloneAndNamesTheRatesThatHaveChangedSince)
{
    user.run([] {
        const auto constantes = openFile<F_CST>();
        BSEL_D_PoseCleConstante(*constantes, "TP_AGS", 0);
        ASSERT_TRUE(found(SCHERCHER(constantes, 1)));
        constantes->CT_DateModification = JourDepuisDate(5, 1, 2026);
        ASSERT_TRUE(written(SMODIFIER(constantes)));
    });
    openPayslip();
    user.fill("Du", "01/12/2025");
    user.fill("Au", "31/12/2025");
    EXPECT_THAT(user.boxText(), Says("l'année de paie précédente"));
    user.click("Oui");
    user.press(Qt::Key_F9);
    EXPECT_THAT(user.boxText(), Says("ceux-ci ont changé depuis : TP_AGS."));
    user.press(Qt::Key_Return);
    EXPECT_GT(cumul(Cumul::Brut), 0);
}

TEST_F(PayslipEntry, APaidMonthGetsItsBonusAloneAndANegativeNetIsNamed)
{
    openPayslip();
    user.fill("Du", "01/01/2026");
    user.fill("Au", "31/01/2026");
    EXPECT_THAT(user.boxText(), Says("précède le mois de paie"));
    user.click("Oui");
    goTo("Prime exceptionnelle", gain);
    enter("400");
    user.press(Qt::Key_F9);
    EXPECT_EQ(cumul(Cumul::Brut), 400);

    goTo("Prime exceptionnelle", gain);
    enter("-400");
    user.press(Qt::Key_F9);
    constexpr int anomaly = 314;
    for (const char* what : {"Le salaire brut est négatif", "Le net à payer est négatif"}) {
        ASSERT_EQ(user.screenNumber(), anomaly);
        EXPECT_THAT(user.boxText(), Says(what));
        user.press(Qt::Key_Return);
    }
}

TEST_F(PayslipEntry, AnEmptiedVariableIsWorkedOutAgain)
{
    openPayslip();
    user.press(Qt::Key_F9);
    const double brut = cumul(Cumul::Brut);
    user.click("Variables du mois");
    goTo("Heures de la période", 3);
    enter("100");
    user.press(Qt::Key_F9);
    EXPECT_LT(cumul(Cumul::Brut), brut);
    goTo("Heures de la période", 3);
    user.press(Qt::Key_Delete);
    user.press(Qt::Key_F9);
    EXPECT_EQ(cumul(Cumul::Brut), brut);
}

TEST_F(PayslipEntry, TheListOfLeaveHasItsBalancesBeforeAndAfterTheClosing)
{
    const auto takes = [&](const char* days) {
        openPayslip();
        user.click("Variables du mois");
        goTo("Jours de congés pris", 3);
        enter(days);
        user.press(Qt::Key_F9);
        user.press(Qt::Key_Escape);
    };
    const PrintedPdf pdf;
    const auto printsLeave = [&] {
        user.command("Soldes de congés");
        user.click("Imprimer");
        user.press(Qt::Key_Escape);
        return pdf.text();
    };
    takes("18"); // the last ones come off those that she is earning
    EXPECT_THAT(printsLeave(), Holds("AUBRY Hélène 0,00 19,50"));
    takes("3");
    // Three days in winter give one more.
    const auto fromThePayslip = Holds("AUBRY Hélène 11,00 22,50");
    EXPECT_THAT(printsLeave(), fromThePayslip);

    user.command("Éditer les bulletins");
    user.click("Calculer d'abord ceux qui sont à calculer");
    user.choose("Sortie", "Un fichier PDF par salarié");
    user.click("Lancer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 124; }, 60000));
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Escape);
    ASSERT_TRUE(closeMois().moisCloture);
    EXPECT_THAT(printsLeave(), fromThePayslip);
    ASSERT_TRUE(openNextMonth());
    EXPECT_THAT(printsLeave(), fromThePayslip);

    user.command("Soldes de congés");
    user.choose("Période", "De date à date");
    user.fill("Du", "01/02/2026");
    user.fill("au", "28/02/2026");
    user.click("Imprimer");
    EXPECT_THAT(user.boxText(), Holds("Reste à prendre, Acquis cette année"));
}

TEST_F(PayslipEntry, AbsencesAndHoursReachThePayslip)
{
    openPayslip();
    user.click("Variables du mois");
    goTo("Heures supplémentaires à 25 %", 3);
    enter("4");
    user.click("Absences et heures");
    goTo({}, 1);
    enter("100");
    enter("09/02/2026");
    enter("10/02/2026");
    user.press(Qt::Key_F9); // without a number, its dates have the hours of his week
    EXPECT_EQ(cumul(Cumul::AbsencesSaisies), 14);
    EXPECT_EQ(cumul(Cumul::HeuresSupplementaires), 4);

    goTo("Absence non rémunérée (heures)", 1);
    user.click("Supprimer la ligne");
    user.press(Qt::Key_F9);
    EXPECT_EQ(cumul(Cumul::AbsencesSaisies), 0);
}

TEST_F(PayslipEntry, AShortWordSelectsItsNatureOrNone)
{
    openPayslip();
    user.click("Absences et heures");
    for (const auto& [typed, nature] :
         {std::pair("CP", "0200"), {"MAL", "0110"}, {"conge", "0200"}, {"RTT", ""}, {"AT", ""}}) {
        SCOPED_TRACE(typed);
        goTo({}, 1);
        TTableurL& grid = *user.screen().find<TTableurL>();
        const int ligne = grid.NbLignes();
        enter(typed);
        user.press(Qt::Key_Return);
        const bool isChosen = user.screenNumber() == EcranBulletin::Saisie;
        EXPECT_EQ(isChosen, *nature != 0);
        if (isChosen)
            EXPECT_EQ(grid.cellule({ligne, 1}).text, nature);
        else
            user.press(Qt::Key_Escape);
    }
}

TEST_F(PayslipEntry, WhoWantsToCompleteAnAbsenceIsAskedOnce)
{
    openPayslip();
    user.click("Absences et heures");
    goTo({}, 1);
    enter("100");
    user.press(Qt::Key_Escape);
    EXPECT_THAT(user.boxText(), Says("Continuer quand même"));
    user.click("Non");
    EXPECT_EQ(user.screenNumber(), EcranBulletin::Saisie);
}

TEST_F(PayslipEntry, AKeyActsOnThePageShownOnly)
{
    openPayslip();
    user.click("Absences et heures");
    goTo({}, 1);
    for (const char* typed : {"100", "09/02/2026", "09/02/2026", "7"})
        enter(typed);
    goTo("Absence non rémunérée (heures)", 1);
    user.press(Qt::Key_Insert);
    ASSERT_EQ(user.screenNumber(), EcranBulletin::Saisie);

    user.click("Variables du mois");
    user.press(Qt::Key_Delete, Qt::ControlModifier);
    user.click("Rubriques");
    goTo("Prime exceptionnelle", gain);
    user.press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_THAT(user.boxText(), Says("Prime exceptionnelle"));
    user.click("Non");
    user.press(Qt::Key_F9);
    EXPECT_EQ(cumul(Cumul::AbsencesSaisies), 7);

    user.click("Absences et heures");
    goTo("Absence non rémunérée (heures)", 1);
    user.press(Qt::Key_Delete, Qt::ControlModifier);
    user.press(Qt::Key_F9);
    EXPECT_EQ(cumul(Cumul::AbsencesSaisies), 0);
}

TEST_F(PayslipEntry, TheFiguresFollowWhatIsTypedAndNothingIsStored)
{
    openPayslip();
    EXPECT_EQ(user.text("Salaire brut"), formatAmount(7800));
    goTo("Prime exceptionnelle", gain);
    enter("200");
    EXPECT_EQ(user.text("Salaire brut"), formatAmount(8000));
    user.click("Absences et heures");
    goTo({}, 1);
    for (const char* typed : {"100", "09/02/2026", "09/02/2026", "7"})
        enter(typed);
    EXPECT_EQ(user.text("Salaire brut"), formatAmount(8000 - 7800.0 / 20));
    const QString provisional = user.text("Net à payer");
    EXPECT_EQ(state(), EtatPaie::ACalculer);
    EXPECT_EQ(cumul(Cumul::Brut), 0);
    EXPECT_EQ(stored()->absences.count(), 1); // the free row

    user.press(Qt::Key_F9);
    EXPECT_EQ(formatAmount(cumul(Cumul::NetAPayer)), provisional);
    EXPECT_EQ(stored()->absences.count(), 2);
}

TEST_F(PayslipEntry, APayslipIsPrintedFromItsWindowOrOnlyConsulted)
{
    const PrintedPdf pdf;
    user.command("Bulletins modèles");
    user.selectRow("Cadre");
    user.press(Qt::Key_Return);
    user.click("Informations");
    user.fill("Ligne 1", "Fermé le 24 décembre");
    user.click("Enregistrer");
    openPayslip();
    user.command("Imprimer");
    EXPECT_THAT(pdf.text(), testing::AllOf(Holds("AUBRY"), Holds("Fermé le 24 décembre")));
    EXPECT_EQ(state(), EtatPaie::ACloturer);
    const QString net = user.text("Net à payer");
    user.press(Qt::Key_Escape);

    user.run([this] { BSAL_G_SaisitBulletin({.salarie = employee(), .consultation = true}); });
    goTo("Prime exceptionnelle", gain);
    enter("200"); // Return opens the line
    EXPECT_FALSE(user.enabled("Ligne 1"));
    user.press(Qt::Key_Escape);
    user.press(Qt::Key_F9);
    EXPECT_EQ(user.text("Net à payer"), net);
    EXPECT_EQ(state(), EtatPaie::ACloturer);
}

TEST_F(PayslipEntry, AnItemIsSetUpFromTheList)
{
    ASSERT_TRUE(stored()->compute());
    const double before = cumul(Cumul::NetAPayer);
    user.command("Saisie des bulletins");
    user.command("Saisir une rubrique");
    user.selectRow("Remboursement de frais");
    user.press(Qt::Key_Return);
    enter("80");
    user.click("OK");
    ASSERT_TRUE(stored()->compute());
    EXPECT_NEAR(cumul(Cumul::NetAPayer), before + 80, 0.001);
}

TEST_F(PayslipEntry, TheReverseCalculationReachesTheNet)
{
    openPayslip();
    goTo("Prime exceptionnelle", gain);
    enter("100"); // and so goes to a deduction
    user.command("Calcul à l'envers");
    EXPECT_EQ(user.text("Rubrique"), "310");
    user.fill("Rubrique", "2100");
    EXPECT_EQ(user.messages().back(), 107);
    user.press(Qt::Key_Return);
    user.fill("Rubrique", "310");
    user.fill("Net à payer voulu", "9000");
    user.click("Calculer");
    EXPECT_EQ(user.screenNumber(), EcranBulletin::Saisie);
    EXPECT_NEAR(cumul(Cumul::NetAPayer), 9000, 0.011);
    EXPECT_EQ(state(), EtatPaie::Calcule);
}

TEST_F(PayslipEntry, AnAssistantAnswerReachesAPrintedPayslipAndResetsIt)
{
    const auto bulletin = stored();
    ASSERT_TRUE(bulletin->compute() && markBulletinEdite(bulletin->files()));
    ASSERT_EQ(state(), EtatPaie::ACloturer);
    const double brut = cumul(Cumul::Brut);

    openPayslip();
    // Return goes through the boxes, then presses the main button.
    const auto goOn = [&] {
        user.press(Qt::Key_Return);
        user.press(Qt::Key_Return);
    };
    user.command("Assistant");
    goTo("Primes", 1);
    goOn();
    user.fill("Réponse", "400");
    user.press(Qt::Key_Return);
    EXPECT_EQ(state(), EtatPaie::ACalculer);
    user.press(Qt::Key_F9);
    EXPECT_NEAR(cumul(Cumul::Brut), brut + 400, 0.001);

    // A subject that is no longer ticked takes what was typed on its page with it.
    user.command("Assistant");
    goTo("Primes", 1);
    user.click("Suivant");
    user.fill("Réponse", "900");
    user.click("Précédent");
    goTo("Primes", 1);
    goOn();
    user.press(Qt::Key_F9);
    EXPECT_NEAR(cumul(Cumul::Brut), brut + 400, 0.001);

    constexpr int droitAssistant = 13151;
    currentRights().set(droitAssistant, noRights);
    user.command("Assistant");
    EXPECT_EQ(user.messages().back(), 50);
}

TEST_F(PayslipEntry, QuittingAsksAboutAnEarlierAnswer)
{
    user.command("Assistant de paie");
    user.selectRow("CSE");
    user.press(Qt::Key_Return);
    user.choose("Réponse", "Oui");
    user.click("Suivante");
    user.click("Fermer");
    user.click("Enregistrer");
    EXPECT_THAT(user.rows().at(0), Says("|Oui"));
    user.press(Qt::Key_Escape);
    user.command("Assistant de paie");
    EXPECT_THAT(user.rows().at(0), Says("|Oui"));
}

TEST_F(PayslipEntry, TheQuestionsOfEmployeesAreNarrowedAndWalkedThrough)
{
    const auto question = openFile<F_QUESTION>();
    PrepareCleQuestionNature(question, NatureQuestion::Salarie, "ZONE");
    question->QUEST_Intitule = "Zone de déplacement";
    question->QUEST_TypeDeLaQuestion = TypeReponse::Valeur;
    question->QUEST_EnActivite = 1;
    question->QUEST_ancGroupe = 2;
    ASSERT_TRUE(written(SCREER(question)));

    user.run([] { runCommand(117); });
    TMyMDIChild& liste = user.screen();
    user.command(Command{Command::Field, ActionSalarie::AssistantDePaie});
    const TMyMDIChild* premiere = &user.screen();
    const auto all = user.rows().size();
    user.command("Groupe 2");
    ASSERT_EQ(user.rows().size(), 1);
    user.command("Répondre");
    EXPECT_THAT(user.screen().title(), Says("ZONE"));
    user.click("Fermer");
    user.command("Tous les groupes");
    EXPECT_EQ(user.rows().size(), all);
    user.click(*user.screen().findChild<QLineEdit*>());
    user.type("déplacement");
    EXPECT_EQ(user.rows().size(), 1);

    user.command("Salarié suivant");
    EXPECT_THAT(user.screen().title(), Says("0002"));
    user.switchTo(liste);
    user.selectRow("0003");
    user.command(Command{Command::Field, ActionSalarie::AssistantDePaie});
    EXPECT_THAT(user.screen().title(), Says("0003"));
    user.command("Salarié précédent");
    EXPECT_EQ(&user.screen(), premiere) << "one window for each employee";

    // Answers have no levels of their own: whose record is withheld keeps his to himself.
    constexpr int directors = 5;
    putAtLevel(directors, "0002");
    const LevelWithheld limited(directors);
    user.command("Salarié suivant");
    EXPECT_THAT(user.screen().title(), Says("0003"));
    user.switchTo(liste);
    user.selectRow("0002");
    user.command(Command{Command::Field, ActionSalarie::AssistantDePaie});
    EXPECT_THAT(user.boxText(), Says("Consulter, niveau 5"));
}

TEST_F(PayslipEntry, AnswersAreSavedWithTheEmployeeRecord)
{
    user.run([this] {
        openFicheSalarie(
            {.record = employee(), .commande = commandeDePage(PageSalarie::Questionnaire)});
    });
    user.selectRow("TRANSPORT");
    user.click("Répondre");
    user.choose("Réponse", "À vélo ou à pied");
    user.click("Valider");
    user.command("Enregistrer");

    user.run([this] { ASSIST_LanceAssistant({NiveauReponses::Salarie, employee()}); });
    EXPECT_THAT(user.rows().at(0), Says("À vélo"));

    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("À vélo"));
}

TEST_F(PayslipEntry, ACalculationAsksItsQuestions)
{
    std::optional<double> valeur;
    user.run([&] { valeur = ecransDuCalcul().enterValeur("Nombre de repas ?", 0); });
    EXPECT_THAT(user.boxText(), Says("repas"));
    user.fill("Valeur", "12");
    user.click("OK");
    EXPECT_EQ(valeur, 12);
}

} // namespace ravo::test
