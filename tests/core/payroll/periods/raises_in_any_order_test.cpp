// One salary history, told as it happened or in another order: what the payslips pay, with the
// arrears that the program names, is the same.
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

class RaisesInAnyOrder : public ::testing::Test, public MonthCompany {
protected:
    RaisesInAnyOrder() : MonthCompany(2026, 1) {}

    double grossOf(const QString& matricule)
    {
        select(matricule);
        HistoriqueDePaie paie;
        const Periode jours{JourDepuisDate(1, 1, 2026), DateSansFin - 1};
        paie.readEarlier(*files().file<F_SAL>(), jours);
        return paie.cumul(Cumul::Brut, jours);
    }

    const QScopedValueRollback<CalculDuRappel> program{calculDuRappel(), rappelDeSalaire};
    RecordedInteraction user;
};

DayNumber on(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

Geste earns(double salaire, DayNumber depuis, double heures = 151.67)
{
    return edited([=](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = depuis;
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salaire, Operand::Entered);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(heures, Operand::Entered);
    });
}

// His post keeps its day.
Geste earnedSince(double salaire, DayNumber depuis)
{
    return edited(
        [=](SaisieSalarie& saisie) {
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salaire, Operand::Entered);
        },
        depuis);
}

Geste isAway(const char* nature, Periode jours)
{
    return [=](const QString& matricule) { isAbsent(matricule, nature, jours, {}); };
}

TEST_F(RaisesInAnyOrder, PayTheSame)
{
    struct Told {
        int month;
        Geste fact;
    };
    using Story = std::vector<Told>;
    const Told ill{2, isAway("0110", {on(12, 2), on(9, 3)})};
    const Told leave{3, isAway("0200", {on(9, 3), on(14, 3)})};
    const Told smaller{3, earns(2050, on(1, 3))}, better{2, earns(2080, on(1, 2))},
        betterLate{4, better.fact};
    const struct {
        const char* name;
        Story inTime, late;
    } lives[] = {
        {"a better one of before", {better}, {smaller, betterLate}},
        {"the same two months later", {better}, {smaller, {5, better.fact}}},
        {"the same half a year later", {better}, {smaller, {8, better.fact}}},
        {"a better one from mid-month",
         {{2, earns(2080, on(16, 2))}},
         {smaller, {4, earns(2080, on(16, 2))}}},
        {"beside an illness", {ill, better}, {ill, smaller, betterLate}},
        {"beside leave", {leave, better}, {leave, smaller, betterLate}},
        {"a smaller one of before, half a year later",
         {{2, earns(2020, on(1, 2))}, smaller},
         {smaller, {8, earns(2020, on(1, 2))}}},
        {"between two",
         {better, {3, earns(2100, on(1, 3))}, {4, earns(2150, on(1, 4))}},
         {better, {4, earns(2150, on(1, 4))}, {5, earns(2100, on(1, 3))}}},
        {"better than the second of two",
         {better, {3, earns(2200, on(1, 3))}},
         {better, {4, earns(2150, on(1, 4))}, {5, earns(2200, on(1, 3))}}},
        {"taken back", {}, {smaller, {5, earnedSince(2000, on(1, 3))}}},
        {"of another amount",
         {{3, earns(2090, on(1, 3))}},
         {smaller, {5, earnedSince(2090, on(1, 3))}}},
        {"two at once",
         {better, {3, earns(2120, on(16, 3))}},
         {smaller, betterLate, {4, earns(2120, on(16, 3))}}},
        {"after other hours",
         {{2, earns(1450, on(1, 2), 104)}, {3, earns(1500, on(1, 3), 104)}},
         {{2, earns(1450, on(1, 2), 104)}, {5, earns(1500, on(1, 3), 104)}}},
        {"before other hours",
         {better, {3, earns(1450, on(1, 3), 104)}},
         {{3, earns(1400, on(1, 3), 104)}, {5, better.fact}, {5, earns(1450, on(1, 3), 104)}}},
    };
    forEachPair(lives, [&](const auto&, const QString& inTime, const QString& late) {
        for (const QString& matricule : {inTime, late}) {
            hirePaid(matricule, 2000);
            hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
            select(matricule);
            fiche().FP_Conges_.ResteAPrendre = 20;
            save();
        }
    });
    constexpr int last = 9;
    for (int month = 1; month <= last; ++month) {
        const auto tell = [month](const Story& story, const QString& matricule) {
            for (const Told& told : story) {
                if (told.month == month)
                    told.fact(matricule);
            }
        };
        forEachPair(lives, [&](const auto& life, const QString& inTime, const QString& late) {
            tell(life.inTime, inTime);
            tell(life.late, late);
        });
        payNamedArrears();
        runMonths(1);
    }
    forEachPair(lives, [&](const auto& life, const QString& inTime, const QString& late) {
        constexpr double rounding = 0.03;
        EXPECT_NEAR(grossOf(late), grossOf(inTime), rounding) << life.name;
    });
}

} // namespace
} // namespace ravo::test
