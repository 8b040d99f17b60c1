// The months that another program paid are taken over with the few values that the guide asks for:
// who has them is paid as his twin, whose months were all calculated here.
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "law/life_text.h"
#include "law/paid_lives.h"

#include <gtest/gtest.h>
#include <map>
#include <set>

namespace ravo::law {
namespace {

// The cumuls that docs/guide/reprise.md asks for, and the one that the import works out.
const QStringList ofLastYear{"BRUT", "BRUT_CONGE", "H_TRAVAIL"};
const QStringList ofThisYear =
    ofLastYear + QStringList{"NET_IMPOS",  "NET_PAYER", "COT_SALAR", "COT_PATRON", "COUT_TOTAL",
                             "PLAFOND_SA", "H_PERIODE", "H_PAYEES",  "HS_PRIMES"};

QStringList without(const char* cumul)
{
    QStringList others = ofThisYear;
    others.removeOne(cumul);
    return others;
}

template <typename R, typename Forgotten>
void forget(const QString& matricule, const Forgotten& isForgotten)
{
    const auto lines = openFile<R>();
    for (const R& line : records(lines, 1)) {
        if (line.SA_Matricule.text() == matricule && isForgotten(line)) {
            EXPECT_TRUE(written(SDETRUIRE(lines)));
        }
    }
}

// A workbook may have one line for all these months, of their last day.
void addUp(const QString& matricule)
{
    std::map<int, double> sums;
    DayNumber first = 0, last = 0;
    const auto payslips = openFile<F_HAFF>();
    for (const F_HAFF& payslip : records(payslips, 1)) {
        if (payslip.SA_Matricule.text() != matricule)
            continue;
        first = first == 0 ? payslip.HA_DebutPaiement.get() : first;
        last = payslip.HA_Date;
    }
    const auto cumuls = openFile<F_HCUM>();
    for (const F_HCUM& month : records(cumuls, 1)) {
        if (month.SA_Matricule.text() == matricule)
            sums[month.HU_Constante] += month.HU_ValeurCumul;
    }
    forget<F_HCUM>(matricule, [=](const F_HCUM& month) { return month.HU_Date != last; });
    forget<F_HAFF>(matricule, [=](const F_HAFF& payslip) { return payslip.HA_Date != last; });
    for (const F_HCUM& month : records(cumuls, 1)) {
        if (month.SA_Matricule.text() != matricule)
            continue;
        cumuls->HU_ValeurCumul = sums[month.HU_Constante];
        EXPECT_TRUE(written(SMODIFIER(cumuls)));
    }
    for (const F_HAFF& payslip : records(payslips, 1)) {
        if (payslip.SA_Matricule.text() != matricule)
            continue;
        payslips->HA_DebutPaiement = first;
        EXPECT_TRUE(written(SMODIFIER(payslips)));
    }
}

// All his closed payslips become those of another program.
test::Geste takenOver(const QStringList& cumuls, bool withItems, bool asOneSum)
{
    return [=](const QString& matricule) {
        std::set<int> kept;
        const auto constants = openFile<F_CST>();
        for (const QString& code : cumuls) {
            BSEL_D_PoseCleConstante(*constants, code, 0);
            ASSERT_TRUE(found(SCHERCHER(constants, 1))) << code.toStdString();
            kept.insert(constants->CT_Operande1);
        }
        forget<F_HCUM>(matricule,
                       [&](const F_HCUM& line) { return !kept.contains(line.HU_Constante); });
        forget<F_HBNS>(matricule, [=](const F_HBNS&) { return !withItems; });
        forget<F_HCOT>(matricule, [=](const F_HCOT&) { return !withItems; });
        if (asOneSum)
            addUp(matricule);
        const auto payslips = openFile<F_HAFF>();
        for (const F_HAFF& payslip : records(payslips, 1)) {
            if (payslip.SA_Matricule.text() != matricule)
                continue;
            payslips->HA_No_Cloture = 0;
            EXPECT_TRUE(written(SMODIFIER(payslips)));
        }
    };
}

struct TakenOver {
    Month opening; // the first that is paid here
    QStringList cumuls;
    bool withItems;
    const char* life;
    bool asOneSum = false;
};

// Each life twice: the second one's months before the opening are taken over.
TEST(TakenOverMonths, CountAsThoseThatWereCalculatedHere)
{
    constexpr Month january = 13, july = 7;
    const TakenOver all[] = {
        {january, ofLastYear, false,
         "permanent hourly 2026-01-01, pays 13 for 151.67, leave 2027-01-11 2027-01-16"},
        {january, ofLastYear, false,
         "permanent hourly 2026-01-01, pays 13 for 151.67, leave 2026-08-03 2026-08-22, "
         "leave 2026-12-21 2026-12-26, leave 2027-01-11 2027-01-16"},
        {january, ofLastYear, false,
         "permanent hourly 2026-01-01, pays 13 for 86.67 week 0 0 0 0 6 7 7, hours 2 -30, "
         "hours 3 -40, hours 4 -40, hours 5 -40, hours 6 -40, hours 7 -40, hours 8 -40, "
         "hours 9 -40, hours 10 -40, hours 11 -40, hours 12 -40, leave 2027-01-11 2027-01-16"},
        {january, ofLastYear, false,
         "permanent hourly 2026-01-01, pays 13 for 151.67, left 2027-01-31 resignation"},
        {january, ofLastYear, false,
         "permanent hourly 2026-01-01, pays 13 for 151.67, leave 2026-08-03 2026-08-22, "
         "leave 2026-12-21 2026-12-26, leave 2027-01-11 2027-01-16",
         true},
        {january, ofLastYear, false,
         "permanent 2026-01-01, pays 2100 for 151.67, leave 2027-01-11 2027-01-16, "
         "left 2027-02-15 resignation"},
        {july, ofThisYear, true,
         "permanent hourly 2026-01-01, pays 13 for 151.67, leave 2026-07-06 2026-07-11, "
         "ill 2026-09-07 2026-09-11"},
        {july, ofThisYear, true,
         "permanent hourly 2026-01-01, pays 13 for 151.67, leave 2026-04-13 2026-04-18, "
         "leave 2026-08-03 2026-08-22, left 2026-10-31 resignation"},
        {july, ofThisYear, true,
         "permanent 2026-01-01, pays 2600 for 169, leave 2026-07-06 2026-07-11, hours 3 5, "
         "left 2026-10-31 dismissal"},
        {july, ofThisYear, true,
         "fixed 2026-01-01 2026-09-30, pays 2100 for 151.67, leave 2026-07-06 2026-07-11"},
        {july, ofThisYear, true,
         "fixed hourly 2026-01-01 2026-09-30, pays 13 for 86.67, commission 3 300, "
         "leave 2026-07-06 2026-07-11"},
        {july, ofThisYear, true,
         "permanent 2026-01-01, pays 2004 for 151.67, commission 1 600, commission 3 900, "
         "commission 6 600, leave 2026-07-06 2026-07-11, left 2026-09-30 resignation"},
        {july, ofThisYear, true,
         "permanent 2026-01-01, pays 1260 for 104, from 7 pays 3480 for 151.67, "
         "commission 4 630, commission 6 850, leave 2026-08-05 2026-08-16, "
         "left 2026-10-31 resignation"},
        {july, ofThisYear, true,
         "permanent 2026-01-01, pays 1260 for 104, from 7 pays 3480 for 151.67, "
         "commission 4 630, commission 6 850, leave 2026-07-06 2026-07-11",
         true},
        {july, without("H_TRAVAIL"), true,
         "permanent hourly 2026-01-01, pays 13 for 151.67, leave 2026-07-06 2026-07-11, "
         "hours 2 10, hours 5 10, ill 2026-09-07 2026-09-11, left 2026-10-31 resignation"},
        {july, without("H_PERIODE"), true,
         "permanent hourly 2026-01-01, pays 13 for 151.67, leave 2026-07-06 2026-07-11, "
         "hours 2 10, hours 5 10, ill 2026-09-07 2026-09-11, left 2026-10-31 resignation"},
        {july, without("H_TRAVAIL"), true,
         "permanent hourly 2026-01-01, pays 13 for 60.67 week 0 0 0 0 0 7 7, "
         "leave 2026-07-06 2026-07-11, left 2026-10-31 resignation"},
    };
    std::vector<Life> lives;
    for (const TakenOver& each : all)
        lives.insert(lives.end(), 2, lifeOf(each.life));
    std::size_t told = 0;
    const std::vector<PaidLife> paid =
        pay(lives, {}, Told::ByHand, [&](const Life&, test::Recit& telling) {
            const TakenOver& its = all[told / 2];
            if (told++ % 2 == 1)
                telling.insert(telling.begin(),
                               {its.opening, takenOver(its.cumuls, its.withItems, its.asOneSum)});
        });
    for (std::size_t rank = 0; rank < std::size(all); ++rank) {
        SCOPED_TRACE(all[rank].life);
        for (Month month = all[rank].opening; month <= test::ToldLives::lastMonth; ++month) {
            SCOPED_TRACE(month);
            const Due &here = paid[2 * rank].payslips[month - 1],
                      &taken = paid[2 * rank + 1].payslips[month - 1];
            for (double Due::*part :
                 {&Due::salary, &Due::leave, &Due::untaken, &Due::endOfContract, &Due::extras,
                  &Due::employee, &Due::employer, &Due::reduction})
                EXPECT_NEAR(taken.*part, here.*part, 0.05);
        }
    }
}

} // namespace
} // namespace ravo::law
