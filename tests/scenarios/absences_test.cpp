// A hurried user types absences in one screen and corrects them in another.
#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_CUMSAL.h"
#include "core/datamodel/records/F_GHRCAL.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/events/company_calendar.h"
#include "features/payslips/entry/payslip_screen.h"
#include "support/program/program_fixture.h"
#include "support/ui/grid_cells.h"
#include "toolkit/fields/grids/list_grid.h"

namespace ravo::test {
namespace {

class AbsenceStories : public ProgramTest {
protected:
    static constexpr auto matricule = "0006"; // ÉTIENNE

    RecordNumber employee() const
    {
        const auto salarie = openFile<F_SAL>();
        EXPECT_TRUE(found(ChercheSalarie(salarie, matricule)));
        return salarie.recordNumber();
    }

    double cumul(int numero) const
    {
        BulletinEnSaisie bulletin;
        bulletin.load(employee());
        return bulletin.cumul(numero).VB_.ValeurCum_.Intermediaire;
    }

    // His absences of that nature, as they are stored.
    QStringList stored(const char* nature) const
    {
        const auto salarie = openFile<F_SAL>();
        EXPECT_TRUE(found(ChercheSalarie(salarie, matricule)));
        QStringList lines;
        for (const F_GHRSAL& e : records(openFile<F_GHRSAL>(), 5)) {
            if (e.SA_No_Salarie == salarie->SA_No_Salarie && e.NE_CodeNature == nature &&
                !isCancelled(e))
                lines << QString("%1-%2 %3")
                             .arg(FormateDate(e.EV_PeriodeDebut).left(5),
                                  FormateDate(e.EV_PeriodeFin).left(5))
                             .arg(e.EV_Valeur);
        }
        return lines;
    }

    void openPayslip()
    {
        user.run([this] { BSAL_G_SaisitBulletin({employee()}); });
        user.click("Absences et heures");
    }

    void goTo(int row, int column)
    {
        TTableurL& grid = *user.screen().find<TTableurL>();
        const QModelIndex index = grid.view().model()->index(row, column - 1);
        user.click(*grid.view().viewport(), grid.view().visualRect(index).center());
    }

    void enter(const std::vector<const char*>& cells)
    {
        for (const char* cell : cells) {
            user.type(cell);
            user.press(Qt::Key_Return);
        }
    }

    // Marks DELORME and him, and gives them the leave of a closure.
    void closesForBoth(const char* from, const char* to)
    {
        user.command("Absences");
        for (const char* name : {"DELORME", "ÉTIENNE"}) {
            user.selectRow(name);
            user.press(Qt::Key_Plus);
        }
        user.command("Saisir un événement");
        user.selectRow("0200");
        user.press(Qt::Key_Return);
        user.fill("Du", from);
        user.fill("au", to);
        user.click("OK");
    }

    void timeSheet(const std::function<void()>& act)
    {
        user.command("Feuilles de temps et grilles");
        user.selectRow("ÉTIENNE");
        user.command("Feuille de temps");
        act();
        leave();
    }

    void leave()
    {
        for (int depth = 0; depth < 5 && user.screenNumber() != 0; ++depth)
            user.press(Qt::Key_Escape);
        ASSERT_EQ(user.screenNumber(), 0) << user.boxText().toStdString();
    }

