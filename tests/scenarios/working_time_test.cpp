// Working time, from the calendar to the payslip, through the menus alone.
#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/FWF_COMPTEURS.h"
#include "core/datamodel/records/FWF_CONGE.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/input_grids.h"
#include "core/runtime/dates.h"
#include "core/session/commands.h"
#include "new_company.h"
#include "support/core/child_process.h"
#include "support/payroll/mark_printed.h"
#include "support/print/printed_pdf.h"
#include "support/program/killed_program.h"
#include "support/program/program_fixture.h"
#include "support/ui/grid_cells.h"
#include "toolkit/windows/command_states.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Contains;
using ::testing::Not;

class WorkingTime : public ProgramTest {
protected:
    enum Line { AutresHeures, Heures, Total, Absence };
    static constexpr int infoBox = 124;
    static constexpr int saveBox = 125;

    void select(const QString& matricule)
    {
        const auto salarie = owner.files().add<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salarie, matricule)));
        LIRE_SAL(owner.files(), salarie->SA_No_Salarie, LireSal::Tout);
    }

    double paid(int code, Element element = Element::MontantSalarial)
    {
        const auto rubrique = openFile<F_RUB>();
        PrepareCleRubrique(*rubrique, code);
        if (!found(SCHERCHER(rubrique, 2)))
            return 0;
        const LigneBulletin ligne(Get_PBulletinSalarie(owner.files()), *rubrique);
        return ligne ? ligne.valeur(element).get() : 0;
    }

    double gross()
    {
        return CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(owner.files()), Cumul::Brut)
            ->VB_.ValeurCum_.Intermediaire;
    }

    double planned(const QString& matricule, int mois)
    {
        select(matricule);
        const int salarie = owner.files().add<F_SAL>()->SA_No_Salarie;
        double hours = 0;
        for (const F_EVTPOS& e : records(openFile<F_EVTPOS>(), 1)) {
            if (e.SA_No_Salarie == salarie && DateDepuisJour(e.PO_Debut).mois == mois)
                hours += e.PO_Valeur;
        }
        return hours;
    }

    // Clicks, and answers what the last box of the batch says.
    QString finish(const QString& button)
    {
        user.click(button);
        EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == infoBox; }, 60000))
            << user.screenNumber();
        const QString said = user.boxText();
        user.press(Qt::Key_Return);
        return said;
    }

    // Clicks, and answers what the report of the batch says.
    QString reportOf(const QString& button)
    {
        const PrintedPdf pdf;
        user.click(button);
        EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }, 60000));
        leave();
        return pdf.text();
    }

    void leave()
    {
        for (int depth = 0; depth < 5 && user.screenNumber() != 0; ++depth)
            user.press(Qt::Key_Escape);
        ASSERT_EQ(user.screenNumber(), 0) << user.boxText().toStdString();
    }

    void openWeek(const QString& nom)
    {
        user.command("Feuilles de temps et grilles");
        user.command("Les heures de la semaine"); // what Enter opens
        user.selectRow(nom);
        user.press(Qt::Key_Return);
    }

    // On a day from 0.
    void type(int line, int day, const QString& hours)
    {
        constexpr int firstDayColumn = 2;
        fillCell(user, line, firstDayColumn + day, hours);
    }

    // In ÉTIENNE's first week that is not paid yet, or in that which was typed last.
    void typeFirstDays(int days, const QString& hours)
    {
        openWeek("ÉTIENNE");
        for (int day = 0; day < days; ++day)
            type(Heures, day, hours);
        user.command("Enregistrer");
        leave();
    }

    void calculateOvertimeAndPayslips()
    {
        user.command("Calculer les heures supplémentaires");
        EXPECT_THAT(finish("Calculer"), Says("heures supplémentaires terminé"));
        user.command("Calculer les bulletins");
        finish("Calculer");
        leave();
    }

    void closeMonth()
    {
        markAllPrinted();
        user.command("Clôturer le mois");
        user.choose("Compte rendu", "Aucun");
        EXPECT_THAT(finish("Clôturer"), Says("est clôturée"));
        user.command("Ouvrir le mois");
        EXPECT_THAT(finish("Ouvrir"), Says("est ouverte"));
        leave();
    }

    // A batch that asks before it starts.
    void runAfterQuestion(const QString& batch, const QString& button)
    {
        user.command(batch);
        user.click("Éditer un compte rendu");
        user.click(button);
        finish("Oui");
        leave();
    }

    void waitForRecordings()
    {
        user.command("Paramètres du bulletin et des absences");
        user.click("Les événements agissent directement sur le bulletin");
        user.click("Enregistrer");
        user.click("Oui");
        leave();
    }

    // Leaves the nature open.
    void makeAbsencesWaitForTheirRecording()
    {
        user.command("Natures d'événements");
        user.selectRow("0100");
        user.press(Qt::Key_Return);
        user.click("Bulletin");
        user.click("Agit sur le bulletin sans enregistrement");
    }

    // On that day, for him.
    void enterEvent(const QString& nom, const QString& nature, const QString& jour,
                    const QString& nombre)
    {
        user.command("Feuilles de temps et grilles");
        user.selectRow(nom);
        user.command("Feuille de temps");
        user.command("Créer");
        user.selectRow(nature);
        user.press(Qt::Key_Return);
        user.fill("Du", "27/02/2026"); // mistyped, and put right
        user.fill("Du", jour);
        EXPECT_EQ(user.text("au"), jour);
        user.fill("Nombre", nombre);
        user.click("OK");
        leave();
    }

    void takeOnly(const QStringList& noms)
    {
        user.click("Choisir");
        user.click("Tout décocher");
        for (const QString& nom : noms) {
            user.selectRow(nom);
            user.press(Qt::Key_Plus);
        }
        user.click("Fermer");
    }

    // The user gives up what the program that was left alone has done.
    void survives(const std::function<void()>& act, Writes kind = Writes::Disk)
    {
        expectWhole(
            [&] {
                act();
                return true;
            },
            time, kind);
        user.press(Qt::Key_Escape);
        if (user.screenNumber() == saveBox)
            user.click("Ne pas enregistrer");
        leave();
        user.takeErrors();
    }

    // With a line for each of three employees.
    void openAbsenceGrid()
    {
        user.command("Définir les grilles de saisie");
        user.selectRow("Absences du mois");
        user.command("Mettre dans mon menu");
        leave();
        user.command("A  Absences du mois");
        for (const int row : {1, 2, 3}) {
            for (const auto& [column, text] :
                 {std::pair(3, "10/02/2026"), {4, "10/02/2026"}, {5, "7"}})
                fillCell(user, row, column, text);
        }
    }

    // Another workstation, which has that employee for as long as it lives.
    static ChildProcess holdElsewhere(const QString& matricule)
    {
        return ChildProcess([&](const auto& ready) {
            takeOwnSession();
            closeCompany(); // for locks of its own
            ASSERT_TRUE(openCompany(sampleCompanyPath()));
            const auto salarie = openFile<F_SAL>();
            if (found(ChercheSalarie(salarie, matricule)) && SLOCK(salarie) == Status::Done)
                ready();
        });
    }

    void offerLeaveRequests()
    {
        user.command("Paramètres de paie");
        user.click("Options");
        user.click("Les salariés demandent leurs congés en ligne");
        user.click("Enregistrer");
    }

    void startTransfer()
    {
        user.command("Déverser les demandes");
        user.click("Suivant");
        user.click("Suivant");
    }

    // The events, how far they are recorded, the requests of leave and the lines of the first grid.
    static Holdings time()
    {
        Holdings held;
        const auto line = [](const F_GHRSAL& e) {
            return QString("%1 %2 %3 %4 %5")
                .arg(e.NE_CodeNature.text())
                .arg(int(e.EV_PeriodeDebut))
                .arg(int(e.EV_PeriodeFin))
                .arg(e.EV_Valeur.get())
                .arg(e.EV_FlagsControl.test(EtatEvenement::Annule));
        };
        std::map<int, QString> matricules;
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1))
            matricules[salarie.SA_No_Salarie] = salarie.SA_Matricule.text();
        for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1))
            held[fiche.SA_Matricule] << QString::number(int(fiche.FP_GHR_DateDerEnreg));
        for (const F_GHRSAL& e : records(openFile<F_GHRSAL>(), 1))
            held[matricules[e.SA_No_Salarie]] << line(e);
        for (const FWF_CONGE& demande : records(openFile<FWF_CONGE>(), 1))
            held[demande.SA_Matricule] << QString("demande %1").arg(int(demande.CON_Deverse));
        F_PARFOR_GHR_PGRI grille;
        Get_PARFOR(1, grille);
        for (const LigneDeGrille& each : LignesDeGrille(grille).lignes) {
            if (each.evenement.EV_PeriodeDebut != 0) // not only proposed
                held[each.matricule] << "saisi " + line(each.evenement);
        }
        return held;
    }

    void play();

    FileOwner owner;
};

