// The weekly grid, from the planning to the payslip.
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/payroll/entry/absence_table.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/input_grids.h"
#include "core/payroll/events/leave_requests.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/recording.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/week_grid.h"
#include "core/runtime/calendar.h"
#include "event_fixture.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

using testing::ElementsAre;

class WeekGrid : public Events {
protected:
    enum Line { AutresHeures, Heures, Total, Absence };

    void work(const TravailDeTemps& travail) { ASSERT_TRUE(editTemps(owner(), travail)); }

    void plan(Periode periode, bool hoursToo = true)
    {
        work([=](ContexteEvaluation& c) {
            GHR_GenereEtValoriseTemps(
                c, {.periode = periode, .automatique = true, .valoriserTemps = hoursToo});
            return true;
        });
    }

    static bool computeOvertime(ContexteEvaluation& c)
    {
        const ParametresHeuresSup groupe = parametresHeuresSup(*c.donnees, *c.fiche);
        GHR_TraiteHSSalarie(c, groupe, periodeDesHeuresSup(*c.fiche, groupe, 0));
        return true;
    }
    void overtime() { work(computeOvertime); }

    // Types on that week, as the screen does, and saves it.
    void type(DayNumber jour, const std::function<void(ContexteEvaluation&)>& typing)
    {
        load(jour, typing);
        work([this](ContexteEvaluation& c) { return grille.save(c); });
    }
    void load(DayNumber jour, const std::function<void(ContexteEvaluation&)>& typing = {})
    {
        ContexteEvaluation contexte(owner());
        EVT_InitContexteEvaluation(contexte, jan(31), {jan(1), jan(31)});
        grille.load(contexte, jour);
        if (typing)
            typing(contexte);
    }

    std::vector<double> line(int ligne)
    {
        std::vector<double> values;
        for (const auto& jour : grille.lignes()[ligne].jours)
            values.push_back(jour.valeur);
        return values;
    }

    double paid(int rubrique)
    {
        calculateAll();
        select("1");
        return value(rubrique);
    }

    GrilleHebdomadaire grille{GrilleHebdomadaire::Reelle};
};

TEST_F(WeekGrid, HoursTypedAreShownWorkedOutAndPaidAsOvertime)
{
    plan({jan(1), jan(31)}, false);
    load(jan(7));
    EXPECT_EQ(grille.semaine(), Periode(jan(5), jan(11)));
    EXPECT_THAT(line(Heures), ElementsAre(7, 7, 7, 7, 7, 0, 0));
    EXPECT_FALSE(grille.modifiee());

    type(jan(5), [this](ContexteEvaluation& c) {
        for (int jour = 0; jour < 5; ++jour)
            grille.enter(c, Heures, jour, 9);
    });
    for (int pass = 0; pass < 2; ++pass) {
        overtime();
        EXPECT_EQ(paid(200), 8 * 20 * 1.25);
        EXPECT_EQ(value(210), 2 * 20 * 1.5);
        plan({jan(1), jan(31)});
        load(jan(5));
        EXPECT_THAT(line(Heures), ElementsAre(9, 9, 9, 9, 9, 0, 0));
    }
}

// The week across two months is counted whole, in the month that it ends in.
TEST_F(WeekGrid, OvertimeOfTheLastWeekIsPaidTheNextMonth)
{
    plan({jan(1), jan(59)}, false);
    type(jan(26), [this](ContexteEvaluation& c) {
        for (int jour = 0; jour < 5; ++jour)
            grille.enter(c, Heures, jour, 8.4);
    });
    overtime();
    EXPECT_EQ(paid(200), 0);
    runMonths(1);
    select("1");
    overtime();
    EXPECT_NEAR(paid(200), 7 * 20 * 1.25, 0.001);
}

