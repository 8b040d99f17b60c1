// Whoever is on call, or has a meeting in the evening, has a sheet for these hours, and his clock
// may have a file of its own, with them or without. In whatever order these come, together or
// apart, once or twice, he is paid what lies outside his day. By hand:
//     RAVO_SEED=7 test_features_import_rules    draws others
//     RAVO_LIVES=100 …                          draws so many
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/time_tables.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"
#include "support/import/workbooks.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <random>

namespace ravo::test {
namespace {

constexpr int hour = 60, quarter = 15, saturday = 10;

struct CallOut {
    int day; // of January 2026: the 5th is a Monday
    int start, end;

    int within(int from, int to) const
    {
        return std::max(0, std::min(to, end) - std::max(from, start));
    }
    int ofHisDay() const
    {
        return day >= saturday ? 0 : within(9 * hour, 12 * hour) + within(13 * hour, 17 * hour);
    }
    int more() const { return end - start - ofHisDay(); }
};

QString row(int day, int start, int end)
{
    const auto date = [](int day) { return FormateDate(JourDepuisDate(day, 1, 2026)); };
    const auto time = [](int minutes) {
        return QString("%1:%2")
            .arg(minutes / hour % 24, 2, 10, QChar('0'))
            .arg(minutes % hour, 2, 10, QChar('0'));
    };
    return QString("0001;1000;%1;%2;%3;%4\n")
        .arg(date(day), time(start), date(day + end / MinutesInADay), time(end));
}

QString rowsOf(const std::vector<CallOut>& calls)
{
    QString rows;
    for (const CallOut& call : calls)
        rows += row(call.day, call.start, call.end);
    return rows;
}

// The clock has them in the lines of the day, as he came and went.
QString clockedWith(const std::vector<CallOut>& calls, int day, bool worksOnSaturday = false)
{
    std::vector<std::pair<int, int>> times;
    if (day < saturday)
        times = {{9 * hour, 12 * hour}, {13 * hour, 17 * hour}};
    if (day == saturday && worksOnSaturday)
        times = {{9 * hour, 10 * hour}, {10 * hour + quarter, 12 * hour + quarter}};
    for (const CallOut& call : calls) {
        if (call.day == day)
            times.emplace_back(call.start, call.end);
    }
    std::ranges::sort(times);
    QString rows;
    for (auto stay = times.begin(); stay != times.end();) {
        auto [start, end] = *stay;
        while (++stay != times.end() && stay->first <= end)
            end = std::max(end, stay->second);
        rows += row(day, start, end);
    }
    return rows;
}

QString bring(const QString& rows)
{
    return importWorkbook("PT", "Matricule;Nature;Du;De;Au;À\n" + rows);
}

// Hours that are most of his day, or lie within it, may be all that he worked.
bool isACallOut(const CallOut& call)
{
    return 3 * call.more() >= call.end - call.start && call.ofHisDay() <= 2 * hour;
}

std::vector<CallOut> drawn(std::uint64_t seed)
{
    std::mt19937_64 source(seed);
    const auto between = [&](int lowest, int highest) {
        return lowest + int(source() % std::uint64_t(highest - lowest + 1));
    };
    std::vector<CallOut> calls;
    for (int day = 5; day <= 11; day += between(1, 4)) {
        CallOut call;
        do {
            const int start = quarter * between(6 * 4, 22 * 4);
            call = {day, start, start + quarter * between(2, 12)};
        } while (!isACallOut(call));
        calls.push_back(call);
    }
    constexpr int most = 5 * hour; // with one premium, also beside three of a Saturday
    int more = 0;
    std::erase_if(calls, [&](const CallOut& call) { return (more += call.more()) > most; });
    return calls;
}

class CallOuts : public MonthTest {
protected:
    CallOuts()
    {
        EXPECT_TRUE(installImportFormats());
        hirePaid("0001", 3033.40);
    }