void WorkingTime::play()
{
    EXPECT_EQ(planned("0006", 2), 140);
    EXPECT_EQ(planned("0005", 2), 112);
    user.command("Générer le planning");
    user.fill("Du", "01/05/2026");
    user.fill("au", "31/05/2026");
    EXPECT_THAT(finish("Générer"), Says("terminée"));
    leave();
    EXPECT_EQ(planned("0006", 5), 119);

    openWeek("ÉTIENNE");
    for (int day = 0; day < 5; ++day)
        type(Heures, day, "9");
    type(Heures, 4, "25");
    EXPECT_GT(user.beeps(), 0);
    EXPECT_THAT(user.rows().value(Heures), Says("45,00"));
    user.command("Enregistrer");
    leave();
    for (int pass = 0; pass < 2; ++pass) {
        calculateOvertimeAndPayslips();
        select("0006");
        EXPECT_NEAR(paid(200), 141.80, 0.001);
        EXPECT_NEAR(paid(210), 42.54, 0.001);
        EXPECT_NEAR(gross(), 2334.34, 0.001);
    }

    // An absence in the next week, which is planned.
    openWeek("ÉTIENNE");
    user.command("Semaine suivante");
    type(Absence, 1, "3");
    EXPECT_THAT(user.rows().value(Heures), Says("4,00"));
    user.command("Enregistrer");
    leave();
    select("0006");
    EXPECT_EQ(owner.files().add<F_SAL>()->SA_Etat_Paie, EtatPaie::ACalculer);
    calculateOvertimeAndPayslips();
    select("0006");
    EXPECT_NEAR(std::abs(paid(400)), 3 * 15.36, 0.02);
}

TEST_F(WorkingTime, HoursTypedInTheGridReachThePayslipAsOvertimeAndAbsence)
{
    play();
}

TEST_F(WorkingTime, TheControlNamesALongDayALongWeekAndALongFortnight)
{
    user.command("Paramètres généraux");
    user.fill("Fenêtre des contrôles", "2");
    user.click("Enregistrer");
    leave();
    openWeek("ÉTIENNE");
    for (const auto& [day, hours] : {std::pair(0, "11"), {1, "10"}, {2, "10"}, {3, "10"}, {4, "9"}})
        type(Heures, day, hours);
    user.command("Enregistrer");
    leave();
    user.command("Contrôler les événements");
    user.click("Montrer les totaux contrôlés");
    user.click("Seuils");
    user.choose("Totaux", "Sur la fenêtre");
    fillCell(user, 0, 1, "1");
    fillCell(user, 0, 2, "49");
    user.click("Fermer");
    const QString report = reportOf("Contrôler");
    EXPECT_THAT(report, Holds("ÉTIENNE Lucas\n Le 02/02/2026 : --> TRACE : CTRL_TRAV = 11,000\n"
                              " Le 02/02/2026 : Heures travaillées > 10,00 (11,00)\n"));
    EXPECT_THAT(report, Holds("Semaine du 02/02/2026 : Heures travaillées > 48,00 (50,00)"));
    EXPECT_THAT(report, Holds("Du 26/01/2026 au 08/02/2026 : Heures travaillées > 49,00 (50,00)"));
    EXPECT_FALSE(report.contains("FONTAINE"));
}

