// Overtime of weeks that are counted together: three of 35, 42 and 28 hours (article D3121-28).
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

constexpr int together = 3, ofThreeWeeks = 1, firstTeam = 11;
constexpr int days = 7; // of a week

// The Monday of a week of January 2026, from 0. Periods start in the weeks 0, 3 and 6.
DayNumber monday(int week)
{
    return addDays(JourDepuisDate(29, 12, 2025), days * week);
}

// Seven hours on the clock, in two parts.
struct Post {
    double start = 0, pause = 0, again = 0, end = 0;
};

class WeeksTogether : public ::testing::Test, public MonthCompany {
protected:
    WeeksTogether()
    {
        EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
        countTogether();
        constexpr Post off, morning{5, 9, 9.5, 12.5}, evening{12.5, 16.5, 17, 20},
            night{21, 1, 1.5, 4.5};
        createWeek({morning, morning, morning, morning, morning});
        createWeek({evening, evening, evening, evening, evening, off, night});
        createWeek({night, night, night, night});
        for (int team = 0; team < together; ++team)
            createTeam(team);
    }

    void hireFor(const QString& matricule, int team, DayNumber since = JourDepuisDate(3, 2, 2020))
    {
        hirePaid(matricule, 2100);
        edited([=](SaisieSalarie& saisie) {
            saisie.changeEmbauche(since);
            saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(firstTeam + team);
            saisie.fiche.FP_Conges_.ResteAPrendre = saisie.fiche.FP_Conges_.AcquisPrecedent = 30;
        })(matricule);
    }

    static void hasHisPlanning(const QString& matricule, Periode jours)
    {
        onTime(matricule, [=](ContexteEvaluation& contexte) {
            GHR_GenereEtValoriseTemps(contexte, {.periode = jours, .automatique = true});
            return true;
        });
    }

    // As a workbook tells it, or the list of absences.
    static void isAway(const QString& matricule, const char* nature, DayNumber jour, bool byFile)
    {
        isAbsent(matricule, nature, {jour, jour}, {});
        onTime(matricule, [=](ContexteEvaluation& contexte) {
            std::vector<F_GHRSAL> saisis = evenementsDuJour(
                contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, nature, jour);
            for (F_GHRSAL& e : saisis)
                setFlag(contexte, e, EtatEvenement::Importe, byFile);
            return finishSaisie(contexte, saisis);
        });
    }

    // What closed payslips of these days have on a line.
    double paid(const QString& matricule, int item, Element element, Periode jours)
    {
        select(matricule);
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), jours);
        return paie.rubrique(item, int(element), jours);
    }

    RecordedInteraction user;

private:
    static void countTogether()
    {
        const auto groups = openFile<F_PARFOR_GHR_PHS>();
        PARFOR_PrepareCleGHRPHS(*groups, 0);
        ASSERT_TRUE(found(SCHERCHER(groups, 1)));
        groups->GH_IndiceFiche = ofThreeWeeks;
        auto& rules = groups->GH_.GHR_ParametresHS_;
        rules.NbSemaines = together;
        for (auto& threshold : rules.Seuils_) {
            threshold.SeuilMini.setValue(together * threshold.SeuilMini.value());
            threshold.SeuilMaxi.setValue(together * threshold.SeuilMaxi.value());
        }
        ASSERT_TRUE(written(SCREER(groups)));
    }

    void createWeek(const std::array<Post, days>& week)
    {
        const int number = firstTeam + int(weeks_.size());
        F_PARFOR_GHR_PSEM model;
        PARFOR_PrepareCleGHRPSEM(model, number);
        model.GS_.P_.Jour_Ferie = model.GS_.P_.Jour_Ferme = true;
        double hours = 0;
        for (int rank = 0; rank < days; ++rank) {
            const auto [start, pause, again, end] = week[rank];
            if (start == end)
                continue;
            const int day = (rank + Lundi) % days;
            const auto at = [](double hour) { return Int16(60 * hour); };
            model.GS_.P_.JoursH_[day] = {at(start), at(start), at(pause),
                                         at(again), at(end),   at(end)};
            model.GS_.P_.Jours_[day] = heuresDesHoraires(model.GS_.P_.JoursH_[day]);
            hours += 7;
        }
        chomeSelonSesHeures(model);
        const auto models = openFile<F_PARFOR_GHR_PSEM>();
        *models = model;
        ASSERT_TRUE(written(SCREER(models)) && accordePlanningDuModele(model, true));
        weeks_.push_back({number, hours});
    }

    // Each starts with the next of the weeks.
    void createTeam(int team)
    {
        const int number = firstTeam + team;
        const auto plannings = openFile<F_GHRTAB>();
        PrepareCleTableEvenement(*plannings, TableTemps::Plannings, codeDuPlanning(number));
        ASSERT_TRUE(found(SCHERCHER(plannings, 1)));
        plannings->GT_ParametreHS = ofThreeWeeks;
        ASSERT_TRUE(written(SMODIFIER(plannings)));
        constexpr int weeksOfTheYear = 52;
        std::vector<SemaineCalendrier> calendar;
        for (int week = 0; week < weeksOfTheYear; ++week) {
            const auto& [model, hours] = weeks_[(week + team) % together];
            calendar.push_back({.debut = monday(week),
                                .fin = addDays(monday(week), days - 1),
                                .modele = model,
                                .saisie = true,
                                .heures = hours});
        }
        ASSERT_TRUE(GHR_EnregistreCalendrier(
            openFile<F_GHRCAL>(), {.modeleHebdomadaire = number, .code = codeDuPlanning(number)},
            calendar));
    }

    std::vector<std::pair<int, double>> weeks_;
};