// The rest of a week counts as planned, even when one day alone was typed.
TEST_F(WeekGrid, SavingAWeekStoresAllOfIt)
{
    plan({jan(1), jan(31)}, false);
    type(jan(5), [this](ContexteEvaluation& c) { grille.enter(c, Heures, 0, 10); });
    overtime();
    EXPECT_EQ(paid(200), 3 * 20 * 1.25);
    type(jan(5), [this](ContexteEvaluation& c) { grille.enter(c, Heures, 0, 0); });
    load(jan(5));
    EXPECT_THAT(line(Heures), ElementsAre(0, 7, 7, 7, 7, 0, 0));
}

// An average of two weeks. One starts with each of the weeks of 29 December and 12 January.
class HoursOnAverage : public WeekGrid {
protected:
    void SetUp() override
    {
        WeekGrid::SetUp();
        const auto fiches = openFile<F_PARFOR_GHR_PHS>();
        PARFOR_PrepareCleGHRPHS(*fiches, 0);
        ASSERT_TRUE(found(SCHERCHER(fiches, 1)));
        auto& regles = fiches->GH_.GHR_ParametresHS_;
        regles.NbSemaines = 2;
        for (auto& seuil : regles.Seuils_) {
            seuil.SeuilMini.setValue(2 * seuil.SeuilMini.value());
            seuil.SeuilMaxi.setValue(2 * seuil.SeuilMaxi.value());
        }
        ASSERT_TRUE(written(SMODIFIER(fiches)));
    }

    void changeRecord(const std::function<void(F_RENSSAL&)>& change)
    {
        const auto record = files().add<F_RENSSAL>();
        change(*record);
        ASSERT_TRUE(written(SMODIFIER(record)));
    }

    void expectThreeHours(int lundi)
    {
        type(jan(lundi), [this](ContexteEvaluation& c) { grille.enter(c, Heures, 0, 10); });
        overtime();
        EXPECT_EQ(paid(200), 3 * 20 * 1.25) << lundi;
        type(jan(lundi), [this](ContexteEvaluation& c) { grille.enter(c, Heures, 0, 7); });
    }
};

// Nobody generated the other week, as that of the month before.
TEST_F(HoursOnAverage, AWeekThatNothingWasSavedOfCountsAsPlanned)
{
    for (const int lundi : {12, 19})
        expectThreeHours(lundi);
}

// As those of a month whose planning nobody generated, in the week that it ends in.
TEST_F(HoursOnAverage, SoDoDaysThatNobodyGenerated)
{
    plan({jan(14), jan(31)});
    expectThreeHours(19);
}

// He was there before the first month paid here, and works 28 hours in one week, then 35.
TEST_F(HoursOnAverage, AWeekBeforeTheFirstMonthMakesTheAverage)
{
    constexpr int usual = 0, short28 = 1;
    const auto fiches = openFile<F_PARFOR_GHR_PHS>();
    PARFOR_PrepareCleGHRPHS(*fiches, 0);
    ASSERT_TRUE(found(SCHERCHER(fiches, 1)));
    fiches->GH_.GHR_ParametresHS_.DateCloture = jan(4);
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    changeRecord([](F_RENSSAL& fiche) {
        fiche.FP_Societe_.DateDEmbauche = JourDepuisDate(22, 12, 2025);
        fiche.FP_GHR_CodePAM = "0001";
    });
    const PlanningAnnuel planning{TypeCalendrier::PlanningSalarie, short28, "0001",
                                  fiche().SA_No_Salarie};
    const auto calendriers = openFile<F_GHRCAL>();
    CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(calendriers, planning);
    semaines.front().modele = usual;
    semaines.front().saisie = true;
    ASSERT_TRUE(GHR_EnregistreCalendrier(calendriers, planning, semaines));
    plan({jan(1), jan(31)});
    overtime();
    EXPECT_EQ(paid(200), 0);
    type(jan(2), [this](ContexteEvaluation& c) { grille.enter(c, Heures, 4, 10); });
    overtime();
    EXPECT_EQ(paid(200), 3 * 20 * 1.25);
}