// As a hurried user would: nothing but the final hours counts.
TEST_F(WorkingTime, HoursCorrectedCancelledAndTypedAgainElsewhereArePaidOnce)
{
    const auto sheet = [this](const std::function<void()>& act) {
        user.command("Feuilles de temps et grilles");
        user.selectRow("ÉTIENNE");
        user.command("Feuille de temps");
        act();
        leave();
    };
    const auto overtime = [this] {
        calculateOvertimeAndPayslips();
        select("0006");
        return std::pair(paid(200, Element::Nombre), paid(210, Element::Nombre));
    };
    typeFirstDays(5, "9");
    EXPECT_EQ(overtime(), std::pair(8.0, 2.0));

    sheet([this] {
        user.command("Tous les événements");
        user.selectRow("02/02/2026");
        user.press(Qt::Key_Return);
        user.fill("Nombre", "7");
        user.click("OK");
        user.click("Oui"); // they were counted
    });
    EXPECT_EQ(overtime(), std::pair(8.0, 0.0));
    sheet([this] {
        user.command("Tous les événements");
        user.selectRow("03/02/2026");
        user.command("Annuler l'événement");
        user.click("Oui");
    });
    EXPECT_EQ(overtime(), std::pair(6.0, 0.0));
    // The day has its hours already.
    sheet([this] {
        user.command("Créer");
        user.selectRow("1000");
        user.press(Qt::Key_Return);
        user.fill("Du", "03/02/2026");
        user.fill("Nombre", "8");
        user.click("OK");
    });
    EXPECT_EQ(overtime(), std::pair(7.0, 0.0));
    // On the wrong day: its own has hours too.
    sheet([this] {
        user.command("Tous les événements");
        user.selectRow("04/02/2026");
        user.press(Qt::Key_Return);
        user.fill("Du", "05/02/2026");
        user.click("OK");
        user.click("Oui");
    });
    EXPECT_EQ(overtime(), std::pair(5.0, 0.0));

    // Away on a day of work
    enterEvent("ÉTIENNE", "0100", "02/02/2026", "7");
    user.command("Contrôler les événements");
    EXPECT_THAT(reportOf("Contrôler"),
                Holds("Du 02/02/2026 au 02/02/2026 : 7,00 h travaillées, et Absence"));
}

// PERRIN has four hours of overtime in that week already.
TEST_F(WorkingTime, OvertimeThatIsTypedAndWorkedOutForOneWeekIsNamed)
{
    openWeek("PERRIN");
    for (int day = 0; day < 4; ++day)
        type(Heures, day, "8");
    user.command("Enregistrer");
    leave();
    user.command("Calculer les heures supplémentaires");
    EXPECT_THAT(finish("Calculer"), AllOf(Says("PERRIN"), Says("payées deux fois")));
}

TEST_F(WorkingTime, AnAbsenceOfSeveralEmployeesTakesTheirOvertimeAndSoDoesALaterCorrection)
{
    typeFirstDays(5, "9");
    user.command("Feuilles de temps et grilles");
    for (const char* nom : {"ÉTIENNE", "GAUTHIER"}) {
        user.selectRow(nom);
        user.press(Qt::Key_Plus);
    }
    user.command("Saisir un événement");
    user.selectRow("1100");
    user.press(Qt::Key_Return);
    user.fill("Du", "03/02/2026");
    user.fill("Nombre", "9");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("Salariés traités : 2"));
    leave();
    calculateOvertimeAndPayslips();
    select("0006");
    EXPECT_NEAR(paid(200), 14.18 * 1.25, 0.01);

    // The payslips alone are calculated again, and follow.
    openWeek("ÉTIENNE");
    type(Heures, 0, "7");
    user.command("Enregistrer");
    leave();
    user.command("Calculer les bulletins");
    EXPECT_THAT(finish("Calculer"), Not(Says("ont changé depuis le calcul des heures")));
    select("0006");
    EXPECT_EQ(paid(200), 0);
}

TEST_F(WorkingTime, ACorrectedDayKeepsItsTypedBreakAndItsEnd)
{
    enum Column { Arrivee = 1, Depart = 4, Pause = 6 };
    user.command("Modèles hebdomadaires");
    user.command("Créer");
    for (const auto& [column, text] :
         {std::pair(Arrivee, "08:00"), {Depart, "16:00"}, {Pause, "1"}, {Depart, "17:00"}})
        fillCell(user, 0, column, text);
    // The day ends with the work, as it did before.
    EXPECT_THAT(user.rows().value(0), Says("9,00|1,00|8,00|08:00|17:00"));
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
}

// The company is closed then, and it stays ticked that nobody works on closed days.
TEST_F(WorkingTime, SaturdaysOfANewWeekCountAsSoonAsTheyHaveHours)
{
    constexpr int heures = 7;
    const auto worksOnSaturdays = [] {
        for (const F_PARFOR_GHR_PSEM& modele : records(openFile<F_PARFOR_GHR_PSEM>(), 1)) {
            if (modele.GS_.P_.Libelle == "Du mardi au samedi")
                return !estChomeChaqueSemaine(modele, {.etatHabituel = JourFerme});
        }
        return false;
    };
    user.command("Modèles hebdomadaires");
    user.command("Créer");
    user.fill("Intitulé", "Du mardi au samedi");
    for (const int jour : {1, 2, 3, 4, 5})
        fillCell(user, jour, heures, "7");
    user.command("Enregistrer");
    EXPECT_TRUE(worksOnSaturdays());

    // Unticked by mistake, saved, and ticked again.
    for (int time = 0; time < 2; ++time) {
        user.selectRow("Du mardi au samedi");
        user.press(Qt::Key_Return);
        user.click("On ne travaille pas les jours où la société est fermée");
        user.command("Enregistrer");
        EXPECT_TRUE(worksOnSaturdays());
    }
    leave();
}

TEST_F(WorkingTime, LinesOfAnInputGridSurviveARestartAndBecomeEvents)
{
    user.command("Définir les grilles de saisie");
    user.selectRow("Absences du mois");
    user.command("Mettre dans mon menu");
    leave();
    user.command("A  Absences du mois");
    for (const int row : {1, 2, 3}) {
        for (const auto& [column, text] :
             {std::pair(3, "10/02/2026"), {4, "10/02/2026"}, {5, "3,5"}})
            fillCell(user, row, column, text);
    }
    leave();

    user.command("A  Absences du mois");
    EXPECT_THAT(user.rows().value(3), Says("DA SILVA Manuel|10/02/2026|10/02/2026|3,5"));
    fillCell(user, 4, 5, "7"); // no date
    fillCell(user, 5, 3, "10/02/2026");
    fillCell(user, 5, 5, "7");
    fillCell(user, 5, 1, ""); // nobody's any more
    user.press(Qt::Key_Backtab, Qt::ShiftModifier);
    user.press(Qt::Key_Delete);
    user.press(Qt::Key_Return);
    user.command("Créer les événements");
    EXPECT_THAT(user.boxText(), AllOf(Says("Événements à créer : 3"), Says("abandonnées")));
    EXPECT_THAT(user.boxText(), AllOf(Says("DELORME"), Says("ligne 6"), Not(Says("AUBRY"))));
    user.click("Oui");
    user.press(Qt::Key_Return);
    EXPECT_THAT(user.rows().value(3), Says("DA SILVA Manuel|||0")); // ready for the next ones
    leave();
    calculateOvertimeAndPayslips();
    for (const char* matricule : {"0002", "0003", "0004"}) {
        select(matricule);
        EXPECT_EQ(paid(400, Element::Nombre), 3.5) << matricule;
    }
    user.command("A  Absences du mois");
    EXPECT_THAT(user.rows().value(3), Says("DA SILVA Manuel|||0"));
}

