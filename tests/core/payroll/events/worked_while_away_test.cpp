// What is worked on a day of absence is due. In January 2026 the 12th is a Monday; the contract has
// 35 hours from Monday to Friday, and no planning says when.
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/week_grid.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

constexpr char unpaid[] = "0100", ill[] = "0110", leave[] = "0200";

DayNumber jan(int day)
{
    return JourDepuisDate(day, 1, 2026);
}

Geste clocks(int day, int start, int end)
{
    return clocked({{jan(day), 60 * start, 60 * end}});
}

Geste clocksADay(int day)
{
    return clocked({{jan(day), 9 * 60, 12 * 60}, {jan(day), 14 * 60, 18 * 60}});
}

// In Heures de la semaine.
Geste works(int day, double hours)
{
    return [=](const QString& matricule) {
        onTime(matricule, [=](ContexteEvaluation& contexte) {
            constexpr int hoursWorked = 1;
            GrilleHebdomadaire week(GrilleHebdomadaire::Reelle);
            week.load(contexte, jan(day));
            week.enter(contexte, hoursWorked, daysBetween(week.semaine().debut, jan(day)), hours);
            return week.save(contexte);
        });
    };
}

Geste isAway(const char* nature, int first, int last, bool untilNoon = false)
{
    return [=](const QString& matricule) {
        isAbsent(matricule, nature, {jan(first), jan(last)}, std::nullopt, untilNoon);
    };
}

struct Case {
    const char* name;
    std::vector<Geste> told;
    int item;
    double number;
};

TEST_F(MonthTest, HoursWorkedOnADayOfAbsenceAreDue)
{
    constexpr int overtime = 200, withheld = 400, withheldIll = 410, daysOfLeave = 500;
    const std::vector<Case> cases{
        {"ill at noon", {clocks(14, 9, 13), isAway(ill, 14, 16)}, withheldIll, 17},
        {"learnt the other way round", {isAway(ill, 14, 16), clocks(14, 9, 13)}, withheldIll, 17},
        {"back two days early",
         {isAway(unpaid, 12, 16), clocksADay(15), clocksADay(16)},
         withheld,
         21},
        {"a day typed before he was known to be ill",
         {works(14, 7), isAway(ill, 14, 16)},
         withheldIll,
         21},
        {"and a part of it", {works(14, 3), isAway(ill, 14, 16)}, withheldIll, 18},
        {"called in the night", {isAway(unpaid, 14, 14), clocks(14, 2, 5)}, withheld, 7},
        {"called on a day off in his leave",
         {isAway(leave, 12, 17), clocks(17, 14, 17)},
         overtime,
         3},
        {"called in the night of a day of leave",
         {isAway(leave, 14, 14), clocks(14, 2, 5)},
         overtime,
         3},
        {"a day of leave that was clocked too",
         {isAway(leave, 14, 14), clocksADay(14)},
         overtime,
         0},
        {"an afternoon after a morning of leave",
         {isAway(leave, 14, 14, true), clocks(14, 14, 18)},
         overtime,
         0},
        // That half of a day may have had 4.2 of its 7 hours.
        {"longer than an afternoon",
         {isAway(leave, 14, 14, true), clocks(14, 14, 20)},
         overtime,
         1.8},
        {"back on a Saturday", {isAway(leave, 12, 16), clocks(17, 9, 12)}, daysOfLeave, 5},
        {"a Saturday between two weeks",
         {isAway(leave, 12, 23), clocks(17, 9, 12)},
         daysOfLeave,
         11},
        {"told until then", {isAway(leave, 12, 17), clocks(17, 9, 12)}, daysOfLeave, 5},
    };
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true)); // which has Sundays
    for (std::size_t rank = 0; rank < cases.size(); ++rank)
        hirePaid(QString::number(rank + 1), 2100);
    for (std::size_t rank = 0; rank < cases.size(); ++rank) {
        for (const Geste& tell : cases[rank].told)
            tell(QString::number(rank + 1));
    }
    calculateAll();
    for (std::size_t rank = 0; rank < cases.size(); ++rank) {
        select(QString::number(rank + 1));
        EXPECT_NEAR(value(cases[rank].item, Element::Nombre), cases[rank].number, 0.005)
            << cases[rank].name;
    }
    const QString remarks = remarksOfAll();
    EXPECT_FALSE(remarks.contains("de moins que son planning"));
    EXPECT_EQ(remarks.count("h pointées ou tapées"), 3) << remarks.toStdString();
}