// Six hours more on a day off, and an absence in the same week or in another: however it is told,
// they are paid, and have the premium unless the absence takes them below the legal hours.
TEST_F(WeeksTogether, ADayOffLeavesTheExtraHoursOfAnotherWeekWhicheverWayTheyAreTold)
{
    constexpr int overtime = 200, ordinary = 107;
    enum Way { InTime, ByHand, Planned, AbsentLate, ClockedLate, AllLate, PlannedLate };
    struct Life {
        QString him;
        const char* absence;
        int weekOff, weekMore;
        Way way;
    };
    std::vector<Life> lives;
    for (const char* absence : {"", "0200", "0510", "0100", "0110"}) {
        for (const auto& [weekOff, weekMore] :
             {std::pair(3, 5), {4, 3}, {5, 5}, {4, 5}, {5, 3}}) {
            for (const Way way : {InTime, ByHand, Planned, AbsentLate, ClockedLate, AllLate, PlannedLate})
                lives.push_back(
                    {QString::number(1000 + lives.size()), absence, weekOff, weekMore, way});
        }
    }
    const auto plans = [&](int month) {
        for (const Life& life : lives) {
            if (life.way == Planned || life.way == PlannedLate)
                hasHisPlanning(life.him, {JourDepuisDate(1, month, 2026),
                                          DonneFinDeMois(JourDepuisDate(1, month, 2026))});
        }
    };
    // What is told of a day before the closing of its month, or a month later.
    const auto tell = [&](int month) {
        plans(month);
        for (const Life& life : lives) {
            const DayNumber off = addDays(monday(life.weekOff), 1);
            const DayNumber more = addDays(monday(life.weekMore), 5);
            const bool absentLate =
                life.way == AbsentLate || life.way == AllLate || life.way == PlannedLate;
            const bool clockedLate =
                life.way == ClockedLate || life.way == AllLate || life.way == PlannedLate;
            if (*life.absence && DateDepuisJour(off).mois + absentLate == month)
                isAway(life.him, life.absence, off, life.way != ByHand);
            if (DateDepuisJour(more).mois + clockedLate == month)
                clocked({{more, 5 * 60, 9 * 60}, {more, 9 * 60 + 30, 11 * 60 + 30}})(life.him);
        }
    };
    for (const Life& life : lives)
        hireFor(life.him, 0);
    for (const int month : {1, 2, 3}) {
        tell(month);
        runMonths(1);
    }
    const Periode all{monday(0), JourDepuisDate(31, 3, 2026)};
    for (const Life& life : lives) {
        const std::string which = QString("%1 in week %2, more in %3, told %4")
                                      .arg(life.absence)
                                      .arg(life.weekOff)
                                      .arg(life.weekMore)
                                      .arg(life.way)
                                      .toStdString();
        const bool isWithheld = life.absence == std::string("0100") ||
                                life.absence == std::string("0110");
        EXPECT_EQ(paid(life.him, overtime, Element::Nombre, all), isWithheld ? 0 : 6) << which;
        EXPECT_EQ(paid(life.him, ordinary, Element::Nombre, all), isWithheld ? 6 : 0) << which;
    }
}

} // namespace
} // namespace ravo::test