TEST_F(WorkingTime, AnInputGridHoldsTheLinesOfOneHeader)
{
    user.command("Définir les grilles de saisie");
    user.command("Mettre dans mon menu");
    user.press(Qt::Key_Down);
    user.command("Mettre dans mon menu");
    leave();

    user.command("A  Absences du mois");
    const QStringList proposed = user.rows();
    user.fill("Nature", "0300");
    user.click("Non");
    EXPECT_EQ(user.text("Nature"), "0100");
    user.fill("Nature", "0300");
    user.click("Oui");
    EXPECT_EQ(user.rows(), proposed);
    for (const auto& [column, text] : {std::pair(3, "17/02/2026"), {4, "17/02/2026"}, {5, "5"}})
        fillCell(user, 0, column, text);
    leave();
    user.command("A  Absences du mois");
    EXPECT_EQ(user.text("Nature"), "0300");
    user.fill("Nature", "0100");
    EXPECT_THAT(user.boxText(), Says("créer : 1, pour Heures supplémentaires à 25 %"));
    user.click("Non");
    EXPECT_EQ(user.text("Nature"), "0300");
    user.fill("Nature", "0100");
    user.click("Oui");
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.text("Nature"), "0100");
    leave();

    // Each employee has his own hours, in his own week.
    const auto typeWeek = [this](const char* debut, const char* fin, const char* heures) {
        user.click("Oui"); // prepare his lines
        user.fill("Du", debut);
        user.fill("au", fin);
        fillCell(user, 1, 5, heures);
    };
    user.command("B  Semaine d'un salarié");
    user.fill("Salarié", "0007"); // a slip
    user.click("Oui");
    user.fill("Salarié", "0011");
    typeWeek("23/02/2026", "27/02/2026", "4");
    user.fill("Salarié", "0014");
    user.click("Oui"); // create the events of the other one
    user.press(Qt::Key_Return);
    typeWeek("02/03/2026", "06/03/2026", "3");
    user.command("Créer les événements");
    user.click("Oui");
    user.press(Qt::Key_Return);

    QStringList created;
    for (const F_GHRSAL& e : records(openFile<F_GHRSAL>(), 1)) {
        if (e.EV_NoGrille != 0)
            created << QString("%1: %2 h of %3, %4")
                           .arg(e.SA_No_Salarie.get())
                           .arg(e.CT_Nombre.value())
                           .arg(e.NE_CodeNature.text(), FormateDate(e.EV_PeriodeDebut));
    }
    EXPECT_THAT(created, testing::UnorderedElementsAre("1: 5 h of 0300, 17/02/2026",
                                                       "11: 4 h of 0300, 23/02/2026",
                                                       "14: 3 h of 0300, 02/03/2026"));
}

TEST_F(WorkingTime, ARefusedLineOfAnInputGridMayBecomeThatOfSomebodyElse)
{
    openAbsenceGrid();
    const ChildProcess other = holdElsewhere("0004");
    ASSERT_TRUE(other.isReady());
    user.command("Créer les événements");
    user.click("Oui");
    EXPECT_THAT(user.boxText(), AllOf(Says("créés : 2"), Says("0004")));
    user.press(Qt::Key_Return);
    fillCell(user, 0, 1, "0002"); // who has an event of that validation
    leave();
    user.command("A  Absences du mois");
    EXPECT_THAT(user.rows().value(0), Says("BENALI Karim|10/02/2026"));
}

TEST_F(WorkingTime, APlanningMayBeGivenByItsWeeks)
{
    const auto dates = [this] { return user.text("Du") + ' ' + user.text("au"); };
    user.command("Générer le planning");
    user.fill("semaine", "20");
    EXPECT_EQ(dates(), "11/05/2026 17/05/2026");
    user.fill("semaine#2", "22");
    EXPECT_EQ(dates(), "11/05/2026 31/05/2026");
    user.fill("semaine", "3"); // is past, so it is next year's
    EXPECT_EQ(dates(), "11/01/2027 17/01/2027");
    user.fill("semaine", "21"); // the 3 was a slip
    EXPECT_EQ(dates(), "18/05/2026 31/05/2026");
    user.fill("Du", "01/01/2026");
    EXPECT_GT(user.beeps(), 0);
}

TEST_F(WorkingTime, EventsAreCorrectedOneAfterTheOther)
{
    openWeek("ÉTIENNE");
    for (const int day : {0, 1, 2})
        type(Absence, day, "3");
    user.command("Enregistrer");
    leave();
    user.command("Feuilles de temps et grilles");
    user.selectRow("ÉTIENNE");
    user.command("Feuille de temps");
    // Below the overtime of the month before.
    const auto shown = [this](int row) { return user.rows().value(row + 1).section('|', 1, 6); };
    user.selectRow("1100");
    user.press(Qt::Key_Return);
    user.fill("Nombre", "2");
    user.click("Suivant"); // which saves nothing unasked either
    user.click("Enregistrer");
    user.click("Suivant");
    user.fill("Nombre", "1");
    user.press(Qt::Key_Escape); // what was typed is not lost without a word
    user.click("Enregistrer");
    EXPECT_THAT(shown(1), Says("02/02/2026|02/02/2026|2,00|2,00"));
    EXPECT_THAT(shown(3), Says("03/02/2026|03/02/2026|1,00|1,00"));
    // The hours worked follow.
    EXPECT_THAT(shown(0), Says("7,00|5,00"));
    EXPECT_THAT(shown(2), Says("7,00|6,00"));
    // After the last one, the form stays where it is.
    user.press(Qt::Key_End);
    user.press(Qt::Key_Return);
    const QString last = user.text("Nombre");
    user.fill("Nombre", "7");
    user.click("Suivant");
    EXPECT_GT(user.beeps(), 0);
    EXPECT_EQ(user.text("Nombre"), "7");
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.text("Nombre"), last);
    user.press(Qt::Key_Escape);
    user.press(Qt::Key_Home);
    user.selectRow("1100");
    user.command("Annuler l'événement");
    user.click("Oui");
    EXPECT_THAT(shown(0), Says("7,00|7,00"));
}