// His clock knows the months that are over alone, and tells nothing of how the hours that were
// typed for all of them are shared.
TEST_F(MonthTest, AHalfTimeOfThreeMonthsWithholdsTheSameOfWhoeverIsClocked)
{
    constexpr int withheldIll = 410;
    struct PartOfADay {
        double hours; // typed for the three months
        int minutes;  // worked
        std::array<double, 3> withheld;
    };
    const std::array parts{
        PartOfADay{63 * 3.5, 210, {21 * 3.5, 20 * 3.5, 22 * 3.5}}, // without New Year's Day
        PartOfADay{63 * 2.8, 252, {21 * 2.8, 20 * 2.8, 22 * 2.8}},
        PartOfADay{64 * 2.8, 252, {22 * 2.8, 20 * 2.8, 22 * 2.8}}};
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    const Periode months{jan(1), JourDepuisDate(31, 3, 2026)};
    const auto name = [](std::size_t part, bool isClocked) {
        return QString::number(2 * part + isClocked + 1);
    };
    for (std::size_t part = 0; part < parts.size(); ++part) {
        for (const bool isClocked : {false, true}) {
            hirePaid(name(part, isClocked), 2100);
            isAbsent(name(part, isClocked), ill, months, parts[part].hours);
        }
    }
    for (int month = 0; month < 3; ++month) {
        const DayNumber first = JourDepuisDate(1, month + 1, 2026);
        for (std::size_t part = 0; part < parts.size(); ++part) {
            std::vector<ClockedLine> lines;
            for (const DayNumber day : joursDe({first, DonneFinDeMois(first)})) {
                if (day != jan(1) && JourDeLaSemaine(day) != Samedi &&
                    JourDeLaSemaine(day) != Dimanche)
                    lines.push_back({day, 480, 480 + parts[part].minutes});
            }
            clocked(lines)(name(part, true));
        }
        calculateAll();
        for (std::size_t part = 0; part < parts.size(); ++part) {
            for (const bool isClocked : {false, true}) {
                select(name(part, isClocked));
                EXPECT_NEAR(value(withheldIll, Element::Nombre),
                            parts[part].withheld[std::size_t(month)], 0.011)
                    << "month " << month + 1 << ", part " << part << ", clocked " << isClocked;
            }
        }
        EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("de moins que son planning")));
        runMonths(1);
    }
}

// The window shows his absences, and what they leave of each day. Whoever saves the week has said
// nothing of these, and is paid the same as by what stores it whole.
TEST_F(MonthTest, AWeekThatIsTypedHasNoWorkOnItsDaysOfAbsence)
{
    constexpr int hoursWorked = 1, total = 2, absences = 4;
    const auto typesMonday = [](bool sees) {
        return [=](const QString& matricule) {
            onTime(matricule, [=](ContexteEvaluation& contexte) {
                GrilleHebdomadaire week(GrilleHebdomadaire::Reelle);
                week.load(contexte, jan(12));
                if (sees)
                    week.showAbsences(contexte);
                week.enter(contexte, hoursWorked, 0, 12);
                return week.save(contexte);
            });
        };
    };
    struct Away {
        const char* name;
        Geste told;
        double wednesday; // what it leaves of that day
        double hours = 0; // in the week
    };
    const std::vector<Away> cases{
        {"without pay", isAway(unpaid, 14, 14), 0, 7},
        {"ill for three days", isAway(ill, 14, 16), 0, 21},
        {"on leave", isAway(leave, 14, 14), 0, 7},
        {"until noon", isAway(leave, 14, 14, true), 3.5, 3.5},
        {"for two hours",
         [](const QString& matricule) {
             isAbsent(matricule, unpaid, {jan(14), jan(14)}, 2);
         },
         5, 2},
    };
    const auto isHourly = [](const QString& matricule) {
        editEmployee(matricule, [](SaisieSalarie& saisie) {
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(15, Operand::Entered);
        });
    };
    int number = 0;
    for (const Away& away : cases) {
        for (const bool hourly : {false, true}) {
            for (const bool sees : {false, true}) {
                const QString matricule = QString::number(++number);
                hirePaid(matricule, 2100);
                if (hourly)
                    isHourly(matricule);
                away.told(matricule);
                typesMonday(sees)(matricule);
            }
            onTime(QString::number(number), [&](ContexteEvaluation& contexte) {
                const auto work = evenementsDuJour(contexte.donnees->file<F_GHRSAL>(),
                                                   contexte.salarie->SA_No_Salarie,
                                                   parametresTemps().NatureHTrav, jan(14));
                EXPECT_EQ(work.empty(), away.wednesday == 0) << away.name;
                GrilleHebdomadaire week(GrilleHebdomadaire::Reelle);
                week.load(contexte, jan(12));
                week.showAbsences(contexte);
                EXPECT_FALSE(week.modifiee());
                const auto& lines = week.lignes();
                EXPECT_EQ(std::ssize(lines), absences + 1) << away.name;
                EXPECT_NEAR(lines.back().total(), away.hours, 0.001) << away.name;
                for (const int line : {hoursWorked, total}) {
                    EXPECT_NEAR(lines[line].jours[2].sansAbsence(), away.wednesday, 0.001)
                        << away.name;
                    EXPECT_NEAR(lines[line].total(), 40 - away.hours, 0.001) << away.name;
                }
                return true;
            });
        }
    }
    for (int month = 0; month < 2; ++month) {
        calculateAll();
        for (int first = 1; first < number; first += 2) {
            std::array<std::array<double, 4>, 2> paid;
            for (int each = 0; each < 2; ++each) {
                select(QString::number(first + each));
                paid[each] = {cumul(Cumul::Brut), value(200), value(400), value(410)};
            }
            EXPECT_EQ(paid[0], paid[1]) << cases[(first - 1) / 4].name << ", month " << month;
        }
        runMonths(1);
    }
}

