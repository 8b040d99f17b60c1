// Whoever is paid by the hour, has no planning and types the total of his clock has the same pay in
// all, whether his hours and his contract are known in time or once their month is closed. No
// remark asks him to take any of it back.
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"
#include "support/payroll/told_lives.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <gtest/gtest.h>

namespace ravo::test {
namespace {

constexpr int opening = 2, lastMonth = 7; // 2026
constexpr int february = 2, march = 3, april = 4, may = 5, june = 6;
constexpr int complementaires = 92;
constexpr double price = 13, perDay = 3, contract = 65; // 15 hours a week

DayNumber on(int day, int month)
{
    return JourDepuisDate(day, month, 2026);
}

int rankOf(int month)
{
    return month - opening + 1;
}

// The bridge after Ascension is given.
bool isBridge(DayNumber day)
{
    return day == on(15, may);
}

struct Life {
    std::vector<std::pair<DayNumber, double>> clocked; // of these days, beyond the usual hours
    int told = 0;                                      // the month in which they are
    int apart = 0;                                     // in which they are typed as extra hours
    struct {
        DayNumber since = 0;
        double price = 0, hours = contract;
        int told = 0;
        double arrears = 0; // that the calculation names
    } raise = {};
};

ClockedLine lineOf(DayNumber day, double hours)
{
    constexpr int start = 12, minutes = 60;
    return {day, start * minutes, start * minutes + int(std::lround(hours * minutes))};
}

Geste hiredByTheHour(DayNumber since, double hours)
{
    return [=](const QString& him) {
        hired(since, 0, 0)(him);
        editEmployee(him, [=](SaisieSalarie& saisie) {
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(price, Operand::Entered);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(hours, Operand::Entered);
            saisie.proposeExercice(saisie.valeurs.salaire.HoraireBase);
        });
    };
}

bool isWorked(DayNumber day)
{
    static const std::vector<DayNumber> holidays = joursFeries(2026);
    return JourDeLaSemaine(day) != Samedi && JourDeLaSemaine(day) != Dimanche &&
           std::ranges::count(holidays, day) == 0 && !isBridge(day);
}

Recit tellingOf(const Life& life)
{
    Recit recit{{1, hiredByTheHour(JourDepuisDate(1, 3, 2021), contract)}};
    double beyond = 0;
    std::vector<ClockedLine> corrected;
    for (int month = opening; month <= lastMonth; ++month) {
        double total = 0;
        std::vector<ClockedLine> lines;
        for (const DayNumber day : joursDe({on(1, month), DonneFinDeMois(on(1, month))})) {
            double more = 0;
            for (const auto& [his, hours] : life.clocked)
                more += his == day ? hours : 0;
            const double known = perDay + (life.told > month ? 0 : more);
            const bool isWeekend =
                JourDeLaSemaine(day) == Samedi || JourDeLaSemaine(day) == Dimanche;
            total += isWeekend ? 0 : life.apart != 0 ? perDay : known;
            beyond += more;
            if (isWorked(day))
                lines.push_back(lineOf(day, known));
            if (more != 0 && life.told > month)
                corrected.push_back(lineOf(day, perDay + more));
        }
        recit.push_back({rankOf(month), clocked(lines)});
        recit.push_back({rankOf(month), typed(Cumul::HeuresPeriode, total)});
    }
    if (!corrected.empty())
        recit.push_back({rankOf(life.told), clocked(corrected)});
    if (life.apart != 0)
        recit.push_back({rankOf(life.apart), typed(complementaires, beyond)});
    if (const auto raise = life.raise; raise.since != 0) {
        recit.push_back({rankOf(raise.told), edited([=](SaisieSalarie& saisie) {
                             ValeursSalaire& salary = saisie.valeurs.salaire;
                             salary.SalaireHoraire =
                                 Operand::ofValue(price + raise.price, Operand::Entered);
                             salary.HoraireBase = Operand::ofValue(raise.hours, Operand::Entered);
                             saisie.proposeExercice(salary.HoraireBase);
                             saisie.fiche.FP_Affectation_.DateEntree = raise.since;
                         })});
        if (raise.arrears != 0)
            recit.push_back(
                {rankOf(raise.told),
                 typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, raise.arrears),
                 apresLeCalcul});
    }
    return recit;
}

// Eight hours a day for a contract of 35 a week.
constexpr int bonus = 190;

Recit shortStay(Periode days, const char* nature, int told)
{
    constexpr double fullTime = 151.67, longDay = 8;
    std::vector<ClockedLine> lines;
    for (const DayNumber day : joursDe(days)) {
        if (isWorked(day))
            lines.push_back(lineOf(day, longDay));
    }
    Recit recit{
        {rankOf(told), hiredByTheHour(days.debut, fullTime)},
        {rankOf(told), edited([=](SaisieSalarie& saisie) {
             saisie.fiche.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, nature);
             saisie.fiche.FP_Contrat_.DateFint = days.fin;
         })},
        {rankOf(told), clocked(lines)},
        {rankOf(std::max(told, int(DateDepuisJour(days.fin).mois))), leavesOn(days.fin, "FIN")}};
    if (told > DateDepuisJour(days.fin).mois) {
        recit.push_back({rankOf(told), furtherPayslip(true)});
        recit.push_back({rankOf(told),
                         [=](const QString& him) { // as the calculation asks
                             periodIs(days)(him);
                             closesAloneOn(him, 0);
                         },
                         apresLeCalcul});
    }
    return recit;
}