    void picture(const char* name)
    {
        if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
            user.picture(folder + '/' + name + ".png");
    }
};

TEST_F(AbsenceStories, AnAbsenceOverTwoMonthsIsCorrectedWholeWhereverItWasTyped)
{
    openPayslip();
    goTo(0, 1);
    enter({"100", "26/02/2026", "03/03/2026", "24"});
    user.press(Qt::Key_F9);
    EXPECT_EQ(cumul(Cumul::AbsencesSaisies), 12);
    EXPECT_EQ(stored("0100"), QStringList({"26/02-28/02 12", "01/03-03/03 12"}));
    picture("payslip");
    leave();

    timeSheet([this] {
        user.selectRow("26/02/2026");
        picture("sheet");
        user.press(Qt::Key_Return);
        EXPECT_EQ(user.text("au"), "03/03/2026");
        picture("form");
        user.fill("au", "27/02/2026");
        EXPECT_EQ(user.text("Nombre"), "12");
        user.click("OK");
    });
    EXPECT_EQ(stored("0100"), QStringList({"26/02-27/02 12"}));

    timeSheet([this] {
        user.selectRow("26/02/2026");
        user.press(Qt::Key_Return);
        user.fill("au", "04/03/2026");
        user.click("OK");
    });
    EXPECT_EQ(stored("0100"), QStringList({"26/02-28/02 12", "01/03-04/03 18"}));

    openPayslip();
    picture("payslip2");
    goTo(0, 1);
    user.click("Supprimer la ligne");
    user.press(Qt::Key_F9);
    EXPECT_EQ(stored("0100"), QStringList());
    EXPECT_EQ(cumul(Cumul::AbsencesSaisies), 0);
}

TEST_F(AbsenceStories, AClosureIsEnteredAndCancelledForAllThoseMarked)
{
    const auto closed = [] {
        int count = 0;
        for (const F_GHRSAL& e : records(openFile<F_GHRSAL>(), 5))
            count += e.EV_PeriodeDebut == JourDepuisDate(23, 2, 2026) && !isCancelled(e);
        return count;
    };
    const int before = closed();
    closesForBoth("23/02/2026", "24/02/2026");
    EXPECT_THAT(user.boxText(), Says("Salariés traités : 2"));
    user.press(Qt::Key_Return);
    EXPECT_EQ(closed(), before + 2);

    user.selectRow("ÉTIENNE");
    user.press(Qt::Key_Return);
    user.selectRow("23/02/2026");
    user.press(Qt::Key_Delete);
    user.click("Oui");
    EXPECT_THAT(user.boxText(), Says("autres salariés marqués (1)"));
    user.click("Oui");
    EXPECT_THAT(user.boxText(), Says("Salariés traités : 1"));
    EXPECT_EQ(closed(), before);

    // Entered for one of them, it is offered to the others too.
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Insert);
    user.selectRow("0200");
    user.press(Qt::Key_Return);
    user.fill("Du", "23/02/2026");
    user.fill("au", "24/02/2026");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("autres salariés marqués (1)"));
    user.press(Qt::Key_Return);
    EXPECT_THAT(user.boxText(), Says("Salariés traités : 1"));
    EXPECT_EQ(closed(), before + 2);
}

// He is ill when it begins, and had typed leave of its end.
TEST_F(AbsenceStories, AClosureTakesNoDaysOfAStoppageOrOfOtherLeave)
{
    user.command("Arrêts de travail");
    user.command("Créer");
    user.fill("Salarié", matricule);
    user.fill("Nature", "0110");
    user.fill("Du", "12/02/2026");
    user.fill("au", "18/02/2026");
    user.command("Enregistrer");
    leave();
    openPayslip();
    goTo(1, 1); // below the stoppage
    enter({"200", "26/02/2026", "28/02/2026", "3"});
    user.press(Qt::Key_F9);
    leave();
    closesForBoth("16/02/2026", "27/02/2026");
    EXPECT_THAT(user.boxText(), Says("En arrêt de travail du 16/02/2026 au 18/02/2026"));
    user.press(Qt::Key_Return);
    const char* own = "26/02-28/02 3";
    EXPECT_THAT(stored("0200"), testing::UnorderedElementsAre("19/02-25/02 6", own));

    user.selectRow("DELORME");
    user.press(Qt::Key_Return);
    user.selectRow("16/02/2026");
    user.press(Qt::Key_Delete);
    user.click("Oui");
    user.click("Oui");
    EXPECT_THAT(user.boxText(), Says("Salariés traités : 1"));
    EXPECT_THAT(stored("0200"), testing::ElementsAre(own));
}

// One site is closed on a day when the others work.
TEST_F(AbsenceStories, ADayIsClosedForSeveralEmployeesAtOnce)
{
    const auto closed = [] {
        int count = 0;
        for (const F_GHRCAL& day : records(openFile<F_GHRCAL>(), 1))
            count += day.SA_No_Salarie != 0 && day.CL_Critere_.EtatJour == JourFerme;
        return count;
    };
    const int before = closed();
    user.command("Planning des salariés");
    for (const char* name : {"AUBRY", "ÉTIENNE"}) {
        user.selectRow(name);
        user.press(Qt::Key_Plus);
    }
    user.selectRow("AUBRY");
    user.command("Calendrier");
    const auto click = [&] {
        user.click("Fermé");
        EXPECT_THAT(user.boxText(), Says("autres salariés marqués (1)"));
        user.click("Oui");
    };
    click();
    EXPECT_EQ(closed(), before + 2);
    user.press(Qt::Key_Return); // their plannings were generated before
    click();
    EXPECT_EQ(closed(), before) << "the day is the company's again";
}