TEST_F(HoursOnAverage, WhoLeavesWithinThemHasTheOvertimeOfHisWeeks)
{
    plan({jan(1), jan(31)});
    type(jan(12), [this](ContexteEvaluation& c) {
        for (int jour = 0; jour < 5; ++jour)
            grille.enter(c, Heures, jour, 9);
    });
    changeRecord([](F_RENSSAL& fiche) { fiche.FP_Societe_.DateDepart = jan(16); });
    overtime();
    EXPECT_EQ(paid(200), 8 * 20 * 1.25);
    EXPECT_EQ(value(210), 2 * 20 * 1.5);
}

// Typed in the grid, then corrected, cancelled or completed from the other screens
TEST_F(WeekGrid, TheFinalHoursGiveTheOvertimeHoweverTheyWereEntered)
{
    plan({jan(1), jan(31)}, false);
    const auto hoursOf = [this](DayNumber jour) {
        for (const F_GHRSAL& e : all<F_GHRSAL>()) {
            if (e.NE_CodeNature == "1000" && e.EV_PeriodeDebut == jour && !isCancelled(e))
                return e;
        }
        return F_GHRSAL();
    };
    const auto correct = [&] {
        const F_GHRSAL lu = hoursOf(jan(7));
        F_GHRSAL saisi = lu;
        saisi.CT_Nombre = Operand::ofValue(7, Operand::Entered);
        work([=](ContexteEvaluation& c) {
            return editEvenementSaisi(c, lu, saisi) && finishSaisie(c, std::array{lu, saisi});
        });
    };
    const auto cancel = [&] {
        const F_GHRSAL lu = hoursOf(jan(8));
        work([=](ContexteEvaluation& c) {
            return cancelEvenement(c, lu) && recomputeHeures(c, {&lu, 1});
        });
    };
    const auto enterAnAbsence = [this] {
        F_PARFOR_GHR_PGRI parametres;
        LignesDeGrille lignes(parametres);
        LigneDeGrille ligne{.matricule = "1"};
        ligne.evenement.SA_No_Salarie = files().add<F_SAL>()->SA_No_Salarie;
        ligne.evenement.NE_CodeNature = "1100";
        ligne.evenement.EV_PeriodeDebut = ligne.evenement.EV_PeriodeFin = jan(9);
        ligne.evenement.CT_Nombre = Operand::ofValue(9, Operand::Entered);
        ASSERT_TRUE(lignes.add(ligne));
        LignesDeGrille::Bilan bilan;
        EXPECT_TRUE(lignes.validate(0, bilan) && bilan.refus.isEmpty());
    };
    const std::tuple<const char*, std::function<void()>, double> cases[] = {
        {"a day corrected", correct, 8},
        {"a day cancelled", cancel, 8},
        {"an absence of that day", enterAnAbsence, 1},
    };
    for (const auto& [name, change, hours] : cases) {
        SCOPED_TRACE(name);
        type(jan(5), [this](ContexteEvaluation& c) {
            for (int jour = 0; jour < 5; ++jour)
                grille.enter(c, Heures, jour, 9);
        });
        overtime();
        EXPECT_EQ(paid(210), 2 * 20 * 1.5);
        change();
        select("1");
        // Whoever forgets the overtime is told.
        EXPECT_THAT(calculate().anomalies.join('|').toStdString(),
                    testing::HasSubstr("du 05/01/2026 au 11/01/2026 : refaites-le"));
        overtime();
        EXPECT_EQ(paid(200), hours * 20 * 1.25);
        EXPECT_EQ(value(210), 0);
        EXPECT_TRUE(calculate().anomalies.isEmpty());
    }
}

