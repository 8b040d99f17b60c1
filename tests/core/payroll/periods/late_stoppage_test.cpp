// A stoppage turns out to be another once its payslips are closed, and so does his salary of then.
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QScopedValueRollback>

namespace ravo::test {
namespace {

struct Stoppage {
    const char* nature;
    int first, last; // days from 1 February on
};

class LateStoppage : public MonthTest {
protected:
    static DayNumber on(int day) { return addDays(JourDepuisDate(1, 2, 2026), day - 1); }

    // In place of the one that he had, or as its prolongation.
    static Geste stops(const Stoppage& stoppage)
    {
        return [=](const QString& matricule) {
            onTime(matricule, [&](ContexteEvaluation& contexte) {
                F_ArretDeTravail arret;
                arret.SA_NumeroSal = contexte.salarie->SA_No_Salarie;
                arret.ARR_DateDeDebut = on(stoppage.first);
                for (const F_ArretDeTravail& known : records(openFile<F_ArretDeTravail>(), 1)) {
                    if (known.SA_NumeroSal != arret.SA_NumeroSal)
                        continue;
                    if (known.ARR_DateDeFin < on(stoppage.last)) {
                        arret.ARR_TypeDeFiche = Prolongation;
                        arret.ARR_DateDeDebutArretInitial = known.ARR_DateDeDebut;
                        arret.ARR_DateDeDebut = addDays(known.ARR_DateDeFin, 1);
                    } else {
                        arret = known;
                    }
                }
                arret.NE_CodeNature = stoppage.nature;
                arret.ARR_DateDeFin = on(stoppage.last);
                proposeJours(arret, contexte.donnees->nature(arret.NE_CodeNature));
                return saveArret(contexte, arret, {});
            });
        };
    }

    // On his payslip.
    static Geste isAway(const Stoppage& stoppage, std::optional<double> hours = {})
    {
        return [=](const QString& matricule) {
            isAbsent(matricule, stoppage.nature, {on(stoppage.first), on(stoppage.last)}, hours);
        };
    }

    // His gross and net pay, and the general reduction.
    std::array<double, 3> paidTo(const QString& matricule)
    {
        select(matricule);
        HistoriqueDePaie paie;
        const Periode jours{JourDepuisDate(1, 1, 2026), DateSansFin - 1};
        paie.readEarlier(*files().file<F_SAL>(), jours);
        return {paie.cumul(Cumul::Brut, jours), paie.cumul(Cumul::NetAPayer, jours),
                paie.rubrique(Rubrique::ReductionGenerale, int(Element::MontantPatronal), jours)};
    }
};

TEST_F(LateStoppage, HasTheSalaryThatARaiseLearntLateKeepsForIt)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    forgetDatesOfRates();
    constexpr std::array inPart{420, 435, 8210}, whole{420, 430, 8200};
    constexpr int march = 3, april = 4;
    const struct {
        const char* name;
        std::array<int, 3> lines;
        Stoppage told, fact;
        int put = march, raised = march; // the months in which the fact and the raise are learnt
        double givenBack = 0;            // of hours that were typed on his payslip
    } lives[] = {
        {"back earlier", inPart, {"0110", 4, 22}, {"0110", 4, 12}},
        {"the same with his whole salary", whole, {"0110", 4, 22}, {"0110", 4, 12}},
        {"back earlier, and raised later", whole, {"0110", 4, 22}, {"0110", 4, 12}, march, april},
        {"raised, and back earlier", inPart, {"0110", 4, 22}, {"0110", 4, 12}, april, march},
        {"prolonged", inPart, {"0110", 4, 12}, {"0110", 4, 22}},
        {"back in the month before", inPart, {"0110", 10, 40}, {"0110", 10, 24}, april, april},
        {"ill before the raise", inPart, {"0110", -10, 22}, {"0110", -10, 12}},
        {"an accident", whole, {"0120", 4, 22}, {"0120", 4, 12}},
        {"an accident, and no illness", inPart, {"0110", 4, 22}, {"0120", 4, 22}},
        {"hours given back", inPart, {"0110", 4, 22}, {"0110", 4, 12}, march, march, 42},
        {"of a whole salary", whole, {"0110", 4, 22}, {"0110", 4, 12}, march, march, 42},
        {"a maternity", whole, {"0130", 10, 40}, {"0130", 10, 37}, april, april},
    };
    const Geste raise = edited([](SaisieSalarie& saisie) {
        saisie.fiche.FP_Affectation_.DateEntree = on(1);
        saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2200, Operand::Entered);
    });
    const auto forEach = [&](const auto& tell) { forEachPair(lives, tell); };
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        for (const QString& matricule : {inTime, late}) {
            hirePaid(matricule, 2000);
            hireDateIs(JourDepuisDate(1, 3, 2019))(matricule);
            select(matricule);
            for (const int item : life.lines)
                line(item);
            save();
        }
    });
    for (int month = 1; month <= april; ++month) {
        forEach([&](const auto& life, const QString& inTime, const QString& late) {
            if (month == 2)
                raise(inTime);
            if (month == (life.told.first < 1 ? 1 : 2)) {
                const auto tells = life.givenBack == 0 ? stops : [](const Stoppage& stoppage) {
                    return isAway(stoppage);
                };
                tells(life.fact)(inTime);
                tells(life.told)(late);
            }
            if (month == life.put && life.givenBack == 0)
                stops(life.fact)(late);
            else if (month == life.put)
                isAway({life.fact.nature, life.fact.last + 1, life.told.last},
                       -life.givenBack)(late);
            if (month == life.raised)
                raise(late);
        });
        payNamedArrears();
        runMonths(1);
    }
    forEach([&](const auto& life, const QString& inTime, const QString& late) {
        constexpr double roundings = 0.1;
        const auto due = paidTo(inTime), paid = paidTo(late);
        for (std::size_t rank = 0; rank < due.size(); ++rank)
            EXPECT_NEAR(paid[rank], due[rank], roundings) << life.name << ", sum " << rank;
    });
}

// They follow the pay before it, as it was known then, whenever its certificates came.
TEST_F(LateStoppage, KeepsItsAllowancesWhateverARaiseChangesOfThePayBeforeIt)
{
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    const std::pair<QString, int> people[] = {{"10", 59}, {"11", 58}}; // until 31 or 30 March
    for (const auto& [matricule, last] : people) {
        hirePaid(matricule, 2450);
        hireDateIs(JourDepuisDate(1, 9, 2012))(matricule);
        select(matricule);
        for (const int item : {420, 435, 8210})
            line(item);
        save();
    }
    runMonths(2);
    for (const auto& [matricule, last] : people)
        stops({"0110", 30, last})(matricule);
    runMonths(1);
    for (const auto& [matricule, last] : people)
        stops({"0110", 30, 66})(matricule);
    runMonths(1);
    for (const auto& [matricule, last] : people)
        edited([](SaisieSalarie& saisie) {
            saisie.fiche.FP_Affectation_.DateEntree = JourDepuisDate(1, 1, 2026);
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(2500, Operand::Entered);
        })(matricule);
    const std::map<QString, double> named = payNamedArrears();
    ASSERT_EQ(named.size(), 2u);
    EXPECT_NEAR(named.at("11"), named.at("10"), 0.015);
}

} // namespace
} // namespace ravo::test