TEST_F(WorkingTime, AnEventIsForTheTickedOrElseTheSelected)
{
    user.command("Feuilles de temps et grilles");
    for (const Qt::Key tick : {Qt::Key_Minus, Qt::Key_Plus}) {
        user.press(Qt::Key_A, Qt::ControlModifier);
        user.press(tick);
        user.command("Saisir un événement");
        EXPECT_EQ(user.screenNumber(), 898);
        user.press(Qt::Key_Escape);
    }
}

TEST_F(WorkingTime, LeaveThatWasAskedForIsTakenOnceAndCounted)
{
    offerLeaveRequests();
    user.command("Liste des demandes");
    EXPECT_THAT(reportOf("Imprimer"), Holds("Vacances d'hiver"));
    user.command("Déverser les demandes");
    user.click("Suivant");
    user.click("Aperçu du déversement");
    EXPECT_THAT(reportOf("Imprimer"), Holds("16/02/2026 20/02/2026 0200 Congés payés"));
    for (int pass = 0; pass < 2; ++pass) {
        startTransfer();
        if (pass == 0)
            EXPECT_THAT(reportOf("Déverser"),
                        AllOf(Holds("DA SILVA Manuel\n Congés payés (jours ouvrables) "
                                    "du 16/02/2026 au 20/02/2026 : 6,00"),
                              Holds("GAUTHIER Inès\n Congés payés (jours ouvrables) "
                                    "du 23/02/2026 au 25/02/2026 : 3,00")));
        else
            EXPECT_THAT(finish("Déverser"), Says("aucun salarié"));
        leave();
        user.command("Mettre à jour les compteurs");
        EXPECT_THAT(reportOf("Mettre à jour"), Holds("Congés payés"));
        user.command("Calculer les bulletins");
        finish("Calculer");
        leave();
        for (const auto& [matricule, days] : {std::pair("0004", 6), {"0006", 2}, {"0008", 3}}) {
            select(matricule);
            EXPECT_EQ(CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(owner.files()), Cumul::CongesPris)
                          ->VB_.ValeurCum_.Intermediaire,
                      days);
            const auto compteur = openFile<FWF_COMPTEURS>();
            PrepareCleCompteurNature(*compteur, owner.files().add<F_SAL>()->SA_Matricule, "0200");
            ASSERT_TRUE(found(SCHERCHER(compteur, 1)));
            EXPECT_EQ(compteur->COM_CongesN_valides + compteur->COM_CongesNP1_valides, days);
            EXPECT_GT(compteur->COM_SoldeN_cloture, 0);
        }
    }

    markAllPrinted();
    user.command("Clôture individuelle");
    finish("Clôturer");
    leave();
    user.command("Mettre à jour les compteurs");
    reportOf("Mettre à jour");
    const auto compteur = openFile<FWF_COMPTEURS>();
    PrepareCleCompteurNature(*compteur, "0004", "0200");
    ASSERT_TRUE(found(SCHERCHER(compteur, 1)));
    EXPECT_EQ(compteur->COM_CongesN_valides + compteur->COM_CongesNP1_valides, 6);
}

TEST_F(WorkingTime, HoursWithoutANumberAreNotSavedWithoutAWordAndAnAbsenceHasThoseOfItsDates)
{
    user.command("Feuilles de temps et grilles");
    user.selectRow("ÉTIENNE");
    user.command("Feuille de temps");
    user.command("Créer");
    user.selectRow("0300");
    user.press(Qt::Key_Return);
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("ne comptera rien"));
    user.click("Non");
    user.fill("Nombre", "2");
    user.click("OK");
    EXPECT_THAT(user.rows().join('\n'), Says("2,00|2,00|"));

    user.command("Créer");
    user.selectRow("0100");
    user.press(Qt::Key_Return);
    user.fill("Du", "16/02/2026");
    user.fill("au", "17/02/2026");
    user.click("OK");
    EXPECT_THAT(user.rows().join('\n'), Says("14,00|14,00|"));
}

TEST_F(WorkingTime, AWeekThatIsSavedDoesNotCountAutomaticEventsOnceMore)
{
    user.command("Natures d'événements");
    user.command("Créer");
    user.fill("Code", "0900");
    user.fill("Intitulé", "Panier");
    user.fill("Nombre par défaut", "5");
    user.click("Bulletin");
    user.fill("Rubrique", "310");
    user.choose("Élément", "Montant salarial");
    user.click("Calculs");
    user.click("Générée automatiquement");
    user.choose("Une fois par", "Semaine");
    user.command("Enregistrer");
    leave();
    openWeek("ÉTIENNE");
    type(Heures, 0, "8");
    user.command("Enregistrer");
    leave();
    user.command("Générer les événements automatiques");
    finish("Générer");
    leave();
    calculateOvertimeAndPayslips();
    select("0006");
    EXPECT_EQ(paid(310), 4 * 5);
}

// The hours of that week are counted whole, in the month that it ends in.
TEST_F(WorkingTime, OvertimeOfAWeekAcrossTwoMonthsIsPaidInTheSecond)
{
    openWeek("ÉTIENNE");
    for (int week = 0; week < 3; ++week)
        user.command("Semaine suivante");
    for (int day = 0; day < 5; ++day)
        type(Heures, day, "8,4");
    user.command("Enregistrer");
    leave();
    calculateOvertimeAndPayslips();
    select("0006");
    EXPECT_EQ(paid(200), 0);
    closeMonth();
    calculateOvertimeAndPayslips();
    select("0006");
    EXPECT_NEAR(paid(200), 7 * 14.18 * 1.25, 0.01);
    EXPECT_EQ(paid(210), 0);
}

TEST_F(WorkingTime, OvertimeIsOnThePayslipWithoutARunOfItsOwn)
{
    typeFirstDays(5, "9");
    user.command("Calculer les bulletins");
    finish("Calculer");
    leave();
    select("0006");
    EXPECT_NEAR(paid(200), 141.80, 0.001);
    EXPECT_NEAR(paid(210), 42.54, 0.001);
    markAllPrinted();
    user.command("Clôturer le mois");
    user.choose("Compte rendu", "Aucun");
    EXPECT_THAT(finish("Clôturer"), Not(Says("0006")));
}