// A meal for each day of work, for instance
TEST_F(WeekGrid, HoursEnteredAgainReplaceTheFirstAndHaveTheirFollowerOnce)
{
    defineNature("0900", [](F_GHR& nature) { nature.NE_NombreDefaut = Operand::ofValue(1); });
    changeNature("1000", [](F_GHR& nature) { nature.NE_CodeSuivante = "0900"; });
    plan({jan(1), jan(31)});
    for (const double hours : {9, 8}) {
        work([=](ContexteEvaluation& c) {
            F_GHRSAL saisi;
            giveNatureTo(saisi, *c.donnees->nature("1000"));
            saisi.EV_PeriodeDebut = saisi.EV_PeriodeFin = saisi.EV_DateValidite = jan(6);
            saisi.CT_Nombre = Operand::ofValue(hours, Operand::Entered);
            return createEvenementSaisi(c, saisi, true) && finishSaisie(c, {&saisi, 1});
        });
    }
    std::vector<std::pair<QString, double>> thatDay;
    for (const F_GHRSAL& e : all<F_GHRSAL>()) {
        if (e.EV_PeriodeDebut == jan(6))
            thatDay.emplace_back(e.NE_CodeNature.text(), e.EV_Valeur);
    }
    EXPECT_THAT(thatDay, testing::UnorderedElementsAre(std::pair(QString("1000"), 8.0),
                                                       std::pair(QString("0900"), 1.0)));
}

TEST_F(WeekGrid, AMonthThatNobodyHasPlannedFollowsTheWeeklyModel)
{
    load(jan(5));
    EXPECT_THAT(line(Heures), ElementsAre(7, 7, 7, 7, 7, 0, 0));
    type(jan(5), [this](ContexteEvaluation& c) {
        grille.enter(c, Heures, 0, 9);
        grille.enter(c, Absence, 1, 3);
    });
    work([](ContexteEvaluation& c) {
        GHR_GenereEtValoriseTemps(c, {.periode = {jan(1), jan(31)}});
        return true;
    });
    load(jan(5));
    EXPECT_THAT(line(Heures), ElementsAre(9, 4, 7, 7, 7, 0, 0));
    runMonths(1);
    select("1");
    load(jan(12)); // closed, and as planned
    EXPECT_THAT(line(Heures), ElementsAre(7, 7, 7, 7, 7, 0, 0));
    const auto before = all<F_GHRSAL>().size();
    work([this](ContexteEvaluation& c) { return grille.save(c); });
    EXPECT_EQ(all<F_GHRSAL>().size(), before);
}

TEST_F(WeekGrid, AnAbsenceOfTheGridIsTakenOffTheHoursAndTheSalary)
{
    plan({jan(1), jan(31)});
    const double full = paid(400);
    type(jan(5), [this](ContexteEvaluation& c) { grille.enter(c, Absence, 1, 3); });
    EXPECT_EQ(stateOf("1"), EtatPaie::ACalculer);
    load(jan(5));
    EXPECT_THAT(line(Heures), ElementsAre(7, 4, 7, 7, 7, 0, 0));
    EXPECT_NEAR(std::abs(paid(400) - full), 3 * 3033.40 / 154, 0.02);

    // Planning again keeps it.
    plan({jan(1), jan(31)});
    load(jan(5));
    EXPECT_THAT(line(Heures), ElementsAre(7, 4, 7, 7, 7, 0, 0));
    EXPECT_THAT(line(Absence), ElementsAre(0, 3, 0, 0, 0, 0, 0));
}

// A nature may be both in the grid and among the absences of the payslip.
TEST_F(WeekGrid, AnAbsenceTypedOnThePayslipIsTakenOffTheHoursToo)
{
    const auto natures = openFile<F_GHR>();
    PrepareCleNatureEvenement(*natures, "1100");
    ASSERT_TRUE(found(SCHERCHER(natures, 1)));
    natures->NE_BaseDeCalcul.set(OptionNature::AbsenceReelle);
    ASSERT_TRUE(written(SMODIFIER(natures)));
    plan({jan(1), jan(31)});
    type(jan(5), [this](ContexteEvaluation& c) {
        for (int jour = 0; jour < 5; ++jour)
            grille.enter(c, Heures, jour, 9);
    });
    overtime();
    EXPECT_GT(paid(200), 0);

    TTabABS absences(owner(), OptionNature::AbsenceReelle);
    const auto save = [&] {
        ASSERT_TRUE(absences.TABABS_EnregistreAbsences());
        ASSERT_TRUE(absences.valorise(owner()));
        absences.TABABS_ChargeAbsences();
        overtime();
    };
    select("1");
    absences.TABABS_ChargeAbsences();
    absences.setNature(0, *absences.nature("1100"));
    absences.setDebut(0, jan(6));
    absences.setFin(0, jan(7));
    absences.setNombre(0, Operand::ofValue(18));
    save();
    EXPECT_EQ(paid(200), 0);

    absences.TABABS_SupprimeLigne(0);
    save();
    EXPECT_GT(paid(200), 0);
}

