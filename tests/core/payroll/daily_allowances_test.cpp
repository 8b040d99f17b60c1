// What an illness brings: the daily allowances of the Sécurité sociale, which the payslip
// estimates, and the part of the salary that the law has the employer keep, which its remark gives.
// The articles are counted here day by day.
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

constexpr auto him = "0001";
constexpr int absence = 410, kept = 420, allowances = 430, keptInPart = 435;
constexpr int net = 8200, netInPart = 8210;
constexpr int keptDays = 133, realOnes = 223; // cumuls
constexpr Element amount = Element::MontantSalarial;

DayNumber day(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

void has(std::initializer_list<int> items, const QString& matricule = him)
{
    enterPayslip(matricule, [=](BulletinEnSaisie& b) {
        for (const int item : items)
            EXPECT_TRUE(b.addRubrique(itemOf(item)));
    });
}

class Illness : public ::testing::Test, public MonthCompany {
protected:
    Illness() : MonthCompany(2026, 9) {}

    double paid(int item)
    {
        calculateAll();
        select(him);
        return value(item);
    }

    RecordedInteraction user;
};

struct Case {
    const char* nature;
    Periode jours;
    double salary, estimated;
};

TEST_F(Illness, ThePayslipEstimatesTheAllowancesOfASalaryThatIsKept)
{
    // The first two are worked out in the articles' own figures, by day: 42.74 after three days,
    // 67.53. An accident has 60 % of 85.47 for 28 days, then 79 %.
    const Case cases[] = {
        {"0110", {day(1, 9), day(30, 9)}, 2600, 27 * 42.74},
        {"0130", {day(1, 9), day(30, 9)}, 2600, 30 * 67.53},
        {"0120", {day(1, 9), day(30, 9)}, 2600, 28 * 51.28 + 2 * 67.52},
        {"0110", {day(10, 9), day(12, 9)}, 2600, 0},
        {"0110", {day(1, 9), day(30, 9)}, 6000, 27 * 42.97},
        {"0130", {day(1, 9), day(30, 9)}, 6000, 30 * 104.02},
        {"0120", {day(1, 9), day(28, 9)}, 20000, 28 * 240.49},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(QString("%1 %2").arg(each.nature).arg(each.salary).toStdString());
        const Transaction undone;
        hired(JourDepuisDate(1, 9, 2023), 5, each.salary)(him);
        isAbsent(him, each.nature, each.jours, std::nullopt);
        EXPECT_EQ(paid(allowances), 0) << "nobody keeps it";
        has({kept, allowances, net});
        EXPECT_NEAR(paid(allowances), each.estimated, 0.001);
        typed(allowances, amount, 900)(him);
        EXPECT_EQ(paid(allowances), 900);
    }
}

// The lines stay on his payslips, and the real amount may come with the next one.
TEST_F(Illness, TheRealAllowancesAreTypedAMonthLaterAsTheyAre)
{
    hired(JourDepuisDate(1, 9, 2023), 5, 2600)(him);
    isAbsent(him, "0110", {day(1, 9), day(10, 10)}, std::nullopt);
    has({kept, allowances, net});
    EXPECT_NEAR(paid(allowances), 27 * 42.74, 0.001);
    runMonths(1);
    EXPECT_NEAR(paid(kept), 2600 * 7 / 22.0, 0.01) << "whole, as in the month before";
    EXPECT_NEAR(paid(allowances), 10 * 42.74, 0.001);
    typed(realOnes, 1100)(him);
    EXPECT_NEAR(paid(allowances), 10 * 42.74 + 1100 - 27 * 42.74, 0.001);
    runMonths(1);
    EXPECT_EQ(paid(allowances), 0);
}

// A company whose agreement keeps the whole salary adds its lines when it likes.
TEST_F(Illness, TheLinesOfAWholeSalaryKeepItFromTheFirstStoppageOn)
{
    const QString before = "0002";
    for (const QString& who : {QString(him), before})
        hired(JourDepuisDate(1, 9, 2023), 5, 2600)(who);
    has({kept, allowances, net}, before);
    runMonths(1);
    for (const QString& who : {QString(him), before})
        isAbsent(who, "0110", {day(12, 10), day(25, 10)}, std::nullopt);
    has({kept, allowances, net});
    const double now = paid(kept);
    EXPECT_NEAR(now, 2600 * 10 / 22.0, 0.01);
    select(before);
    EXPECT_EQ(value(kept), now);
}

// A day of unpaid leave takes nothing from them, also when that month had overtime (article R433-6
// of the social security code).
TEST_F(Illness, AMonthWithADayAwayCountsWithItsOvertime)
{
    constexpr int overtime = 200;
    const QString away = "0002";
    for (const QString& who : {QString(him), away}) {
        hired(JourDepuisDate(1, 9, 2023), 5, 2600)(who);
        typed(overtime, Element::Nombre, 16)(who);
    }
    isAbsent(away, "0100", {day(15, 9), day(15, 9)}, std::nullopt);
    runMonths(1);
    for (const QString& who : {QString(him), away}) {
        isAbsent(who, "0120", {day(2, 10), day(25, 10)}, std::nullopt);
        has({kept, allowances, net}, who);
    }
    const double his = paid(allowances);
    EXPECT_GT(his, 24 * 51.28);
    select(away);
    EXPECT_NEAR(value(allowances), his, 0.001);
}

// The months before the first payslip are those of its contract, whatever he earns later.
TEST_F(Illness, ARaiseDuringAStoppageChangesNoAllowance)
{
    hired(JourDepuisDate(1, 9, 2023), 5, 1900)(him);
    isAbsent(him, "0130", {day(9, 9), day(30, 11)}, std::nullopt);
    has({kept, allowances, net});
    const double daily = paid(allowances) / 22;
    runMonths(1);
    salaryIs(2100)(him);
    typed(kept, amount, 1900)(him);
    EXPECT_NEAR(paid(allowances), 31 * daily, 0.001);
}

// Each month's real amount comes with the next payslip: in the end he had them all, and no more.
// His company took this over after his hiring.
TEST_F(Illness, EachMonthOfRealAllowancesIsSettledOnce)
{
    const double real[] = {1100, 1300, 1350};
    hired(JourDepuisDate(1, 9, 2023), 5, 2600)(him);
    isAbsent(him, "0110", {day(1, 9), day(30, 11)}, std::nullopt);
    has({kept, allowances, net});
    double total = paid(allowances);
    for (const double month : real) {
        runMonths(1);
        typed(realOnes, month)(him);
        if (month != real[2])
            typed(kept, amount, 2600)(him);
        if (month == real[1]) {
            typed(allowances, amount, 1200)(him);
            EXPECT_THAT(remarksOfAll().toStdString(), ::testing::HasSubstr("rendez-le au calcul"));
            enterPayslip(
                him, [](BulletinEnSaisie& b) { b.enter(itemOf(allowances), amount, Operand()); });
            EXPECT_FALSE(remarksOfAll().contains("rendez-le au calcul"));
        }
        total += paid(allowances);
    }
    EXPECT_NEAR(total, 1100 + 1300 + 1350, 0.001);
}

// The months of a stoppage, as articles D1226-1 to D1226-3 count its days.
struct Due {
    int days = 0;
    double salary = 0, benefits = 0;
};

Due dueIn(int month, DayNumber first, int length, int years, double wage)
{
    const int ofEach = years < 1 ? 0 : years < 6 ? 30 : years < 11 ? 40 : 50;
    const DayNumber start = day(1, month);
    int workdays = 0;
    double share = 0;
    Due due;
    for (DayNumber each = start; each <= DonneFinDeMois(start); each = addDays(each, 1)) {
        const int weekday = JourDeLaSemaine(each);
        const bool isWorked = weekday != Samedi && weekday != Dimanche;
        workdays += isWorked;
        const int rank = daysBetween(first, each) - 7; // after a week
        if (rank < 0 || rank >= 2 * ofEach || daysBetween(first, each) >= length)
            continue;
        ++due.days;
        share += isWorked ? (rank < ofEach ? 0.9 : 2 / 3.0) : 0;
    }
    due.salary = ArrondiDecimales(2, wage * share / workdays);
    due.benefits = due.days * ArrondiDecimales(2, std::min(wage, 2613.83) * 3 / 91.25 / 2);
    return due;
}

std::vector<double> amountsIn(const QString& remark)
{
    static const QRegularExpression number("(\\d[\\d\\s\\x{a0}\\x{202f}]*,\\d\\d)");
    std::vector<double> amounts;
    for (auto found = number.globalMatch(remark); found.hasNext();) {
        QString text = found.next().captured(1);
        text.remove(QRegularExpression("[\\s\\x{a0}\\x{202f}]"));
        amounts.push_back(text.replace(',', '.').toDouble());
    }
    return amounts;
}

class KeptByLaw : public Illness,
                  public ::testing::WithParamInterface<std::tuple<int, int, bool>> {};

// With and without allowances that the employer advances, and half of them of a part-timer.
TEST_P(KeptByLaw, TheRemarkGivesWhatTheArticlesSay)
{
    const auto [length, years, isPartTime] = GetParam();
    const double wage = isPartTime ? 1300 : 2600;
    const DayNumber first = day(14, 9);
    hired(years == 0 ? day(1, 3) : JourDepuisDate(1, 3, 2026 - years), 5, wage)(him);
    if (isPartTime)
        hoursAre(75.83, wage)(him);
    isAbsent(him, "0110", {first, addDays(first, length - 1)}, std::nullopt);
    for (int month = 9; day(1, month) < addDays(first, length); ++month) {
        SCOPED_TRACE(month);
        const Due due = dueIn(month, first, length, years, wage);
        const QStringList remarks =
            remarksOfAll().split('\n').filter("sans « Maintien de salaire »");
        if (due.salary - due.benefits <= 0) {
            EXPECT_EQ(remarks.join('|').toStdString(), "");
            runMonths(1);
            continue;
        }
        ASSERT_EQ(remarks.size(), 1);
        const std::vector<double> said = amountsIn(remarks.front());
        ASSERT_EQ(said.size(), 3u) << remarks.front().toStdString();
        EXPECT_NEAR(said[0], due.salary - due.benefits, 0.011);
        EXPECT_NEAR(said[1], due.salary, 0.011);
        EXPECT_NEAR(said[2], due.benefits, 0.001);
        EXPECT_TRUE(
            remarks.front().contains(QString("et %1 dans « Jours maintenus »").arg(due.days)));

        const double without = cumul(Cumul::Brut);
        typed(keptDays, due.days)(him);
        typed(kept, amount, said[0])(him);
        calculateAll();
        select(him);
        const double paidToHim = cumul(Cumul::Brut);
        has({keptInPart, netInPart});
        typed(kept, amount, said[1])(him);
        EXPECT_NEAR(paid(keptInPart), said[2], 0.001);
        EXPECT_NEAR(cumul(Cumul::Brut), paidToHim, 0.011) << without;
        EXPECT_FALSE(remarksOfAll().contains("Maintien de salaire"))
            << remarksOfAll().toStdString();
        enterPayslip(him, [](BulletinEnSaisie& b) {
            for (const int item : {keptInPart, netInPart})
                b.removeRubrique(itemOf(item));
        });
        typed(kept, amount, said[0])(him);
        runMonths(1);
    }
}

INSTANTIATE_TEST_SUITE_P(Articles, KeptByLaw,
                         ::testing::Combine(::testing::Values(3, 12, 45, 100),
                                            ::testing::Values(0, 3, 12), ::testing::Bool()));

// 2,009.09 are lost from the eighth day on.
TEST_F(Illness, AMonthOfItCostsTheEmployerWhatTheExampleOfTheLawSays)
{
    hired(JourDepuisDate(1, 9, 2023), 5, 2600)(him);
    isAbsent(him, "0110", {day(1, 9), day(30, 9)}, std::nullopt);
    EXPECT_TRUE(remarksOfAll().contains("demande 825,16 à l'employeur. "))
        << remarksOfAll().toStdString();
}

} // namespace
} // namespace ravo::test