// He works 10 hours on Monday and on Tuesday.
TEST_F(WorkingTime, OvertimeCountsNoHourOfAnAbsenceUnlessItWasTyped)
{
    const auto calculated = [this] {
        user.command("Calculer les heures supplémentaires");
        finish("Calculer");
        user.command("Calculer les bulletins");
        const QString said = finish("Calculer");
        leave();
        select("0006");
        return said;
    };
    const auto workOnWednesday = [this](const QString& hours) {
        openWeek("ÉTIENNE");
        type(Heures, 2, hours);
        user.command("Enregistrer");
        leave();
    };
    typeFirstDays(2, "10");
    enterEvent("ÉTIENNE", "0100", "05/02/2026", "3");
    calculated();
    EXPECT_NEAR(paid(200), 3 * 14.18 * 1.25, 0.01);

    enterEvent("ÉTIENNE", "0110", "04/02/2026", "7");
    EXPECT_THAT(calculated(), Not(Says("où il est absent")));
    EXPECT_EQ(paid(200), 0);

    workOnWednesday("6");
    EXPECT_THAT(calculated(), Says("6,00 h de travail du 04/02/2026 au 04/02/2026, où il est"));
    EXPECT_NEAR(paid(200), 2 * 14.18 * 1.25, 0.01);
    workOnWednesday("0");
    EXPECT_THAT(calculated(), Not(Says("où il est absent")));
    EXPECT_EQ(paid(200), 0);
}

TEST_F(WorkingTime, TheWeeksOfWhoComesBackBeginWithHisReturn)
{
    select("0006");
    const auto fiche = owner.files().add<F_RENSSAL>();
    fiche->FP_Societe_.DateDEmbauche = JourDepuisDate(17, 2, 2026);
    ASSERT_TRUE(written(SMODIFIER(fiche)));
    openWeek("ÉTIENNE");
    EXPECT_THAT(user.rows().value(Heures), Says("28,00"));
    user.command("Semaine suivante");
    EXPECT_THAT(user.rows().value(Heures), Says("35,00"));
    user.command("Semaine précédente");
    type(Heures, 0, "9");
    EXPECT_THAT(user.rows().value(Heures), Says("28,00"));
    type(Heures, 1, "9");
    EXPECT_THAT(user.rows().value(Heures), Says("30,00"));
}

// The week ends after his last payslip does.
TEST_F(WorkingTime, OvertimeOfTheWeekThatHeLeavesInIsOnHisLastPayslip)
{
    typeFirstDays(2, "10");
    calculateOvertimeAndPayslips();
    select("0006");
    const auto fiche = owner.files().add<F_RENSSAL>();
    fiche->FP_Societe_.DateDepart = JourDepuisDate(6, 2, 2026);
    ASSERT_TRUE(written(SMODIFIER(fiche)));
    user.command("Calculer les bulletins");
    EXPECT_THAT(finish("Calculer"), Not(Says("refaites-le")));
    select("0006");
    EXPECT_NEAR(paid(200), 6 * 14.18 * 1.25, 0.01);
}

TEST_F(WorkingTime, APlanningGeneratedAgainKeepsItsOvertimeUnlessItsHoursChange)
{
    const auto remarksOnceGenerated = [this] {
        user.command("Générer le planning");
        finish("Générer");
        leave();
        user.command("Calculer les bulletins");
        const QString said = finish("Calculer");
        leave();
        return said;
    };
    remarksOnceGenerated();
    typeFirstDays(2, "10");
    calculateOvertimeAndPayslips();
    EXPECT_THAT(remarksOnceGenerated(), Not(Says("refaites-le")));

    user.command("Planning des salariés");
    user.selectRow("0006");
    user.press(Qt::Key_Plus);
    user.command("Changer de planning modèle");
    user.fill("Planning modèle", "28 heures, mercredi libre");
    EXPECT_THAT(finish("OK"), Says("28,00 heures en moyenne, et son contrat 35,00"));
    leave();
    EXPECT_THAT(remarksOnceGenerated(), Not(Says("refaites-le")));
    select("0006");
    EXPECT_EQ(paid(200), 0);
}

TEST_F(WorkingTime, APlanningIsComparedWithTheHoursOfTheRecordBeforeTheirFirstPayslip)
{
    user.command("Liste des salariés");
    user.selectRow("0006");
    user.press(Qt::Key_Return);
    NewCompany(user).turnTo("Horaire mensuel");
    user.fill("Horaire mensuel", "121,33");
    user.command("Enregistrer");
    user.click("Valider");
    leave();
    const auto changePlanning = [this](const QString& planning) {
        user.command("Planning des salariés");
        user.selectRow("0006");
        user.press(Qt::Key_Plus);
        user.command("Changer de planning modèle");
        user.fill("Planning modèle", planning);
        const QString said = finish("OK");
        EXPECT_EQ(user.text("Salariés marqués"), "0"); // the next ones have another planning
        leave();
        return said;
    };
    EXPECT_THAT(changePlanning("28 heures, mercredi libre"), Not(Says("en moyenne")));
    EXPECT_THAT(changePlanning("35 heures sur 5 jours"),
                Says("35,00 heures en moyenne, et son contrat 28,00"));
}