TEST_F(WeekGrid, ChangingADayThatIsPaidOnlyPaysTheDifference)
{
    plan({jan(1), jan(31)});
    type(jan(5), [this](ContexteEvaluation& c) { grille.enter(c, Absence, 1, 3); });
    runMonths(1);
    select("1");
    const auto before = contents<F_GHRSAL>();
    type(jan(5), [this](ContexteEvaluation& c) {
        EXPECT_TRUE(grille.lignes()[Absence].jours[1].figee);
        grille.enter(c, Absence, 1, 5);
    });
    for (const F_GHRSAL& e : before)
        EXPECT_EQ(std::ranges::count(contents<F_GHRSAL>(), e), 1);
    const auto after = contents<F_GHRSAL>();
    ASSERT_EQ(after.size(), before.size() + 1);
    EXPECT_NEAR(std::abs(paid(400)), 2 * 3033.40 / 140, 0.02);
    load(jan(5));
    EXPECT_EQ(grille.lignes()[Absence].jours[1].valeur, 5);
}

TEST_F(WeekGrid, AnEventOfSeveralDaysIsShownOnEachAndChangedElsewhere)
{
    changeNature("1100", [](F_GHR& nature) { nature.NE_NombreParJour = 1; });
    addEvent("1100", {jan(6), jan(8)}, 2);
    work([](ContexteEvaluation& c) {
        valueEvenementsSaisis(c);
        return true;
    });
    load(jan(5));
    EXPECT_THAT(line(Absence), ElementsAre(0, 2, 2, 2, 0, 0, 0));
    EXPECT_FALSE(grille.saisissable(Absence, 2));
    EXPECT_TRUE(grille.saisissable(Absence, 0));
}

TEST_F(WeekGrid, ADayChangedElsewhereMeanwhileIsNotOverwritten)
{
    plan({jan(5), jan(9)});
    load(jan(5), [this](ContexteEvaluation& c) { grille.enter(c, Heures, 0, 9); });
    GrilleHebdomadaire other(GrilleHebdomadaire::Reelle);
    work([&](ContexteEvaluation& c) {
        other.load(c, jan(5));
        other.enter(c, Heures, 0, 8);
        return other.save(c);
    });
    EXPECT_FALSE(editTemps(owner(), [this](auto& c) { return grille.save(c); }));
    load(jan(5));
    EXPECT_EQ(grille.lignes()[Heures].jours[0].valeur, 8);
}

TEST_F(WeekGrid, ThePlanningIsChangedInAGridOfItsOwnWhichConfirmedDaysFollow)
{
    plan({jan(5), jan(9)});
    GrilleHebdomadaire planning(GrilleHebdomadaire::Planning);
    work([&](ContexteEvaluation& c) {
        planning.load(c, jan(5));
        planning.enter(c, 0, 2, 5);
        return planning.save(c);
    });
    load(jan(5));
    EXPECT_THAT(line(Heures), ElementsAre(7, 7, 5, 7, 7, 0, 0));
    EXPECT_TRUE(grille.confirmes()[2]);
}

