// Overtime of weeks that are counted together: three of 35, 42 and 28 hours (article D3121-28).
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_GHR_PHS.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/periods/salary_raise.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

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

DayNumber jan(int jour)
{
    return addDays(JourDepuisDate(1, 1, 2026), jour - 1);
}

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

// Seven hours more on the 24th of January, in weeks that end in February. Whoever types the hours
// of a month may leave these out, as the guide says, or not: their premium comes once they are
// over.
TEST_F(WeeksTogether, OvertimeOfWeeksThatGoOnIsPaidOnceWhateverTheTypedTotalHas)
{
    constexpr double more = 7, holiday = 7;
    constexpr int overtime = 90;
    const Periode january{jan(1), jan(31)}, february{jan(32), jan(59)};
    const QString all = "1", without = "2";
    const auto clocks = [](const QString& matricule, Periode month) {
        std::vector<ClockedLine> lines;
        onTime(matricule, [&](ContexteEvaluation& contexte) {
            const HeuresPrevues prevues(contexte, month);
            for (const DayNumber jour : joursDe(month)) {
                if (prevues.employe(jour) > 0 || jour == jan(24))
                    lines.push_back({jour, 5 * 60, 12 * 60});
            }
            return true;
        });
        clocked(lines)(matricule);
        return 7.0 * double(lines.size());
    };
    const auto remarks = [this](const char* words) {
        return int(remarksOfAll().split('\n').filter(words).size());
    };
    for (const QString& him : {all, without}) {
        hireFor(him, 0);
        edited([](SaisieSalarie& saisie) {
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(14, Operand::Entered);
        })(him);
        const double total = clocks(him, january) + holiday;
        typed(Cumul::HeuresPeriode, him == all ? total : total - more)(him);
    }
    EXPECT_EQ(remarks("ont une majoration"), 0);
    typed(overtime, more)(without);
    EXPECT_EQ(remarks("qui ne sont pas toutes finies"), 1);
    typed(overtime, 0)(without);
    EXPECT_EQ(remarks("qui ne sont pas toutes finies"), 0);
    runMonths(1);
    double total = 0;
    for (const QString& him : {all, without})
        typed(Cumul::HeuresPeriode, total = clocks(him, february))(him);
    EXPECT_EQ(remarks("dont 7,00 que le bulletin paie à part"), 1);
    typed(Cumul::HeuresPeriode, total - more)(all);
    EXPECT_EQ(remarks("paie à part"), 0);
    runMonths(1);
    const auto gross = [&](const QString& matricule) {
        select(matricule);
        HistoriqueDePaie paie;
        paie.readEarlier(*files().file<F_SAL>(), {january.debut, february.fin});
        return paie.cumul(Cumul::Brut, {january.debut, february.fin});
    };
    EXPECT_GT(gross(all), 0);
    EXPECT_NEAR(gross(all), gross(without), 0.02);
}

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
        for (const auto& [weekOff, weekMore] : {std::pair(3, 5), {4, 3}, {5, 5}, {4, 5}, {5, 3}}) {
            for (const Way way :
                 {InTime, ByHand, Planned, AbsentLate, ClockedLate, AllLate, PlannedLate})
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
        const bool isWithheld =
            life.absence == std::string("0100") || life.absence == std::string("0110");
        EXPECT_EQ(paid(life.him, overtime, Element::Nombre, all), isWithheld ? 0 : 6) << which;
        EXPECT_EQ(paid(life.him, ordinary, Element::Nombre, all), isWithheld ? 6 : 0) << which;
    }
}

// Each of his weeks counts by itself. One has 28 hours, and is paid as 35 whether he comes for six
// more or not; one has 35, and one 42.
TEST_F(WeeksTogether, WhoComesOrLeavesBetweenThemIsPaidASaturdayOnce)
{
    const struct {
        DayNumber hired, left;
        int team;
        std::vector<int> saturdays;
        double overtime;
    } cases[] = {
        {monday(7), 0, 1, {}, 0},      {monday(7), 0, 1, {7}, 0}, {monday(7), 0, 1, {8}, 6},
        {monday(7), 0, 1, {7, 8}, 6},  {0, monday(8), 0, {}, 0},  {0, monday(8), 0, {6}, 6},
        {0, monday(8), 0, {6, 7}, 12}, {0, monday(8), 1, {7}, 0},
    };
    runMonths(1);
    int last = 0;
    for (const auto& each : cases) {
        const QString him = QString::number(++last);
        hireFor(him, each.team, each.hired != 0 ? each.hired : monday(5));
        for (const int week : each.saturdays)
            clocked({{addDays(monday(week), 5), 5 * 60, 11 * 60}})(him);
        if (each.left != 0)
            leavesOn(addDays(each.left, -1))(him);
    }
    runMonths(2);
    const Periode all{monday(5), JourDepuisDate(31, 3, 2026)};
    for (int rank = 0; rank < last; ++rank) {
        const QString him = QString::number(rank + 1);
        constexpr int first = 200, further = 210, ordinary = 107;
        EXPECT_EQ(paid(him, first, Element::Nombre, all) + paid(him, further, Element::Nombre, all),
                  cases[rank].overtime)
            << rank;
        EXPECT_EQ(paid(him, ordinary, Element::Nombre, all), 0) << rank;
    }
}