// A foreman's sheet may have somebody who is away, on a day off or at another time than his own.
// Who worked until he saw the doctor, or was called while he was away without pay, is no mistake.
TEST_F(MonthTest, HoursOutsideHisTimesAreNamedWhereHisAbsenceExcludesThem)
{
    const auto onCall = [](int day, int start, int end) {
        return clocked({{jan(day), 60 * start, 60 * end}}, true);
    };
    struct Named {
        const char* name;
        std::vector<Geste> told;
        const char* dates = "";
        std::vector<int> wrong = {};
    };
    const std::vector<Named> cases{
        {"a Saturday of his illness", {isAway(ill, 12, 23), clocks(17, 9, 12)}, "17/01/2026", {17}},
        {"and a whole day",
         {isAway(ill, 12, 23), clocks(17, 9, 12), clocksADay(20)},
         "17/01/2026, 20/01/2026",
         {17, 20}},
        {"a night of it", {isAway(ill, 12, 23), clocks(14, 2, 5)}, "14/01/2026", {14}},
        {"on the sheet of call-outs",
         {isAway(ill, 12, 23), onCall(14, 22, 24), onCall(17, 9, 12)},
         "14/01/2026, 17/01/2026",
         {14, 17}},
        {"a prolongation over a weekend",
         {isAway(ill, 12, 16), isAway(ill, 17, 18), clocks(17, 9, 12)},
         "17/01/2026",
         {17}},
        {"a Saturday without pay", {isAway(unpaid, 12, 23), clocks(17, 9, 12)}, "17/01/2026", {17}},
        {"called, and then ill", {clocks(14, 2, 5), isAway(ill, 14, 23)}},
        {"ill after a Saturday of work", {clocks(17, 9, 12), isAway(ill, 17, 23)}},
        {"called while away without pay", {isAway(unpaid, 12, 23), onCall(14, 22, 24)}},
        {"called on a day off in his leave", {isAway(leave, 12, 23), clocks(17, 9, 12)}},
        {"half of each day, as his doctor lets him",
         {isAway(ill, 12, 23), clocks(13, 9, 12), clocks(15, 9, 12), clocks(17, 9, 12)}},
        {"half of his time, for his health",
         {[](const QString& matricule) {
              isAbsent(matricule, ill, {jan(12), jan(23)}, 35);
          },
          clocks(17, 9, 12)}},
    };
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true)); // which has Sundays
    for (int number = 0; const Named& each : cases) {
        const QString matricule = QString::number(++number);
        hirePaid(matricule, 2100);
        for (const Geste& tell : each.told)
            tell(matricule);
        const std::string remarks = remarksOfAll().toStdString();
        if (*each.dates == 0)
            EXPECT_THAT(remarks, Not(HasSubstr("h pointées ou tapées"))) << each.name;
        else
            EXPECT_THAT(remarks,
                        HasSubstr(std::string("h pointées ou tapées le ") + each.dates + ", "))
                << each.name;
        for (const int day : each.wrong)
            works(day, 0)(matricule);
        EXPECT_THAT(remarksOfAll().toStdString(), Not(HasSubstr("h pointées ou tapées")))
            << each.name;
    }
}

