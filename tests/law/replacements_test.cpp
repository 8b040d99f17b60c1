// Who replaces somebody for some days, or comes as an extra, by the hour and without a planning, is
// paid what his time clock tells, with the overtime of each calendar week: within a month, over the
// end of one, and however his contract was prolonged.
#include "law/dice.h"
#include "law/drawn_people.h"

#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>

namespace ravo::law {
namespace {

using test::ClockedLine;
using test::Recit;

// `LeftEarlier`: a day earlier than his clock tells, which is learnt once all is paid.
// `ClockedLate`: what follows the first term comes a month later.
enum class Told { AtOnce, Prolonged, PaidThenProlonged, LeftEarlier, ClockedLate };

struct Replacement {
    Periode days;
    DayNumber firstTerm = 0; // before it was prolonged
    Told told = Told::AtOnce;
    double price = 0; // of an hour
    bool isExtra = false;
    std::vector<ClockedLine> shifts = {};
};

int monthOf(DayNumber day)
{
    return DateDepuisJour(day).mois;
}

// No month is whole: its mean would be due. Each week has some work: else it has that of his
// contract.
Replacement drawReplacement(std::uint64_t seed)
{
    constexpr int hour = 60, day = 24 * hour;
    Dice dice(seed);
    Replacement his{.price = dice.between(130, 200) / 10.0};
    his.days.debut = addDays(JourDepuisDate(2, 1, 2026), dice.between(0, 70));
    const DayNumber nextMonth = addDays(DonneFinDeMois(his.days.debut), 1);
    const DayNumber firstWhole =
        his.days.debut == DonneDebutDeMois(his.days.debut) ? his.days.debut : nextMonth;
    his.days.fin = std::min(addDays(his.days.debut, dice.between(1, 40)),
                            addDays(DonneFinDeMois(firstWhole), -1));
    his.firstTerm =
        addDays(his.days.debut, dice.between(0, daysBetween(his.days.debut, his.days.fin) - 1));
    his.told = Told(dice.between(0, 4));
    if (his.told == Told::LeftEarlier)
        his.firstTerm = std::max(addDays(his.days.fin, -dice.between(1, 14)), his.days.debut);
    for (const DayNumber date : joursDe(his.days)) {
        const bool isFirst = date <= addDays(his.days.debut, 1) || JourDeLaSemaine(date) == Lundi;
        const bool isNight = date != his.days.fin && date != his.firstTerm && dice.percent(20);
        const int start = isNight ? 21 * hour : dice.between(7, 9) * hour;
        const int length = dice.between(14, isNight ? 18 : 22) * hour / 2;
        if (isFirst || dice.percent(55))
            his.shifts.push_back({date, start, (start + length) % day});
    }
    his.isExtra = dice.percent(30);
    return his;
}

// With the premium of article L3121-36.
double due(const Replacement& his)
{
    constexpr double legal = 35, atAQuarter = 8;
    std::map<DayNumber, double> weeks;
    for (const auto& [date, start, end] : his.shifts) {
        if (his.told != Told::LeftEarlier || date <= his.firstTerm)
            weeks[DonneLundiDeLaSemaine(date)] +=
                (end - start + (end < start ? 24 * 60 : 0)) / 60.0;
    }
    double hours = 0;
    for (const auto& [monday, its] : weeks)
        hours += its + 0.25 * std::max(0.0, its - legal) +
                 0.25 * std::max(0.0, its - legal - atAQuarter);
    return hours * his.price;
}

Recit telling(const Replacement& his)
{
    const auto& [first, last] = his.days;
    const bool isProlonged = his.told == Told::Prolonged || his.told == Told::PaidThenProlonged;
    Recit recit{{monthOf(first), test::hired(first)},
                {monthOf(first), test::edited([=](SaisieSalarie& saisie) {
                     saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
                     saisie.valeurs.salaire.SalaireHoraire =
                         Operand::ofValue(his.price, Operand::Entered);
                     saisie.fiche.FP_GHR_CodePAM = "";
                     if (his.isExtra)
                         saisie.fiche.FP_Contrat_.Nature =
                             codeDeTableComplet(TypeTable::NatureContrat, "USAGE");
                 })},
                {monthOf(first), test::fixedTermUntil(isProlonged ? his.firstTerm : last)}};
    const auto clocksUntil = [&](DayNumber after, DayNumber end, int late = 0) {
        for (int month = monthOf(first); month <= monthOf(end); ++month) {
            std::vector<ClockedLine> lines;
            std::ranges::copy_if(his.shifts, std::back_inserter(lines), [=](const auto& shift) {
                return monthOf(shift.day) == month && shift.day > after && shift.day <= end;
            });
            if (!lines.empty())
                recit.push_back({month + late, test::clocked(lines)});
        }
    };
    const int prolonged = monthOf(addDays(his.firstTerm, 1));
    if (his.told == Told::PaidThenProlonged && prolonged == monthOf(his.firstTerm)) {
        clocksUntil(0, his.firstTerm);
        recit.push_back({prolonged, test::leavesOn(his.firstTerm, "FIN")});
        recit.push_back({prolonged, [](const QString& him) { test::closesAloneOn(him, 0); }});
        recit.push_back({prolonged, test::leavesOn(0)});
        recit.push_back({prolonged, test::fixedTermUntil(last)});
        clocksUntil(his.firstTerm, last);
    } else if (his.told == Told::ClockedLate) {
        clocksUntil(0, his.firstTerm);
        clocksUntil(his.firstTerm, last, 1);
    } else {
        if (isProlonged)
            recit.push_back({prolonged, test::fixedTermUntil(last)});
        clocksUntil(0, last);
    }
    recit.push_back({monthOf(last), test::leavesOn(last, "FIN")});
    if (his.told == Told::LeftEarlier)
        recit.push_back({monthOf(last) + 1, test::leavesOn(his.firstTerm, "FIN")});
    if (his.told == Told::LeftEarlier || his.told == Told::ClockedLate) {
        recit.push_back({monthOf(last) + 1, test::furtherPayslip(true)});
        recit.push_back({monthOf(last) + 2, test::furtherPayslip(false)});
    }
    return recit;
}

std::string textOf(const Replacement& his)
{
    QStringList shifts;
    for (const auto& [date, start, end] : his.shifts)
        shifts
            << QString("%1 from %2 to %3").arg(FormateDate(date)).arg(start / 60.0).arg(end / 60.0);
    return QString("%1-%2 for %3, first until %4 (way %5%6): %7")
        .arg(FormateDate(his.days.debut), FormateDate(his.days.fin))
        .arg(his.price)
        .arg(FormateDate(his.firstTerm))
        .arg(int(his.told))
        .arg(his.isExtra ? ", an extra" : "")
        .arg(shifts.join(", "))
        .toStdString();
}

// Those of these seeds differed once.
constexpr int kept[] = {113, 139, 1070, 1110, 3144, 4105, 5271};

TEST(DrawnReplacements, ArePaidTheHoursOfTheirClock)
{
    constexpr int usual = 25, months = 6;
    std::vector<Replacement> lives = drawPeople(drawReplacement, usual);
    std::ranges::transform(kept, std::back_inserter(lives), drawReplacement);
    std::vector<Recit> tellings;
    std::ranges::transform(lives, std::back_inserter(tellings), telling);
    std::vector<test::Employe> employees = employeesOf(tellings);
    test::ToldLives company;
    const Transaction undone;
    company.play(employees, months);
    constexpr int leave = 500; // and what ends his contract follow the pay of his hours
    std::map<QString, double> paid;
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        if (line.HB_Rubrique < leave)
            paid[line.SA_Matricule.text().trimmed()] += line.HB_Montant;
    }
    for (std::size_t rank = 0; rank < lives.size(); ++rank) {
        // A payslip without his clock had a part of a month, to a hundredth of an hour.
        const double rounding =
            lives[rank].told == Told::ClockedLate ? lives[rank].price / 100 : 0.05;
        EXPECT_NEAR(paid[employees[rank].matricule], due(lives[rank]), rounding)
            << textOf(lives[rank]) << '\n'
            << employees[rank].remarques.join('\n').toStdString();
    }
}

} // namespace
} // namespace ravo::law