// He leaves a rotation of two weeks for one that ends on Sundays, on 1 February, which is one.
TEST_F(WorkingTime, AnotherPlanningNamesTheWeeksThatStayHisOwnAndTheOneThatItStartsIn)
{
    user.command("Modèles hebdomadaires");
    user.command("Créer");
    user.fill("Intitulé", "Du mercredi au dimanche");
    for (int jour = 2; jour < 7; ++jour)
        fillCell(user, jour, 7, "7");
    user.command("Enregistrer");
    leave();
    user.command("Planning des salariés");
    user.selectRow("0006");
    user.command("Planning annuel");
    user.click("Appliquer un modèle à plusieurs semaines");
    user.fill("Du lundi", "22/12/2025"); // a week that the screen doesn't have
    EXPECT_EQ(user.beeps(), 1);
    user.fill("Du lundi", "02/02/2026");
    user.fill("au dimanche", "29/03/2026");
    user.fill("Modèle", "28 heures"); // that of "28 heures, mercredi libre"
    user.fill("Une semaine sur", "2");
    user.click("OK");
    user.command("Enregistrer");
    leave();
    const auto changePlanning = [this](const QString& planning, const QString& since = {}) {
        user.command("Planning des salariés");
        user.selectRow("0006");
        user.command("Changer de planning modèle");
        user.fill("Planning modèle", planning);
        if (!since.isEmpty())
            user.fill("À partir du", since);
        const QString said = finish("OK");
        leave();
        return said;
    };
    EXPECT_THAT(changePlanning("Du mercredi au dimanche"),
                AllOf(Says("garde 4 semaines d'un autre modèle, du 02/02/2026 au 22/03/2026"),
                      Says("Du 26/01/2026 au 01/02/2026, ses deux plannings font ensemble 42,00")));
    EXPECT_THAT(changePlanning("35 heures sur 5 jours"),
                AllOf(Not(Says("ses deux plannings")), Not(Says("déjà payés"))));
    EXPECT_THAT(changePlanning("Du mercredi au dimanche", "19/01/2026"),
                Says("Du 19/01/2026 au 31/01/2026, ses jours sont déjà payés"));
    changePlanning("35 heures sur 5 jours");

    // Over four weeks, those of 28 hours make up for it.
    const auto overtime = openFile<F_PARFOR_GHR_PHS>();
    PARFOR_PrepareCleGHRPHS(*overtime, 0);
    ASSERT_TRUE(found(SCHERCHER(overtime, 1)));
    const F_PARFOR_GHR_PHS weekly = *overtime;
    overtime->GH_.GHR_ParametresHS_.NbSemaines = 4;
    ASSERT_TRUE(written(SMODIFIER(overtime)));
    EXPECT_THAT(changePlanning("Du mercredi au dimanche"), Not(Says("ses deux plannings")));
    *overtime = weekly;
    ASSERT_TRUE(written(SMODIFIER(overtime)));
    changePlanning("35 heures sur 5 jours");

    user.command("Liste des salariés");
    user.selectRow("0006");
    user.press(Qt::Key_Return);
    for (int turn = 0; turn < 2; ++turn) // it has more pages than a hire goes through
        NewCompany(user).turnTo("Planning modèle");
    user.fill("Planning modèle", "0002");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), AllOf(Says("Son planning est déjà généré"),
                                      Says("garde 4 semaines d'un autre modèle")));
}

TEST_F(WorkingTime, HoursTypedOnceTheirMonthIsClosedArePaidByTheNextPayslip)
{
    user.command("Calculer les bulletins");
    finish("Calculer");
    leave();
    closeMonth();
    openWeek("ÉTIENNE");
    for (int week = 0; week < 2; ++week)
        user.command("Semaine précédente");
    type(Heures, 0, "10");
    user.command("Enregistrer");
    leave();
    user.command("Calculer les bulletins");
    finish("Calculer");
    select("0006");
    EXPECT_EQ(paid(200, Element::Nombre), 3);
}

TEST_F(WorkingTime, WithoutDirectImpactEventsArePaidByTheirRecordingAndGivenBackByItsUndoing)
{
    EXPECT_ANY_THROW(user.command("Enregistrer les événements"));
    EXPECT_ANY_THROW(user.command("Désenregistrer les événements"));
    waitForRecordings();
    makeAbsencesWaitForTheirRecording();
    user.command("Enregistrer");
    user.command("Créer");
    user.fill("Code", "0900");
    user.fill("Intitulé", "Prime de panier");
    user.click("Bulletin");
    user.fill("Rubrique", "310");
    user.choose("Élément", "Montant salarial");
    user.command("Enregistrer");
    leave();
    const auto calculated = [this] {
        user.command("Calculer les bulletins");
        finish("Calculer");
        leave();
        select("0006");
        return std::pair(std::abs(paid(400)), paid(310));
    };
    runAfterQuestion("Enregistrer les événements", "Enregistrer");
    calculated();
    closeMonth();

    enterEvent("ÉTIENNE", "0100", "10/03/2026", "7");
    enterEvent("ÉTIENNE", "0900", "11/03/2026", "50");
    const std::pair nothing(0.0, 0.0);
    EXPECT_EQ(calculated(), nothing);
    for (int pass = 0; pass < 2; ++pass) {
        for (int twice = 0; twice < 2; ++twice) {
            runAfterQuestion("Enregistrer les événements", "Enregistrer");
            const auto [absence, prime] = calculated();
            EXPECT_NEAR(absence, 7 * 13.96, 0.02);
            EXPECT_EQ(prime, 50);
        }
        if (pass == 0) {
            runAfterQuestion("Désenregistrer les événements", "Désenregistrer");
            EXPECT_EQ(calculated(), nothing);
        }
    }
}

TEST_F(WorkingTime, WhatIsTypedAfterARecordingAndStillPaidStandsInTheTimeSheet)
{
    waitForRecordings();
    runAfterQuestion("Enregistrer les événements", "Enregistrer");
    enterEvent("ÉTIENNE", "0100", "10/02/2026", "7");
    user.command("Feuilles de temps et grilles");
    user.selectRow("ÉTIENNE");
    user.command("Feuille de temps");
    EXPECT_THAT(user.rows(), Contains(Says("10/02/2026")));
    user.command("Effet sur la paie");
    EXPECT_THAT(user.rows(), Contains(Says("10/02/2026")));
}

TEST_F(WorkingTime, UndoingARecordingLeavesWhatTheUserWroteOnThePayslip)
{
    waitForRecordings();
    makeAbsencesWaitForTheirRecording();
    user.click("Éditions");
    user.click("Imprimer son commentaire sur le bulletin");
    user.fill("Après la rubrique", "400");
    user.command("Enregistrer");
    leave();
    const auto openLine = [this] {
        user.command("Saisie des bulletins");
        user.selectRow("ÉTIENNE");
        user.press(Qt::Key_Return);
        user.click("Terminer");
        user.selectRow("400");
        user.click("Détail et commentaire");
    };
    openLine();
    user.fill("Ligne 1", "Accord du 3 février");
    user.click("OK");
    user.command("Enregistrer");
    leave();
    enterEvent("ÉTIENNE", "0100", "10/02/2026", "7");

    for (const auto& [batch, button, second] :
         {std::tuple("Enregistrer les événements", "Enregistrer", "Absence non rémunérée (heures)"),
          {"Désenregistrer les événements", "Désenregistrer", ""}}) {
        runAfterQuestion(batch, button);
        openLine();
        EXPECT_EQ(user.text("Ligne 1"), "Accord du 3 février") << batch;
        EXPECT_EQ(user.text("Ligne 2"), second) << batch;
        leave();
    }
}