// Two weeks of the same kind: their planning, and nobody else, tells the hours.
TEST_F(WeeksTogether, WhoChangesTeamBetweenThemIsPaidTheHoursOfBoth)
{
    const struct {
        int team, since;
        double overtime;
    } cases[] = {{0, 4, 0}, {2, 4, 7}, {1, 5, 7}, {2, 5, 14}, {2, 6, 0}};
    const auto change = [&](int month) {
        for (std::size_t rank = 0; rank < std::size(cases); ++rank) {
            const QString him = QString::number(rank + 1);
            const DayNumber since = monday(cases[rank].since);
            if (DateDepuisJour(since).mois == month) {
                select(him);
                const QString team = codeDuPlanning(firstTeam + cases[rank].team);
                ASSERT_TRUE(gardeSesSemainesAvant(fiche(), since, team));
                fiche().FP_GHR_CodePAM = team;
                save();
            }
            const DayNumber first = JourDepuisDate(1, month, 2026);
            hasHisPlanning(him, {first, DonneFinDeMois(first)});
        }
    };
    for (std::size_t rank = 0; rank < std::size(cases); ++rank)
        hireFor(QString::number(rank + 1), 0);
    change(1);
    runMonths(1);
    change(2);
    runMonths(1);
    for (std::size_t rank = 0; rank < std::size(cases); ++rank)
        EXPECT_EQ(paid(QString::number(rank + 1), 200, Element::Nombre,
                       {monday(0), JourDepuisDate(28, 2, 2026)}),
                  cases[rank].overtime)
            << rank;
}

// He leaves after weeks of 35 hours and of 42.
TEST_F(WeeksTogether, TheArrearsOfARaiseArentTheOvertimeOfACutPeriod)
{
    hireFor("1", 0);
    runMonths(2);
    leavesOn(addDays(monday(11), -1))("1");
    const QString before = remarksOfAll();
    EXPECT_THAT(before.toStdString(), HasSubstr("D3121-28). Ajoutez "));
    {
        FileOwner owner;
        ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), "1")));
        AugmentationDesSalaires raises(
            owner, {.taux = Operand::ofValue(3), .avecRappel = true},
            {.simulation = false, .dateEffet = JourDepuisDate(31, 1, 2026)});
        ASSERT_EQ(raises.augmente(GenreSalaire::Mensuel).issue, Augmentation::Augmente);
        ASSERT_TRUE(raises.commit());
    }
    constexpr int arrears = 110;
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("D3121-28). Ajoutez "));
    select("1");
    const double ofTheRaise = value(arrears);
    EXPECT_NEAR(ofTheRaise, 63, 0.1);
    typed(arrears, Element::MontantSalarial, ofTheRaise + 25)("1");
    EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("D3121-28")));
}

// He is off a day of the long week.
TEST_F(WeeksTogether, TypedArrearsOfACutPeriodFollowAnAbsence)
{
    const auto asked = [this](const char* words) {
        const QRegularExpression amount(QString(words) + " ([\\d,]+) sur « Rappel");
        const auto match = amount.match(remarksOfAll());
        return match.hasMatch() ? match.captured(1).replace(',', '.').toDouble() : -1;
    };
    const Geste obeys = [&](const QString& him) {
        const double told = asked("Ajoutez");
        EXPECT_GT(told, 0);
        typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, told)(him);
        EXPECT_EQ(asked("Ajoutez"), -1);
    };
    hireFor("1", 0);
    runMonths(2);
    leavesOn(addDays(monday(11), -1))("1");
    obeys("1");
    isAway("1", "0100", monday(10), true);
    const double left = asked("tapez");
    EXPECT_GE(left, 0);
    typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, left)("1");
    EXPECT_EQ(asked("tapez"), -1);
}

// He comes for the short week, and works a day more: an agreement leaves him the hours of that day.
TEST_F(WeeksTogether, AnAgreementOnCutPeriodsLeavesHisHoursBeyondThePlanning)
{
    constexpr double salary = 2100, aMonth = 151.67, more = 7;
    const auto asks = HasSubstr("partie d'une période");
    hireFor("1", 0, monday(2));
    isAbsent("1", "1000", {addDays(monday(2), 4), addDays(monday(2), 4)}, more);
    const auto isTold = [this](double typedSum) {
        typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, typedSum)("1");
        return remarksOfAll().toStdString();
    };
    const double due = ArrondiDecimales(2, more * salary / aMonth);
    EXPECT_THAT(isTold(0), asks);
    EXPECT_THAT(isTold(0), HasSubstr(("tapez-y " + formatAmount(due, 2)).toStdString()));
    EXPECT_THAT(isTold(due), Not(asks));
}

} // namespace
} // namespace ravo::test