TEST_F(WeekGrid, ADayThatWasClockedFollowsNoPlanning)
{
    plan({jan(5), jan(9)});
    work([](ContexteEvaluation& c) {
        F_GHRSAL clocked =
            evenementDuJour(c, *c.donnees->nature(parametresTemps().NatureHTrav), jan(7));
        clocked.CT_Nombre = Operand::ofValue(8.5, Operand::Entered);
        std::vector<F_GHRSAL> seen;
        return enregistreLesPointages(c, {&clocked, 1}, seen);
    });
    GrilleHebdomadaire planning(GrilleHebdomadaire::Planning);
    work([&](ContexteEvaluation& c) {
        planning.load(c, jan(5));
        planning.enter(c, 0, 2, 5);
        return planning.save(c);
    });
    load(jan(5));
    EXPECT_THAT(line(Heures), ElementsAre(7, 7, 8.5, 7, 7, 0, 0));
    EXPECT_FALSE(grille.confirmes()[2]);
}

TEST_F(WeekGrid, ThePlanningShowsWhoIsAway)
{
    plan({jan(5), jan(9)});
    addEvent("0100", {jan(6), jan(7)}, 14);
    GrilleHebdomadaire planning(GrilleHebdomadaire::Planning);
    work([&](ContexteEvaluation& c) {
        planning.load(c, jan(5));
        planning.showAbsences(c);
        return true;
    });
    ASSERT_EQ(planning.lignes().size(), 2u);
    EXPECT_EQ(planning.lignes()[0].total(), 35);
    EXPECT_EQ(planning.lignes()[1].jours[1].valeur, 7);
    EXPECT_EQ(planning.lignes()[1].total(), 14);
    EXPECT_FALSE(planning.saisissable(1, 1));
    EXPECT_FALSE(planning.modifiee());
}

TEST_F(WeekGrid, TheSameHoursAreTypedOverAPeriod)
{
    GenerationSurPeriode demande{.nature = "1000",
                                 .nombre = Operand::ofValue(6),
                                 .periode = {jan(7), jan(20)},
                                 .pas = 2,
                                 .heureDebut = 8 * 60,
                                 .heureFin = 14 * 60};
    demande.joursDeSemaine.set(Lundi);
    demande.joursDeSemaine.set(Vendredi);
    work([&](ContexteEvaluation& c) {
        return GHR_GenereSurPeriode(c, GrilleHebdomadaire::Reelle, demande);
    });
    std::vector<DayNumber> days;
    for (const F_GHRSAL& e : all<F_GHRSAL>()) {
        if (e.EV_Valeur != 6)
            continue;
        days.push_back(e.EV_PeriodeDebut);
        EXPECT_EQ(e.EV_HeureFin - e.EV_HeureDebut, 6 * 60);
    }
    EXPECT_THAT(days, ElementsAre(jan(9), jan(12)));
}

TEST_F(WeekGrid, ThePaidDaysThatTheSameHoursLeaveOutAreNamed)
{
    runMonths(1);
    select("1");
    GenerationSurPeriode demande{
        .nature = "1000", .nombre = Operand::ofValue(9), .periode = {jan(28), jan(34)}};
    for (int jour = Lundi; jour <= Vendredi; ++jour)
        demande.joursDeSemaine.set(jour);
    QStringList remarques;
    const auto again = [&] {
        work([&](ContexteEvaluation& c) {
            const bool done = GHR_GenereSurPeriode(c, GrilleHebdomadaire::Reelle, demande);
            remarques = c.anomalies;
            return done;
        });
        return remarques.join(' ').toStdString();
    };
    EXPECT_THAT(again(), testing::HasSubstr("Du 28/01/2026 au 30/01/2026"));
    load(jan(33));
    EXPECT_THAT(line(Heures), ElementsAre(9, 9, 7, 7, 7, 0, 0));
    demande.nombre = Operand::ofValue(7);
    EXPECT_EQ(again(), "") << "they have them already";
}