TEST_F(AbsenceStories, WhatCannotBeIsAskedBeforeItIsStored)
{
    const auto takesAWeekOfWinter = [this] {
        user.press(Qt::Key_F9);
        EXPECT_THAT(user.boxText(), Says("congé principal"));
        user.press(Qt::Key_Return);
        EXPECT_EQ(cumul(Cumul::CongesPris), 6);
    };
    openPayslip();
    goTo(0, 1);
    enter({"200", "09/02/2026", "13/02/2026"});
    takesAWeekOfWinter();
    goTo(1, 1);
    enter({"200", "13/02/2026", "13/02/2026"});
    user.press(Qt::Key_F9);
    EXPECT_THAT(user.boxText(), Says("du 13/02/2026 au 13/02/2026"));
    picture("question");
    user.click("Non");
    goTo(1, 1);
    user.click("Supprimer la ligne");
    takesAWeekOfWinter();
    leave();

    timeSheet([this] {
        user.command("Créer");
        user.selectRow("0100");
        user.press(Qt::Key_Return);
        user.fill("Du", "16/02/2026");
        user.fill("au", "16/02/2026");
        user.fill("Nombre", "70");
        user.click("OK");
        EXPECT_THAT(user.boxText(), Says("70,00 heures, pour 7,00 au plus"));
        picture("question2");
        user.click("Non");
        user.fill("Nombre", "7"); // what was typed is still there
        user.click("OK");
    });
    EXPECT_EQ(stored("0100"), QStringList({"16/02-16/02 7"}));

    user.command("Feuilles de temps et grilles");
    user.command("Les heures de la semaine"); // what Enter opens
    user.selectRow("ÉTIENNE");
    user.press(Qt::Key_Return);
    user.command("Semaine suivante"); // that of 9 February
    constexpr int absence = 3, tuesday = 3;
    fillCell(user, absence, tuesday, "7");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("du 10/02/2026 au 10/02/2026"));
    user.click("Non");
    EXPECT_THAT(user.currentRow(), Says("7,00")); // and the week is still to be saved
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
    leave();
    EXPECT_EQ(stored("1100"), QStringList());
}

TEST_F(AbsenceStories, AnOpenWindowFollowsANatureThatIsChangedInAnother)
{
    user.command("Absences");
    user.selectRow(matricule);
    user.press(Qt::Key_Return);
    const auto addThreeDays = [&](const char* from, const char* to) {
        user.click("Créer");
        user.selectRow("0100");
        user.press(Qt::Key_Return);
        user.fill("Du", from);
        user.fill("au", to);
        user.fill("Nombre", "2");
        user.click("OK");
    };
    addThreeDays("09/02/2026", "11/02/2026");
    EXPECT_THAT(stored("0100"), testing::ElementsAre("09/02-11/02 2"));

    user.command("Natures d'événements");
    user.selectRow("0100");
    user.click("Modifier");
    user.click("Compté pour chaque jour");
    user.click("Enregistrer");
    user.press(Qt::Key_Escape); // back to his absences
    addThreeDays("16/02/2026", "18/02/2026");
    EXPECT_THAT(stored("0100"), testing::ElementsAre("09/02-11/02 6", "16/02-18/02 6"));
}

TEST_F(AbsenceStories, TheAbsenceOfAStoppageIsChangedThere)
{
    user.command("Arrêts de travail");
    user.command("Créer");
    user.fill("Salarié", matricule);
    user.fill("Nature", "0120");
    EXPECT_THAT(user.boxText(), Says("commence le lendemain"));
    user.fill("Nature", "0110");
    EXPECT_THAT(user.boxText(), testing::Not(Says("commence le lendemain")));
    user.fill("Du", "16/02/2026");
    user.fill("au", "20/02/2026");
    user.command("Enregistrer");
    leave();
    timeSheet([this] {
        user.selectRow("16/02/2026");
        user.command("Annuler l'événement");
        EXPECT_THAT(user.boxText(), Says("liste des arrêts"));
        user.press(Qt::Key_Return);
        user.press(Qt::Key_Return);
        picture("stoppage");
        EXPECT_FALSE(user.enabled("au"));
    });
    openPayslip();
    goTo(0, 3);
    user.type("17/02/2026");
    user.press(Qt::Key_Return);
    EXPECT_THAT(user.boxText(), Says("liste des arrêts"));
    user.press(Qt::Key_Return);
    leave();
    EXPECT_EQ(stored("0110"), QStringList({"16/02-20/02 35"}));

    user.command("Arrêts de travail");
    user.command("Créer");
    user.fill("Salarié", matricule);
    user.fill("Nature", "maternité"); // the only one of four that has this word
    EXPECT_EQ(user.text("Nature"), "0130");
    user.fill("Nature", "0110");
    user.fill("Du", "21/02/2026");
    user.fill("au", "25/02/2026");
    user.choose("Certificat", "Prolongation");
    picture("prolongation");
    EXPECT_EQ(user.text("Arrêt initial du"), "16/02/2026");
}

} // namespace
} // namespace ravo::test
