// Working time, from the calendar to the payslip, through the menus alone.
#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/datamodel/records/FWF_COMPTEURS.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/runtime/dates.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "support/ui/grid_cells.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Not;

class WorkingTime : public ProgramTest {
protected:
    enum Line { AutresHeures, Heures, Total, Absence };
    static constexpr int infoBox = 124;

    void select(const QString& matricule)
    {
        const auto salarie = owner.files().add<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salarie, matricule)));
        LIRE_SAL(owner.files(), salarie->SA_No_Salarie, LireSal::Tout);
    }

    double paid(int code)
    {
        const auto rubrique = openFile<F_RUB>();
        PrepareCleRubrique(*rubrique, code);
        if (!found(SCHERCHER(rubrique, 2)))
            return 0;
        const LigneBulletin ligne(Get_PBulletinSalarie(owner.files()), *rubrique);
        return ligne ? ligne.valeur(Element::MontantSalarial).get() : 0;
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
        user.selectRow(nom);
        user.press(Qt::Key_Return);
    }

    // On a day from 0.
    void type(int line, int day, const QString& hours)
    {
        constexpr int firstDayColumn = 2;
        fillCell(user, line, firstDayColumn + day, hours);
    }

    void calculateOvertimeAndPayslips()
    {
        user.command("Calculer les heures supplémentaires");
        EXPECT_THAT(finish("Calculer"), Says("heures supplémentaires terminé"));
        user.command("Calculer les bulletins");
        finish("Calculer");
        leave();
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
    EXPECT_NEAR(std::abs(paid(400)), 3 * 14.18, 0.02);
}

TEST_F(WorkingTime, HoursTypedInTheGridReachThePayslipAsOvertimeAndAbsence)
{
    play();
}

TEST_F(WorkingTime, TheControlNamesALongDayAndALongWeek)
{
    openWeek("ÉTIENNE");
    for (const auto& [day, hours] : {std::pair(0, "11"), {1, "10"}, {2, "10"}, {3, "10"}, {4, "9"}})
        type(Heures, day, hours);
    user.command("Enregistrer");
    leave();
    user.command("Contrôler les événements");
    const QString report = reportOf("Contrôler");
    EXPECT_THAT(report, Holds("ÉTIENNE Lucas\n Le 02/02/2026 : Heures travaillées > 10,00 (11,00)\n"
                              " Semaine du 02/02/2026 : Heures travaillées > 48,00 (50,00)"));
    EXPECT_FALSE(report.contains("GAUTHIER"));
}

TEST_F(WorkingTime, LinesOfAnInputGridSurviveARestartAndBecomeEvents)
{
    user.command("Définir les grilles de saisie");
    user.selectRow("Absences du mois");
    user.command("Mettre dans mon menu");
    leave();
    user.command("A  Absences du mois");
    for (const int row : {1, 2, 3}) {
        for (const auto& [column, text] : {std::pair(3, "10/02/2026"), {4, "10/02/2026"}, {5, "7"}})
            fillCell(user, row, column, text);
    }
    leave();

    user.command("A  Absences du mois");
    EXPECT_THAT(user.rows().value(3), Says("DA SILVA Manuel|10/02/2026|10/02/2026|7"));
    user.command("Créer les événements");
    EXPECT_THAT(user.boxText(), Says("Événements à créer : 3"));
    user.click("Oui");
    leave();
    calculateOvertimeAndPayslips();
    for (const char* matricule : {"0002", "0003", "0004"}) {
        select(matricule);
        EXPECT_GT(paid(400), 0) << matricule;
    }
    user.command("A  Absences du mois");
    EXPECT_THAT(user.rows().value(3), Says("DA SILVA Manuel|||0"));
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
    const auto shown = [this](int row) { return user.rows().value(row).section('|', 1, 6); };
    user.selectRow("1100");
    user.press(Qt::Key_Return);
    user.fill("Nombre", "2");
    user.click("Suivant");
    user.click("Suivant");
    user.fill("Nombre", "1");
    user.click("OK");
    EXPECT_THAT(shown(1), Says("02/02/2026|02/02/2026|2,000|2,00"));
    EXPECT_THAT(shown(3), Says("03/02/2026|03/02/2026|1,000|1,00"));
    // The hours worked follow.
    EXPECT_THAT(shown(0), Says("H_PREVUES|5,00"));
    EXPECT_THAT(shown(2), Says("H_PREVUES|6,00"));
    user.selectRow("1100");
    user.command("Annuler l'événement");
    user.click("Oui");
    EXPECT_THAT(shown(0), Says("H_PREVUES|7,00"));
}

TEST_F(WorkingTime, LeaveThatWasAskedForIsTakenOnceAndCounted)
{
    user.command("Paramètres de paie");
    user.click("Options");
    user.click("Les salariés demandent leurs congés en ligne");
    user.click("Enregistrer");
    user.command("Liste des demandes");
    EXPECT_THAT(reportOf("Imprimer"), Holds("Vacances d'hiver"));
    for (int pass = 0; pass < 2; ++pass) {
        user.command("Déverser les demandes");
        if (pass == 0)
            EXPECT_THAT(reportOf("Déverser"), Holds("du 16/02/2026 au 20/02/2026 : 6,00"));
        else
            EXPECT_THAT(finish("Déverser"), Says("aucun salarié"));
        leave();
        user.command("Mettre à jour les compteurs");
        EXPECT_THAT(reportOf("Mettre à jour"), Holds("Congés payés"));
        user.command("Calculer les bulletins");
        finish("Calculer");
        leave();
        for (const auto& [matricule, days] : {std::pair("0004", 6), {"0006", 1}, {"0008", 3}}) {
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
}

class WorkingTimeOnAServer : public SqlServer, public WorkingTime {};

TEST_F(WorkingTimeOnAServer, DoesTheSame)
{
    play();
    EXPECT_TRUE(GSOC_ModeSQL());
}

} // namespace
} // namespace ravo::test
