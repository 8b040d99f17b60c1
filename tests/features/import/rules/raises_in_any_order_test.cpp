// One salary history, told as it happened or in another order, in his record or by workbooks: what
// the payslips pay, with the arrears that the program names, is the same.
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/calendar.h"
#include "support/import/workbooks.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

constexpr int evenings = 31;

class RaisesInAnyOrder : public MonthTest {
protected:
    RaisesInAnyOrder()
    {
        EXPECT_TRUE(installImportFormats());
        EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
        constantIs("DIM_COMPTE", 1);
        constantIs("TX_DIMANCH", 20);
        const THorairesJour off, post{840, 840, 840, 840, 1260, 1260};
        createWeekPlanning(evenings, {off, off, post, post, post, post, post}, true);
    }

    double grossOf(const QString& matricule)
    {
        select(matricule);
        HistoriqueDePaie paie;
        const Periode jours{JourDepuisDate(1, 1, 2026), DateSansFin - 1};
        paie.readEarlier(*files().file<F_SAL>(), jours);
        return paie.cumul(Cumul::Brut, jours);
    }

    const QScopedValueRollback<CalculDuRappel> program{calculDuRappel(), rappelDeSalaire};
};

DayNumber on(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

struct Raise {
    double salary;
    DayNumber since;
    double hours = 151.67;
    bool corrects = false; // what he has since that day
};

void tellsByHand(const QString& matricule, const Raise& raise)
{
    editEmployee(
        matricule,
        [&](SaisieSalarie& saisie) {
            saisie.fiche.FP_Affectation_.DateEntree = raise.since;
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(raise.salary, Operand::Entered);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(raise.hours, Operand::Entered);
        },
        raise.corrects ? raise.since : DayNumber(0));
}

void tellsByWorkbook(const QString& matricule, const Raise& raise)
{
    importWorkbook("SALARIES",
                   QString("Matricule;Salaire;Horaire mensuel;Entrée dans le poste\n%1;%2;%3;%4\n")
                       .arg(matricule)
                       .arg(raise.salary)
                       .arg(raise.hours)
                       .arg(FormateDate(raise.since))
                       .replace('.', ','));
}

Geste isAway(const char* nature, Periode jours)
{
    return [=](const QString& matricule) { isAbsent(matricule, nature, jours, {}); };
}

Geste worksInTheEvening(DayNumber since)
{
    return edited([=](SaisieSalarie& saisie) {
        const QString planning = codeDuPlanning(evenings);
        EXPECT_TRUE(gardeSesSemainesAvant(saisie.lue, since, planning));
        saisie.fiche.FP_GHR_CodePAM = planning;
    });
}

TEST_F(RaisesInAnyOrder, PayTheSame)
{
    struct Told {
        int month;
        Raise raise;
    };
    struct Fact {
        int month;
        Geste tell;
    };
    const Fact ill{2, isAway("0110", {on(12, 2), on(9, 3)})},
        leave{3, isAway("0200", {on(9, 3), on(14, 3)})}, lateLeave{4, leave.tell},
        team{3, worksInTheEvening(on(1, 3))}, leaves{1, leavesOn(on(23, 1))},
        isBack{2, hireDateIs(on(2, 2))};
    const Raise smaller{2050, on(1, 3)}, better{2080, on(1, 2)}, midMonth{2080, on(16, 2)};
    const struct {
        const char* name;
        std::vector<Told> inTime, late;
        std::vector<Fact> facts = {};
    } lives[] = {
        {"a better one of before", {{2, better}}, {{3, smaller}, {4, better}}},
        {"half a year later", {{2, better}}, {{3, smaller}, {8, better}}},
        {"from mid-month", {{2, midMonth}}, {{3, smaller}, {5, midMonth}}},
        {"beside an illness", {{2, better}}, {{3, smaller}, {4, better}}, {ill}},
        {"beside leave", {{2, better}}, {{3, smaller}, {4, better}}, {leave}},
        {"beside leave that is told late", {{2, better}}, {{3, smaller}, {4, better}}, {lateLeave}},
        {"in another team", {{2, better}}, {{3, smaller}, {5, better}}, {team}},
        {"of somebody who came back",
         {{2, midMonth}},
         {{3, smaller}, {5, midMonth}},
         {leaves, isBack}},
        {"a smaller one of before, half a year later",
         {{2, {2020, on(1, 2)}}, {3, smaller}},
         {{3, smaller}, {8, {2020, on(1, 2)}}}},
        {"between two",
         {{2, better}, {3, {2100, on(1, 3)}}, {4, {2150, on(1, 4)}}},
         {{2, better}, {4, {2150, on(1, 4)}}, {5, {2100, on(1, 3)}}}},
        {"better than the second of two",
         {{2, better}, {3, {2200, on(1, 3)}}},
         {{2, better}, {4, {2150, on(1, 4)}}, {5, {2200, on(1, 3)}}}},
        {"taken back", {}, {{3, smaller}, {5, {2000, on(1, 3), 151.67, true}}}},
        {"of another amount",
         {{3, {2090, on(1, 3)}}},
         {{3, smaller}, {5, {2090, on(1, 3), 151.67, true}}}},
        {"two at once",
         {{2, better}, {3, {2120, on(16, 3)}}},
         {{3, smaller}, {4, better}, {4, {2120, on(16, 3)}}}},
        {"after other hours",
         {{2, {1450, on(1, 2), 104}}, {3, {1500, on(1, 3), 104}}},
         {{2, {1450, on(1, 2), 104}}, {5, {1500, on(1, 3), 104}}}},
        {"before other hours",
         {{2, better}, {3, {1450, on(1, 3), 104}}},
         {{3, {1400, on(1, 3), 104}}, {5, better}, {5, {1450, on(1, 3), 104}}}},
    };
    const auto forEach = [&](const auto& tell) {
        int numero = 1001;
        for (const auto& life : lives) {
            tell(life, QString::number(numero), QString::number(numero + 1),
                 QString::number(numero + 2));
            numero += 3;
        }
    };
    forEach([&](const auto&, const auto&... people) {
        for (const QString& matricule : {people...}) {
            hirePaid(matricule, 2000);
            hireDateIs(JourDepuisDate(1, 3, 2022))(matricule);
            select(matricule);
            fiche().FP_Conges_.ResteAPrendre = 20;
            save();
        }
    });
    constexpr int last = 9;
    for (int month = 1; month <= last; ++month) {
        forEach([&](const auto& life, const QString& inTime, const QString& byHand,
                    const QString& byWorkbook) {
            for (const Fact& fact : life.facts) {
                for (const QString& matricule : {inTime, byHand, byWorkbook}) {
                    if (fact.month == month)
                        fact.tell(matricule);
                }
            }
            for (const Told& told : life.inTime) {
                if (told.month == month)
                    tellsByHand(inTime, told.raise);
            }
            for (const Told& told : life.late) {
                if (told.month != month)
                    continue;
                tellsByHand(byHand, told.raise);
                tellsByWorkbook(byWorkbook, told.raise);
            }
        });
        payNamedArrears();
        runMonths(1);
    }
    forEach([&](const auto& life, const QString& inTime, const QString& byHand,
                const QString& byWorkbook) {
        constexpr double rounding = 0.05;
        EXPECT_NEAR(grossOf(byHand), grossOf(inTime), rounding) << life.name << ", by hand";
        EXPECT_NEAR(grossOf(byWorkbook), grossOf(inTime), rounding) << life.name << ", by workbook";
    });
}

} // namespace
} // namespace ravo::test