TEST_F(WeekGrid, AKillAtAnyWriteLosesAndDoublesNothing)
{
    defineNature("0210", [](F_GHR& nature) { nature.NE_NombreDefaut = Operand::ofValue(0); });
    create<FWF_CONGE>([](FWF_CONGE& demande) {
        demande.SA_Matricule = "1";
        demande.NE_Code = "0210";
        demande.CON_DateDebut = demande.CON_DateFin = jan(13);
        demande.CON_NombreCorrige = 1;
    });
    plan({jan(1), jan(31)});
    load(jan(5), [this](ContexteEvaluation& c) {
        for (int jour = 0; jour < 5; ++jour)
            grille.enter(c, Heures, jour, 9);
    });
    const std::pair<const char*, TravailDeTemps> works[] = {
        {"a week", [this](auto& c) { return grille.save(c); }},
        {"overtime", [](auto& c) { return computeOvertime(c); }},
        {"a transfer of leave", [](auto& c) { return GHR_DeverseConges(c, jan(31)); }},
        {"a recording",
         [](auto& c) { return GHR_ClotureSalarie(c, {.date = jan(31), .recalcul = true}); }},
    };
    for (const auto& [name, travail] : works) {
        SCOPED_TRACE(name);
        select("1");
        const auto stored = [this] {
            return std::tuple(snapshot(), contents<F_GHRSAL>(), contents<F_VALEURSGHRSAL>(),
                              contents<FWF_CONGE>());
        };
        const auto before = stored();
        EXPECT_GT(killAtEachWrite([&] { return editTemps(owner(), travail); },
                                  [&] { EXPECT_TRUE(stored() == before); }),
                  2);
        EXPECT_FALSE(stored() == before);
    }
    EXPECT_EQ(std::ranges::count(all<F_GHRSAL>(), "0210", &F_GHRSAL::NE_CodeNature), 1);
    EXPECT_EQ(paid(200), 8 * 20 * 1.25);
}

TEST_F(WeekGrid, ALineOfAnInputGridThatIsKilledIsEitherALineOrAnEvent)
{
    F_PARFOR_GHR_PGRI parametres;
    parametres.GG_.Gril_.NatureEvenement = "0100";
    {
        LignesDeGrille lignes(parametres);
        LigneDeGrille ligne{.matricule = "1"};
        F_GHRSAL& e = ligne.evenement;
        e.SA_No_Salarie = files().add<F_SAL>()->SA_No_Salarie;
        e.NE_CodeNature = "0100";
        e.EV_PeriodeDebut = e.EV_PeriodeFin = jan(12);
        e.CT_Nombre = Operand::ofValue(7, Operand::Entered);
        ASSERT_TRUE(lignes.add(ligne));
    }
    const auto kills = killAtEachWrite(
        [&] {
            LignesDeGrille::Bilan bilan;
            return LignesDeGrille(parametres).validate(0, bilan) && bilan.refus.isEmpty();
        },
        [&] { EXPECT_EQ(all<F_GHRSAL>().size() + LignesDeGrille(parametres).lignes.size(), 1); });
    EXPECT_GT(kills, 2);
    EXPECT_EQ(all<F_GHRSAL>().size(), 1);
}

TEST_F(WeekGrid, ABatchNamesWhoIsHeldElsewhereAndDoesTheOthers)
{
    hirePaid("2", 2000);
    const ChildProcess other = holdElsewhere("1");
    LotDeTemps lot(owner());
    std::vector<IssueTemps> issues;
    for (const char* matricule : {"1", "2"}) {
        select(matricule);
        issues.push_back(lot.process([](ContexteEvaluation& c) {
            GHR_GenereEtValoriseTemps(c, {.periode = {jan(5), jan(9)}, .automatique = true});
            return true;
        }));
    }
    lot.commit();
    EXPECT_THAT(issues, ElementsAre(IssueTemps::Verrouille, IssueTemps::Fait));
    for (const F_EVTPOS& e : all<F_EVTPOS>())
        EXPECT_EQ(e.SA_No_Salarie, files().add<F_SAL>()->SA_No_Salarie);
    EXPECT_EQ(lot.nbFaits(), 1);
}

} // namespace
} // namespace ravo::test