// Whose harvest is weighed in that month.
Recit pickerWithABonus(int told)
{
    constexpr double arrears = 26.79; // of five hours, for 150 in 35
    Recit recit = shortStay({on(16, march), on(20, march)}, "SAISON", march);
    recit.push_back({rankOf(told), typed(bonus, Element::MontantSalarial, 150)});
    if (told != march) {
        recit.push_back({rankOf(told), furtherPayslip(true)});
        recit.push_back({rankOf(told),
                         typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, arrears),
                         apresLeCalcul});
    }
    return recit;
}

TEST(LateHours, ArePaidAsThoseThatWereToldInTime)
{
    constexpr double fullTime = 86.67;
    std::vector<std::pair<DayNumber, double>> anHourADay;
    for (const DayNumber day : joursDe({on(16, march), on(31, lastMonth)})) {
        if (isWorked(day))
            anHourADay.emplace_back(day, 1);
    }
    const struct {
        const char* name;
        Recit inTime, late;
        const char* unsaid = "";
        const char* said = "";
    } lives[] = {
        {"extra hours in a week that ends on the 1st",
         tellingOf({{{on(26, february), 1.5}}, february, march}),
         tellingOf({{{on(26, february), 1.5}}, march, march})},
        {"extra hours left out of the total of the month before",
         tellingOf({{{on(31, march), 2}}, march, march}),
         tellingOf({{{on(31, march), 2}}, march, april}), "ôtez-les-en"},
        {"an hour more beside a bridge that was paid", tellingOf({{{on(28, may), 1}}, may}),
         tellingOf({{{on(28, may), 1}}, june})},
        {"a longer contract with its hours",
         tellingOf({anHourADay, march, 0, {on(16, march), 0, fullTime, march}}),
         tellingOf({anHourADay, april, 0, {on(16, march), 0, fullTime, april}}),
         "Rappel de salaire"},
        {"a raise, with hours that he didn't work",
         tellingOf({{{on(12, march), -2}}, march, 0, {on(1, march), 0.5, contract, march}}),
         tellingOf({{{on(12, march), -2}}, april, 0, {on(1, march), 0.5, contract, april, 33}}), "",
         "tapez 33,00 sur « Rappel de salaire »"},
        {"hours that he didn't work, before a raise",
         tellingOf({{{on(12, may), -2}}, may, 0, {on(1, june), 2, contract, june}}),
         tellingOf({{{on(12, may), -2}}, june, 0, {on(1, june), 2, contract, june}})},
        {"a forgotten week of overtime", shortStay({on(16, march), on(20, march)}, "CDD", march),
         shortStay({on(16, march), on(20, march)}, "CDD", april)},
        {"a bonus for paid overtime", pickerWithABonus(march), pickerWithABonus(april), "",
         "tapez 26,79 sur « Rappel de salaire »"},
        {"four weeks over 1 June", shortStay({on(2, june), on(29, june)}, "SAISON", june),
         shortStay({on(26, may), on(22, june)}, "SAISON", may)},
    };
    std::vector<Employe> employees;
    for (const auto& life : lives) {
        for (const Recit* telling : {&life.inTime, &life.late})
            employees.push_back(
                {QString::number(employees.size() + 1).rightJustified(4, '0'), *telling});
    }
    const QScopedValueRollback named(calculDuRappel(), CalculDuRappel(rappelDeSalaire));
    ToldLives company(2026, opening);
    const Transaction undone;
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    EXPECT_TRUE(GHRCAL_MarqueJour(openFile<F_GHRCAL>(), 0, on(15, may), JourFerme));
    company.play(employees, lastMonth - opening + 1);
    std::vector<double> gross(employees.size());
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        if (line.HU_Constante == Cumul::Brut)
            gross[line.SA_Matricule.text().toInt() - 1] += line.HU_ValeurCumul;
    }
    constexpr double ofRounding = 0.03;
    for (std::size_t rank = 0; rank < std::size(lives); ++rank) {
        const auto& life = lives[rank];
        SCOPED_TRACE(life.name);
        EXPECT_GT(gross[2 * rank], 0);
        EXPECT_NEAR(gross[2 * rank + 1], gross[2 * rank], ofRounding);
        const QString remarks = employees[2 * rank + 1].remarques.join('\n');
        EXPECT_TRUE(remarks.contains(life.said)) << remarks.toStdString();
        EXPECT_FALSE(*life.unsaid != 0 && remarks.contains(life.unsaid)) << remarks.toStdString();
    }
}

} // namespace
} // namespace ravo::test