// The sheet of January comes in February, once for a day that he had gone home, and once again.
TEST_F(MonthTest, HoursWorkedOnAPaidDayOfAbsenceAreGivenBackOnce)
{
    constexpr int besides = 107;
    for (const char* matricule : {"1", "2"}) {
        hirePaid(matricule, 2100);
        isAway(ill, 14, 16)(matricule);
    }
    runMonths(1);
    for (const double due : {4, 0}) {
        clocks(14, 9, 13)("1");
        calculateAll();
        select("1");
        EXPECT_NEAR(value(besides, Element::Nombre), due, 0.005);
        select("2");
        EXPECT_EQ(value(besides, Element::Nombre), 0);
        runMonths(1);
    }
}

// Whoever comes when he is asked has no hours of his own on that day: he had worked until he saw
// the doctor, and so he had when February learns it.
TEST_F(MonthTest, AClockedMorningStaysPaidWheneverTheIllnessIsTold)
{
    constexpr Byte intermittent = 2;
    std::map<QString, double> paid;
    for (const char* matricule : {"1", "2", "3", "4"}) {
        hirePaid(matricule, 2100);
        editEmployee(matricule, [](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(1, 9, 2025));
            changeExerciceDuTravail(saisie.fiche, intermittent);
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(23, Operand::Entered);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(30.33, Operand::Entered);
        });
        for (const int day : {7, 14, 21, 28})
            clocks(day, 14, 18)(matricule);
        for (const int day : {3, 10, 17, 24, 31})
            clocks(day, 9, 12)(matricule);
    }
    const auto tell = [&](const char* nature, const char* matricule) {
        isAway(nature, 28, 30)(matricule);
    };
    const auto pay = [&] {
        calculateAll();
        for (const char* matricule : {"1", "2", "3", "4"}) {
            select(matricule);
            paid[matricule] += cumul(Cumul::Brut);
        }
    };
    tell(ill, "1");
    tell(unpaid, "3");
    pay();
    runMonths(1);
    tell(ill, "2");
    tell(unpaid, "4");
    for (const char* matricule : {"1", "2", "3", "4"})
        clocked({{addDays(jan(31), 4), 14 * 60, 18 * 60}})(matricule);
    EXPECT_EQ(remarksOfAll().count("d'après ses heures pointées"), 2);
    pay();
    EXPECT_NEAR(paid["1"], paid["2"], 0.02);
    EXPECT_NEAR(paid["3"], paid["4"], 0.02);
    EXPECT_NEAR(paid["1"], 23 * (4 * 4 + 5 * 3 + 4), 0.02);
}

// He would have earned nothing in a school's holidays (article L3141-24), clocked or typed; in the
// middle of its weeks of work, the hours that his leave takes.
TEST_F(MonthTest, LeaveOfAnIntermittentIsWorthWhatItsWeeksHave)
{
    constexpr Byte intermittent = 2;
    constexpr int leave = 510, days = 10;
    constexpr double ofADay = 4.5, price = 13;
    const auto clocksFrom = [](DayNumber monday) {
        std::vector<ClockedLine> lines;
        for (const DayNumber jour : joursDe({monday, addDays(monday, 4)}))
            lines.push_back({jour, 7 * 60, 7 * 60 + int(ofADay * 60)});
        return clocked(lines);
    };
    for (const char* matricule : {"1", "2", "3"}) {
        hirePaid(matricule, 2100);
        editEmployee(matricule, [=](SaisieSalarie& saisie) {
            changeExerciceDuTravail(saisie.fiche, intermittent);
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(price, Operand::Entered);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(67.5, Operand::Entered);
        });
    }
    for (const char* matricule : {"1", "3"}) {
        clocksFrom(jan(5))(matricule);
        clocksFrom(jan(12))(matricule);
    }
    clocksFrom(jan(26))("3");
    typed(Cumul::HeuresPeriode, days * ofADay)("2");
    runMonths(1);
    const DayNumber monday = JourDepuisDate(2, 2, 2026);
    clocksFrom(addDays(monday, 14))("3");
    std::map<QString, double> paid;
    for (const char* matricule : {"1", "2", "3"}) {
        if (matricule != QLatin1StringView("3"))
            typed(Cumul::HeuresPeriode, 0)(matricule);
        isAbsent(matricule, "0200", {monday, addDays(monday, 12)}, {});
    }
    calculateAll();
    for (const char* matricule : {"1", "2", "3"}) {
        select(matricule);
        paid[matricule] = value(leave);
    }
    EXPECT_GT(paid["1"], 0);
    EXPECT_NEAR(paid["1"], paid["2"], 0.02);
    EXPECT_GE(paid["3"], days * ofADay * price - 0.05);
}