    // Once the payslip of their month is closed, or before.
    QStringList after(const std::function<void()>& story, bool late)
    {
        reopen();
        const Transaction undone;
        if (late)
            runMonths(1);
        story();
        runMonths(1);
        return closedPayslips();
    }
};

TEST_F(CallOuts, ArePaidAlikeHoweverTheirSheetsCome)
{
    constexpr int usual = 4;
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    const int seed = qEnvironmentVariableIntValue("RAVO_SEED") * 10000;
    QString clock, movedWeek;
    for (int day = 5; day <= 9; ++day) {
        clock += row(day, 9 * hour, 12 * hour) + row(day, 13 * hour, 17 * hour);
        movedWeek += row(day + 7, 7 * hour, 12 * hour) + row(day + 7, 13 * hour, 15 * hour);
    }
    for (int rank = 0; rank < (count != 0 ? count : usual); ++rank) {
        const std::vector<CallOut> calls = drawn(seed + rank);
        const QString sheet = rowsOf(calls);
        std::vector<QString> apart;
        double more = 0;
        for (const CallOut& call : calls) {
            apart.push_back(rowsOf({call}));
            more += double(call.more()) / hour;
        }
        const std::vector<QString> backwards(apart.rbegin(), apart.rend());
        QString whole, itsDays, wholeWithSaturday;
        for (int day = 5; day <= 11; ++day) {
            const QString clocked = clockedWith(calls, day);
            whole += clocked;
            wholeWithSaturday += clockedWith(calls, day, true);
            if (std::ranges::find(calls, day, &CallOut::day) != calls.end())
                itsDays += clocked;
        }
        const bool late = rank % 3 == 2;
        const auto overtime = [&](double hours) {
            return after(
                [=] {
                    const DayNumber day = JourDepuisDate(6, 1, 2026);
                    isAbsent("0001", "0300", {day, day}, hours);
                },
                late);
        };
        const QStringList paid = overtime(more);
        const std::pair<const char*, std::vector<QString>> ways[] = {
            {"together", {sheet}},
            {"twice", {sheet, sheet}},
            {"apart", apart},
            {"the last one first", backwards},
            {"before the clock", {sheet, clock, clock}},
            {"after it", {clock, sheet, sheet}},
            {"before and after", {sheet, clock, sheet, clock}},
            {"in one file", {clock + sheet}},
            {"clocked with the day", {whole, whole}},
            {"before a clock that has them", {sheet, whole}},
            {"after a clock that has them", {whole, sheet}},
            {"before and after it", {sheet, whole, sheet, whole}},
            {"before a clock that lacked them", {clock, whole, sheet}},
            {"before the clock of these days", {sheet, itsDays}},
            {"after the clock of these days", {itsDays, sheet}},
            {"with a week at other times", {sheet + movedWeek}}};
        for (const auto& [name, files] : ways)
            EXPECT_EQ(after([&] { std::ranges::for_each(files, bring); }, late), paid)
                << name << ", seed " << seed + rank << (late ? ", late" : "") << '\n'
                << sheet.toStdString();
        if (std::ranges::any_of(calls, [](const CallOut& call) {
                return call.day == saturday && call.start <= 13 * hour && call.end >= 9 * hour;
            }))
            continue;
        const QString withSaturday = clock + clockedWith({}, saturday, true);
        const QStringList paidWithIt = overtime(more + 3);
        for (const std::vector<QString>& files :
             {std::vector{sheet, withSaturday}, std::vector{withSaturday, sheet, withSaturday},
              std::vector{wholeWithSaturday}, std::vector{sheet, wholeWithSaturday},
              std::vector{wholeWithSaturday, sheet},
              std::vector{withSaturday, wholeWithSaturday, sheet}})
            EXPECT_EQ(after([&] { std::ranges::for_each(files, bring); }, late), paidWithIt)
                << "Saturday, seed " << seed + rank << (late ? ", late" : "") << '\n'
                << files.front().toStdString() << "then\n"
                << files.back().toStdString();
    }
}

// He answers the telephone at home early in the morning, and comes in the evening.
TEST_F(CallOuts, OfADayWithTwoTheClockMayHaveOne)
{
    const CallOut early{6, 6 * hour, 7 * hour}, evening{6, 19 * hour, 21 * hour};
    const auto overtime = [](double hours) {
        return [=] {
            const DayNumber day = JourDepuisDate(6, 1, 2026);
            isAbsent("0001", "0300", {day, day}, hours);
        };
    };
    QString others;
    for (const int day : {5, 7, 8, 9})
        others += clockedWith({}, day);
    const QString sheet = rowsOf({early, evening});
    const QString clock = others + clockedWith({evening}, 6);
    const QString wrongClock = others + clockedWith({early, evening}, 6);
    const struct {
        std::vector<QString> files;
        double more;
    } ways[] = {{{sheet, clock}, 3},        {{clock, sheet}, 3},
                {{sheet, clock, clock}, 3}, {{rowsOf({evening}), clock, rowsOf({early})}, 3},
                {{wrongClock, clock}, 2},   {{rowsOf({evening}), wrongClock, clock}, 2}};
    for (const auto& [files, more] : ways)
        EXPECT_EQ(after([&] { std::ranges::for_each(files, bring); }, false),
                  after(overtime(more), false))
            << more << " after\n"
            << files.front().toStdString() << "then\n"
            << files.back().toStdString();
}

// Without a planning nobody knows when he comes: an evening has the same hours as an afternoon, and
// none beyond his contract as long as his clock has fewer than that.
TEST_F(CallOuts, WhoeverComesInTheEveningAloneHasNone)
{
    const auto paidFor = [this](const std::vector<int>& days, int start, int hours, bool isTyped) {
        return after(
            [=] {
                edited([](SaisieSalarie& saisie) {
                    saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
                    saisie.valeurs.salaire.SalaireHoraire =
                        Operand::ofValue(16.5, Operand::Entered);
                    saisie.valeurs.salaire.HoraireBase = Operand::ofValue(52, Operand::Entered);
                    saisie.fiche.FP_GHR_CodePAM = "";
                })("0001");
                QString rows;
                for (const int day : days)
                    rows += row(day, start * hour, (start + hours) * hour);
                if (isTyped)
                    typed(Cumul::HeuresPeriode, double(days.size()) * hours)("0001");
                EXPECT_THAT(bring(rows).toStdString(), Not(testing::HasSubstr("planning")));
            },
            false);
    };
    const std::vector<int> fridays{9, 16, 23, 30};
    const std::vector<int> threeAWeek{5, 7, 9, 12, 14, 16, 19, 21, 23, 26, 28, 30};
    const std::pair<std::vector<int>, int> clocks[] = {
        {threeAWeek, 3}, {threeAWeek, 4}, {fridays, 4}};
    for (const auto& [days, hours] : clocks) {
        for (const bool isTyped : {false, true}) {
            const QStringList paid = paidFor(days, 17, hours, isTyped);
            EXPECT_EQ(paid, paidFor(days, 13, hours, isTyped)) << hours << isTyped;
            EXPECT_THAT(paid.join('\n').toStdString(), Not(testing::HasSubstr("cumul 92:")));
        }
    }
}

// He swapped his Wednesday for a colleague's Saturday. Nobody is called for no hours: at the times
// of his shift they say that he didn't come, as without any times. Those of a duty change nothing.
TEST_F(CallOuts, NoHoursAtTheTimesOfHisShiftAreNone)
{
    const auto told = [](const char* rows) {
        return importWorkbook("PT", QString("Matricule;Nature;Du;De;Au;À;Nombre\n") + rows);
    };
    const struct {
        Int16 start, end;
        const char *none, *duty;
    } shifts[] = {
        {9, 16, "0001;1000;07/01/2026;09:00;07/01/2026;16:00;0\n",
         "0001;1000;07/01/2026;17:00;08/01/2026;08:00;0\n"},
        {9, 16,
         "0001;1000;07/01/2026;09:00;07/01/2026;12:00;0\n"
         "0001;1000;07/01/2026;12:30;07/01/2026;16:00;0\n",
         "0001;1000;07/01/2026;05:00;07/01/2026;23:00;0\n"},
        {13, 20, "0001;1000;07/01/2026;13:00;07/01/2026;20:00;0\n",
         "0001;1000;07/01/2026;21:00;08/01/2026;12:00;0\n"},
        {22, 5, "0001;1000;07/01/2026;22:00;08/01/2026;05:00;0\n",
         "0001;1000;07/01/2026;08:00;07/01/2026;20:00;0\n"},
    };
    int number = 41;
    std::string said;
    for (const auto& [from, to, none, duty] : shifts) {
        const Int16 start = from * hour, end = to * hour;
        const THorairesJour times{start, start, start, start, end, end};
        createWeekPlanning(number, {times, times, times, times, times}, false, "Poste");
        edited([&](SaisieSalarie& saisie) {
            saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(number);
        })("0001");
        ++number;
        for (const bool late : {false, true}) {
            SCOPED_TRACE(std::string(none) + (late ? "late" : ""));
            const std::string saturday = "0001;1000;10/01/2026;09:00;10/01/2026;16:00;7\n";
            const auto paidFor = [&](const std::string& rows) {
                return after([&] { said = told((rows + saturday).c_str()).toStdString(); }, late);
            };
            const QStringList paid = paidFor("0001;1000;07/01/2026;;07/01/2026;;0\n");
            EXPECT_EQ(paidFor(none), paid);
            EXPECT_THAT(said, Not(testing::HasSubstr("planning")));
            const DayNumber wednesday = JourDepuisDate(7, 1, 2026);
            const auto typed = [&] {
                isAbsent("0001", "1000", {wednesday, wednesday}, 0);
                told(saturday.c_str());
            };
            EXPECT_EQ(after(typed, late), paid);
            EXPECT_EQ(paidFor(duty), paidFor(""));
            EXPECT_NE(paidFor(""), paid);
        }
    }
}

// He took the late shift of the same day for the early one, and came on Saturday too.
TEST_F(CallOuts, AShiftOfNoHoursTakesNoneFromTheOneInItsPlace)
{
    const auto paidFor = [this](const char* wednesday) {
        return after(
            [=] {
                importWorkbook("PT", QString("Matricule;Nature;Du;De;Au;À;Nombre\n") + wednesday +
                                         "0001;1000;10/01/2026;09:00;10/01/2026;12:00;3\n");
            },
            false);
    };
    EXPECT_EQ(paidFor("0001;1000;07/01/2026;09:00;07/01/2026;17:00;0\n"
                      "0001;1000;07/01/2026;13:00;07/01/2026;20:00;7\n"),
              paidFor(""));
}

TEST_F(CallOuts, ABreakThatNoClockHasIsNamed)
{
    const auto isNamed = testing::HasSubstr("sa pause est payée");
    const QString mornings = row(5, 9 * hour, 12 * hour) + row(6, 9 * hour, 12 * hour);
    EXPECT_THAT(bring(mornings).toStdString(), Not(isNamed));
    EXPECT_THAT(bring(row(5, 9 * hour, 17 * hour)).toStdString(), isNamed);
    EXPECT_THAT(bring(clockedWith({}, 5)).toStdString(), Not(isNamed));

    // A file that has his hours knows more than the usual week, but not than a planning of his. The
    // night of the 24th of October has an hour more than its times.
    const auto told = [](const char* shift) {
        return importWorkbook("PT",
                              QString("Matricule;Nature;Du;De;Au;À;Nombre\n0001;1000;") + shift)
            .toStdString();
    };
    EXPECT_THAT(told("05/01/2026;09:00;05/01/2026;17:00;8"), Not(isNamed));
    constexpr int nights = 41;
    constexpr Int16 start = 20 * hour, rest = 23 * hour, back = 0, end = 6 * hour;
    F_PARFOR_GHR_PSEM week;
    PARFOR_PrepareCleGHRPSEM(week, nights);
    week.GS_.P_.JoursH_[Samedi] = {start, start, rest, back, end, end};
    week.GS_.P_.Jours_[Samedi] = heuresDesHoraires(week.GS_.P_.JoursH_[Samedi]);
    const auto weeks = openFile<F_PARFOR_GHR_PSEM>();
    *weeks = week;
    ASSERT_TRUE(written(SCREER(weeks)) && accordePlanningDuModele(week, true));
    select("0001");
    fiche().FP_GHR_CodePAM = codeDuPlanning(nights);
    save();
    EXPECT_THAT(told("17/10/2026;20:00;18/10/2026;06:00;9"), Not(isNamed));
    EXPECT_THAT(told("17/10/2026;20:00;18/10/2026;06:00;10"), isNamed);
    EXPECT_THAT(told("24/10/2026;20:00;25/10/2026;06:00;10"), Not(isNamed));
    EXPECT_THAT(told("24/10/2026;20:00;25/10/2026;06:00;11"), isNamed);
}

} // namespace
} // namespace ravo::test
