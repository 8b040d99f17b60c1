// Who drives pupils or looks after them by the hour, in an intermittent contract without a
// planning, is paid what his time clock tells and the public holidays of the weeks in which he
// works, by whatever way they are told.
#include "law/calendar.h"
#include "law/dice.h"
#include "law/drawn_life.h"
#include "law/drawn_people.h"

#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "law/life_text.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>

namespace ravo::law {
namespace {

using std::chrono::days;
using std::chrono::weekday;
using test::ClockedLine;
using test::Recit;

const Day hired = firstDay(1) + days(4), last = firstDay(13) - days(1);

struct SchoolDays {
    Week week = {};   // his usual hours
    double hours = 0; // those of his contract, in a month
    double price = 0; // of an hour
    std::optional<Absence> away;
    Month lateMonth = 0;  // whose clock comes a month later
    Month wrongMonth = 0; // whose last day comes with other hours, and is put right a month later
    Day left = last;
};

bool isHoliday(Day day)
{
    return std::ranges::any_of(schoolHolidays, [=](const Days& holidays) {
        return holidays.first <= day && day <= holidays.last;
    });
}

// He comes on some days of the week: of a single one nobody could tell whether a public holiday
// took it.
SchoolDays drawSchoolDays(std::uint64_t seed)
{
    constexpr int weekdays = 5;
    constexpr double weeksInAMonth = 52 / 12.0;
    Dice dice(seed);
    SchoolDays his{.price = dice.between(130, 200) / 10.0};
    const double usual = dice.between(4, 14) / 2.0;
    double ofWeek = 0;
    for (int rank = 0; rank < weekdays; ++rank) {
        his.week[rank] = rank == 0 || rank == 3 || dice.percent(60) ? usual : 0;
        ofWeek += his.week[rank];
    }
    his.hours = std::round(ofWeek * weeksInAMonth * dice.between(60, 100)) / 100;
    if (dice.percent(30)) {
        const Day first = dice.dayBetween(hired, last - days(20));
        his.away = {.kind = Away(dice.between(0, 3)),
                    .days = {first, first + days(dice.between(0, 12))}};
        // The day of the accident is the one before, on which he worked (CSS, L433-1).
        if (his.away->kind == Away::WorkAccident && isHoliday(first - days(1)))
            his.away->kind = Away::Illness;
    }
    if (dice.percent(30))
        his.lateMonth = dice.between(2, 11);
    constexpr days fewDays(7); // which may have nothing but a public holiday
    while (his.left == last
               ? dice.percent(30)
               : isHoliday(his.left) || his.left - firstDay(monthOf(his.left)) < fewDays)
        his.left = dice.dayBetween(hired + days(40), last);
    const Month end = monthOf(his.left);
    his.lateMonth = his.lateMonth < end ? his.lateMonth : 0;
    if (his.lateMonth == 0 && dice.percent(50))
        his.wrongMonth = dice.between(1, end - 1);
    if (his.away && his.away->days.last > his.left)
        his.away = {};
    if (his.away)
        his.away->told = std::min(end, monthOf(his.away->days.last) + dice.between(0, 1));
    return his;
}

// Leave takes no public holiday (L3141-3).
double hoursOn(const SchoolDays& his, Day day)
{
    const bool isAway = his.away && his.away->days.first <= day && day <= his.away->days.last &&
                        !(his.away->kind == Away::PaidLeave && isPublicHoliday(day));
    return isHoliday(day) || isAway ? 0 : his.week[weekday(day).iso_encoding() - 1];
}

// A public holiday is paid as the hours that it took from him (L3133-3).
double hoursOf(const SchoolDays& his, Days paid)
{
    double hours = 0;
    for (Day day = std::max(hired, paid.first); day <= std::min(his.left, paid.last);
         day += days(1))
        hours += hoursOn(his, day);
    return hours;
}

double due(const SchoolDays& his)
{
    return hoursOf(his, {hired, last}) * his.price;
}

// At least what he would have had for the hours that it took (L3141-24).
double leaveDue(const SchoolDays& his)
{
    if (!his.away || his.away->kind != Away::PaidLeave)
        return 0;
    SchoolDays present = his;
    present.away = {};
    return (hoursOf(present, his.away->days) - hoursOf(his, his.away->days)) * his.price;
}

Recit telling(const SchoolDays& his)
{
    constexpr int start = 7 * 60;
    constexpr Byte intermittent = 2;
    const DayNumber first = fromQDate(dateOf(hired));
    Recit recit{{1, test::hired(first)}, {1, test::edited([=](SaisieSalarie& saisie) {
                                              saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
                                              saisie.valeurs.salaire.SalaireHoraire =
                                                  Operand::ofValue(his.price, Operand::Entered);
                                              saisie.valeurs.salaire.HoraireBase =
                                                  Operand::ofValue(his.hours, Operand::Entered);
                                              saisie.fiche.FP_GHR_CodePAM = "";
                                              changeExerciceDuTravail(saisie.fiche, intermittent);
                                          })}};
    for (Month month = 1; month <= monthOf(his.left); ++month) {
        std::vector<ClockedLine> lines;
        for (Day day = std::max(hired, firstDay(month)); monthOf(day) == month && day <= his.left;
             day += days(1)) {
            const double hours = isPublicHoliday(day) ? 0 : hoursOn(his, day);
            if (hours > 0)
                lines.push_back({fromQDate(dateOf(day)), start, start + int(hours * 60)});
        }
        // As the guide says.
        if (hoursOf(his, {firstDay(month), firstDay(month + 1) - days(1)}) == 0)
            recit.push_back({month, test::typed(Cumul::HeuresPeriode, 0)});
        if (lines.empty())
            continue;
        if (month == his.wrongMonth) {
            recit.push_back({month + 1, test::clocked({lines.back()})});
            lines.back().end += 60 * (month % 2 == 0 ? 1 : -1);
        }
        recit.push_back({month + (month == his.lateMonth), test::clocked(lines)});
    }
    if (his.left != last)
        recit.push_back({monthOf(his.left), test::leavesOn(fromQDate(dateOf(his.left)))});
    if (his.away)
        recit.push_back({his.away->told, [away = *his.away](const QString& him) {
                             constexpr const char* natures[] = {"0100", "0110", "0120", "0200"};
                             const auto [first, last] = away.days;
                             test::isAbsent(him, natures[int(away.kind)],
                                            {fromQDate(dateOf(first)), fromQDate(dateOf(last))},
                                            {});
                         }});
    return recit;
}

std::string textOf(const SchoolDays& his)
{
    QStringList facts;
    for (const double hours : his.week)
        facts << QString::number(hours);
    facts << QString("for %1 a month at %2").arg(his.hours).arg(his.price);
    if (his.away)
        facts << QString("away (%1) %2 %3 told %4")
                     .arg(int(his.away->kind))
                     .arg(dateOf(his.away->days.first).toString(Qt::ISODate),
                          dateOf(his.away->days.last).toString(Qt::ISODate))
                     .arg(his.away->told);
    if (his.lateMonth != 0)
        facts << QString("month %1 late").arg(his.lateMonth);
    if (his.wrongMonth != 0)
        facts << QString("month %1 wrong").arg(his.wrongMonth);
    facts << "left " + dateOf(his.left).toString(Qt::ISODate);
    return facts.join(' ').toStdString();
}

// They differed once.
const SchoolDays kept[] = {
    // A week without pay in his first month, whose clock comes later than the payslip.
    {.week = {4.5, 0, 4.5, 4.5, 4.5},
     .hours = 56.94,
     .price = 15,
     .away = Absence{.days = {hired + days(14), hired + days(20)}, .told = 1},
     .lateMonth = 1},
    // Ascension is in the week in which he came back.
    {.week = {4, 4, 0, 4},
     .hours = 39.52,
     .price = 18.3,
     .away = Absence{.kind = Away::WorkAccident,
                     .days = {firstDay(5) - days(1), firstDay(5) + days(11)},
                     .told = 6}},
    // A week with an hour too many, of which closed payslips had none beyond the contract.
    {.week = {2, 0, 0, 2, 2}, .hours = 21.06, .price = 14.6, .wrongMonth = 2},
    // A week of leave that is learnt in the month of the Easter holidays.
    {.week = {4, 4, 4, 4, 4},
     .hours = 68.33,
     .price = 12.6,
     .away = Absence{.kind = Away::PaidLeave,
                     .days = {firstDay(3) + days(15), firstDay(3) + days(20)},
                     .told = 4}},
    // The payslip of August has no hours but those that July lacked.
    {.week = {3, 0, 0, 3}, .hours = 26, .price = 16.5, .wrongMonth = 7},
};

TEST(DrawnSchoolDays, ArePaidWithTheHolidaysOfTheirWeeks)
{
    constexpr int usual = 25;
    std::vector<SchoolDays> lives = drawPeople(drawSchoolDays, usual);
    std::ranges::copy(kept, std::back_inserter(lives));
    std::vector<Recit> tellings;
    std::ranges::transform(lives, std::back_inserter(tellings), telling);
    std::vector<test::Employe> employees = employeesOf(tellings);
    test::ToldLives company;
    const Transaction undone;
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    company.play(employees, monthOf(last));
    std::map<QString, double> paid;
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        if (line.HU_Constante == Cumul::Brut)
            paid[line.SA_Matricule.text().trimmed()] += line.HU_ValeurCumul;
    }
    constexpr int ofLeave[] = {510, 520, 525, 527};
    std::map<QString, double> leave;
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        if (std::ranges::count(ofLeave, line.HB_Rubrique.get()) != 0)
            paid[line.SA_Matricule.text().trimmed()] -= line.HB_Montant;
        if (line.HB_Rubrique == ofLeave[0])
            leave[line.SA_Matricule.text().trimmed()] += line.HB_Montant;
    }
    for (std::size_t rank = 0; rank < lives.size(); ++rank) {
        const QString& him = employees[rank].matricule;
        const std::string remarks = employees[rank].remarques.join('\n').toStdString();
        // A payslip without his clock had a mean, to a hundredth of an hour.
        const double rounding = lives[rank].lateMonth != 0 ? lives[rank].price / 50 : 0.05;
        EXPECT_NEAR(paid[him], due(lives[rank]), rounding) << textOf(lives[rank]) << '\n'
                                                           << remarks;
        EXPECT_GE(leave[him], leaveDue(lives[rank]) - rounding) << textOf(lives[rank]);
        EXPECT_EQ(remarks.find("doivent comprendre celles des jours fériés"), std::string::npos)
            << textOf(lives[rank]);
    }
}

} // namespace
} // namespace ravo::law