// The clock had them at work that day. In the month itself nobody knows who is right; once it is
// paid, an absence corrects it.
TEST_F(MonthTest, AnAbsenceOnAClockedDayCorrectsItOnceItIsPaid)
{
    constexpr int withheld = 400;
    const auto hoursOf = [this](const char* matricule) {
        select(matricule);
        return value(withheld, Element::Nombre);
    };
    for (const char* matricule : {"1", "2", "3"}) {
        hirePaid(matricule, 2100);
        clocksADay(14)(matricule);
    }
    isAway(unpaid, 14, 14)("1");
    isAway(ill, 14, 14)("3"); // his foreman hasn't heard of the certificate
    EXPECT_EQ(remarksOfAll().count("d'après ses heures pointées"), 2);
    for (const char* matricule : {"1", "3"})
        works(14, 0)(matricule);
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    EXPECT_EQ(hoursOf("1"), 7);
    runMonths(1);
    isAway(unpaid, 14, 14)("2");
    for (const double due : {7, 0}) {
        EXPECT_EQ(remarksOfAll().toStdString(), "");
        EXPECT_EQ(hoursOf("2"), due);
        runMonths(1);
    }
}

// He had worked on the day of a strike.
TEST_F(MonthTest, AClockedDayOfAbsenceIsNamedUntilItIsGivenBack)
{
    hirePaid("1", 2100);
    isAway(unpaid, 14, 14)("1");
    runMonths(1);
    clocksADay(14)("1");
    const auto doubts = [&] {
        select("1");
        ContexteEvaluation contexte(owner());
        return doutesSurLesAbsences(
            contexte, evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                            fiche().SA_No_Salarie, {jan(14), jan(14)}));
    };
    ASSERT_EQ(doubts().size(), 1);
    EXPECT_EQ(doubts().front().genre, DouteAbsence::Pointee);
    isAbsent("1", unpaid, {jan(14), jan(14)}, -7);
    EXPECT_EQ(textesDesDoutes(doubts()), QStringList());
}

// The company was closed that week, and they prepared its reopening, which February learns. Hours
// that were typed before the leave was known are none.
TEST_F(MonthTest, WorkOnAPaidDayOfLeaveIsNamedUntilItIsGivenBack)
{
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true)); // which has Sundays
    const File<F_GHRCAL> calendriers = openFile<F_GHRCAL>();
    for (int each = 12; each <= 16; ++each)
        ASSERT_TRUE(GHRCAL_MarqueJour(calendriers, 0, jan(each), JourFerme));
    for (const char* matricule : {"1", "2", "3"}) {
        hirePaid(matricule, 2100);
        if (*matricule == '3')
            works(16, 7)(matricule);
        isAway(leave, 12, 16)(matricule);
    }
    EXPECT_EQ(remarksOfAll().toStdString(), "");
    runMonths(1);
    clocksADay(16)("1");
    works(16, 7)("2");
    EXPECT_EQ(remarksOfAll().count("h pointées ou tapées"), 2);
    // The Saturday after it was leave too.
    isAbsent("1", leave, {jan(16), jan(16)}, -1);
    isAbsent("2", leave, {jan(16), jan(16)}, -2);
    EXPECT_EQ(remarksOfAll().toStdString(),
              "Ses congés du 16/01/2026 au 16/01/2026 sont rendus pour 1,00 jour, et son bulletin "
              "clos en avait compté 2,00 : tapez -2,00 dans leur « Nombre »");
}

TEST_F(MonthTest, ALeaveThatWasPaidBeyondHisReturnIsNamedUntilItIsGivenBack)
{
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true)); // which has Sundays
    hirePaid("1", 2100);
    isAway(leave, 12, 16)("1");
    runMonths(1);
    clocks(17, 9, 12)("1"); // a Saturday
    EXPECT_THAT(remarksOfAll().toStdString(), HasSubstr("rendez-lui 1,00 jour"));
    isAbsent("1", leave, {jan(12), jan(16)}, -1);
    EXPECT_EQ(remarksOfAll().toStdString(), "");
}

} // namespace
} // namespace ravo::test