TEST_F(WorkingTime, TheWeeksOfAPlanningStayAsTheyWereSaved)
{
    constexpr int plannings = 359;
    const auto saveWith = [this](const QString& week) {
        user.run([] { runCommand(plannings); });
        user.selectRow("0001");
        user.press(Qt::Key_Return);
        user.fill("Semaine par défaut", week);
        const QStringList shown = user.rows();
        user.command("Enregistrer");
        leave();
        return shown;
    };
    const auto apply = [this](const QString& model) {
        user.click("Appliquer un modèle à plusieurs semaines");
        user.fill("Modèle", model);
        user.press(Qt::Key_Return);
        user.command("Enregistrer");
        leave();
    };
    user.run([] { runCommand(plannings); });
    user.selectRow("0001");
    user.press(Qt::Key_Return);
    apply("0");
    saveWith("0"); // now the first week is like the others
    const QStringList shown = saveWith("1");
    user.run([] { runCommand(plannings); });
    user.selectRow("0001");
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.rows(), shown);
    leave();

    // A week that was chosen for him is his, even when his planning has the same.
    const auto openHis = [this] {
        user.command("Liste des salariés");
        user.selectRow("ÉTIENNE");
        user.command("Planning annuel");
    };
    openHis();
    apply("0");
    select("0006");
    const auto fiche = owner.files().add<F_RENSSAL>();
    fiche->FP_GHR_CodePAM = "0001";
    ASSERT_TRUE(written(SMODIFIER(fiche)));
    openHis();
    EXPECT_THAT(user.rows()[0], Says("35,00"));
    EXPECT_THAT(user.rows()[1], Says("28,00"));
}

TEST_F(WorkingTime, ANatureKeepsItsImpactUntilNoEventCanCountTwice)
{
    // Answers what refuses it.
    const auto waitForRecording = [this] {
        makeAbsencesWaitForTheirRecording();
        const QString said = user.screenNumber() == infoBox ? user.boxText() : QString();
        if (said.isEmpty())
            user.command("Enregistrer");
        for (int depth = 0; depth < 5 && user.screenNumber() != 0; ++depth)
            user.screenNumber() == saveBox ? user.click("Ne pas enregistrer")
                                           : user.press(Qt::Key_Escape);
        return said;
    };
    const auto calculate = [this] {
        user.command("Calculer les bulletins");
        finish("Calculer");
        leave();
    };
    waitForRecordings();
    // One of them was hired this month.
    runAfterQuestion("Enregistrer les événements", "Enregistrer");
    EXPECT_THAT(waitForRecording(), Says("deux fois"));
    runAfterQuestion("Désenregistrer les événements", "Désenregistrer");
    for (int twice = 0; twice < 2; ++twice)
        EXPECT_EQ(waitForRecording(), "");
    enterEvent("ÉTIENNE", "0100", "10/02/2026", "7");
    calculate();
    closeMonth();
    EXPECT_THAT(waitForRecording(), Says("une seconde fois"));
    runAfterQuestion("Enregistrer les événements", "Enregistrer");
    EXPECT_THAT(waitForRecording(), Says("deux fois"));

    calculate();
    closeMonth();
    EXPECT_EQ(waitForRecording(), "");
    runAfterQuestion("Enregistrer les événements", "Enregistrer");
    calculate();
    select("0006");
    EXPECT_EQ(paid(400), 0);
}

// A kill loses and doubles nothing: each employee's time is as it was, or as the work leaves it.
TEST_F(WorkingTime, AWeekAndItsOvertimeSurviveAKill)
{
    openWeek("ÉTIENNE");
    for (int day = 0; day < 5; ++day)
        type(Heures, day, "9");
    survives([this] { user.command("Enregistrer"); });
    user.command("Calculer les heures supplémentaires");
    takeOnly({"ÉTIENNE", "DA SILVA"});
    survives([this] { finish("Calculer"); });
}

TEST_F(WorkingTime, ARecordingSurvivesAKill)
{
    waitForRecordings();
    enterEvent("ÉTIENNE", "0100", "10/02/2026", "7");
    user.command("Enregistrer les événements");
    takeOnly({"ÉTIENNE", "DA SILVA"});
    user.click("Éditer un compte rendu");
    user.click("Enregistrer");
    survives([this] { finish("Oui"); });
}

TEST_F(WorkingTime, TheLinesOfAnInputGridSurviveAKill)
{
    openAbsenceGrid();
    leave();
    survives(
        [this] {
            user.command("A  Absences du mois");
            user.command("Créer les événements");
            if (user.shows("Oui")) // some were left to create
                user.click("Oui");
        },
        Writes::Records);
    calculateOvertimeAndPayslips();
    for (const char* matricule : {"0002", "0003", "0004"}) {
        select(matricule);
        EXPECT_NE(paid(400), 0) << matricule;
    }
}

TEST_F(WorkingTime, ATransferOfLeaveSurvivesAKill)
{
    offerLeaveRequests();
    startTransfer();
    user.click("Éditer un compte rendu");
    survives([this] { finish("Déverser"); });
}

TEST_F(WorkingTime, AnEmployeeHeldElsewhereIsNamedAndTheOthersAreDone)
{
    typeFirstDays(5, "9");
    ChildProcess other = holdElsewhere("0002");
    ASSERT_TRUE(other.isReady());
    user.command("Calculer les heures supplémentaires");
    user.click("Éditer un compte rendu");
    EXPECT_THAT(reportOf("Calculer"), Holds("BENALI"));
    calculateOvertimeAndPayslips();
    select("0006");
    EXPECT_NEAR(paid(200), 141.80, 0.001);

    // What is typed for him waits until he is free.
    user.command("Feuilles de temps et grilles");
    user.selectRow("BENALI");
    user.command("Feuille de temps");
    user.command("Créer");
    user.selectRow("0100");
    user.press(Qt::Key_Return);
    user.fill("Nombre", "7");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("sur un autre poste"));
    user.click("OK");
    other.kill();
    waitForKilledSessions();
    user.click("OK");
    EXPECT_THAT(user.rows().value(0), Says("7,00|7,00|"));
}

class WorkingTimeOnAServer : public SqlServer, public WorkingTime {};

TEST_F(WorkingTimeOnAServer, DoesTheSame)
{
    play();
    EXPECT_TRUE(GSOC_ModeSQL());
}

} // namespace
} // namespace ravo::test
