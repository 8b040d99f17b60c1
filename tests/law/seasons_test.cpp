// A summer of somebody who is paid by the hour and clocked, without a planning: what is learnt of
// it a month late, or after his last payslip, ends with the same pay as what is told in time.
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"
#include "support/payroll/told_lives.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace ravo::test {
namespace {

constexpr int opening = 6, lastMonth = 10; // 2026

DayNumber on(int day, int month)
{
    return JourDepuisDate(day, month, 2026);
}

int monthOf(DayNumber day)
{
    return DateDepuisJour(day).mois - opening + 1;
}

struct Post {
    const char* name;
    const char* contract;
    double hours;           // a month
    std::array<int, 7> day; // hours from Monday on
};

const Periode summer{on(8, 6), on(28, 8)}, september{on(7, 9), on(30, 9)};

struct Fact {
    const char* name;
    Periode days;
    const char* absence = nullptr; // without one, his clock lacks the day, or these hours of it
    int hours = 0;
    bool comesBack = false; // for September
    DayNumber left = 0;     // before the end of his contract
    bool isUntold = false;  // his clock has no hours, and nobody tells why
    Periode stay = summer;
};

Recit tellingOf(const Post& post, const Fact& fact, bool isLate)
{
    Recit recit;
    const auto tell = [&](DayNumber day, const Geste& geste, int later = 0) {
        recit.push_back({monthOf(day) + later, geste});
    };
    const auto ends = [&](Periode stay) {
        tell(stay.debut,
             edited([=](SaisieSalarie& s) { s.fiche.FP_Contrat_.DateFint = stay.fin; }));
        tell(stay.fin, leavesOn(stay.fin, "FIN"));
    };
    tell(fact.stay.debut, hired(fact.stay.debut, 0, 0));
    tell(fact.stay.debut, edited([=](SaisieSalarie& saisie) {
             saisie.fiche.FP_Contrat_.Nature =
                 codeDeTableComplet(TypeTable::NatureContrat, post.contract);
             saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
             saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(13, Operand::Entered);
             saisie.valeurs.salaire.HoraireBase = Operand::ofValue(post.hours, Operand::Entered);
         }));
    ends(fact.stay);
    if (fact.left != 0) {
        tell(fact.stay.fin, leavesOn(fact.left, "FIN"), isLate);
        tell(fact.stay.fin, furtherPayslip(isLate), isLate);
    }
    if (fact.comesBack) {
        tell(september.debut, hireDateIs(september.debut));
        ends(september);
    }

    std::map<int, std::vector<ClockedLine>> files;
    std::vector<ClockedLine> corrected;
    const std::vector<DayNumber> holidays = joursFeries(2026);
    for (const DayNumber day : joursDe({fact.stay.debut, september.fin})) {
        const int hours = post.day[(JourDeLaSemaine(day) - Lundi + DaysInAWeek) % DaysInAWeek];
        const bool isHere =
            contient(fact.stay, day) || (fact.comesBack && contient(september, day));
        const bool isConcerned = contient(fact.days, day);
        if (!isHere || (fact.left != 0 && day > fact.left) || hours == 0 ||
            std::ranges::count(holidays, day) || (isConcerned && fact.absence))
            continue;
        constexpr int start = 9;
        const ClockedLine usual{day, start * 60, (start + hours) * 60};
        const ClockedLine his{day, usual.start, usual.end + (isConcerned ? fact.hours * 60 : 0)};
        if (isConcerned && isLate)
            corrected.push_back(his);
        if (!isConcerned || !isLate || fact.hours != 0)
            files[monthOf(day)].push_back(isLate ? usual : his);
    }
    for (const auto& [month, lines] : files)
        recit.push_back({month, clocked(lines)});
    if (fact.left != 0 || (isLate && fact.isUntold))
        return recit;
    if (isLate && !fact.comesBack && monthOf(fact.days.fin) == monthOf(fact.stay.fin))
        tell(fact.days.fin, furtherPayslip(true), 1);
    if (fact.absence)
        tell(
            fact.days.fin, [=](const QString& him) { isAbsent(him, fact.absence, fact.days, {}); },
            isLate);
    else if (isLate)
        tell(fact.days.fin, clocked(corrected), 1);
    return recit;
}

TEST(Seasons, ArePaidTheSameWheneverTheyAreTold)
{
    const Post usual{"35 hours", "SAISON", 151.67, {7, 7, 7, 7, 7}},
        longer{"40 hours for 35", "SAISON", 151.67, {8, 8, 8, 8, 8}},
        hotel{"39 hours", "SAISON", 169, {8, 8, 8, 8, 7}},
        weekends{"39 hours with weekends", "SAISON", 169, {0, 0, 8, 8, 8, 8, 7}},
        replacement{"a replacement", "CDD", 151.67, {7, 7, 7, 7, 7}};
    const Periode inJune{on(17, 6), on(17, 6)}, lastOfJuly{on(31, 7), on(31, 7)},
        atTheEnd{on(12, 8), on(14, 8)}, itsWeekAfter{on(21, 8), on(21, 8)};
    const struct {
        const Post& post;
        Fact fact;
    } lives[] = {{usual, {"away at the end", atTheEnd, "0100"}},
                 {usual, {"injured at the end", atTheEnd, "0120"}},
                 {usual, {"left before", {}, nullptr, 0, false, on(14, 8)}},
                 {longer, {"away untold", atTheEnd, "0100", 0, false, 0, true}},
                 {longer, {"a forgotten day", inJune}},
                 {longer, {"the last one of a month", lastOfJuly}},
                 {hotel, {"away for a day", inJune, "0100"}},
                 {hotel, {"away at the end", atTheEnd, "0100"}},
                 {weekends, {"two more hours", itsWeekAfter, nullptr, 2}},
                 {replacement, {"forgotten until he is back", itsWeekAfter, nullptr, 0, true}},
                 {replacement, {"away until he is back", atTheEnd, "0100", 0, true}},
                 {usual, {"injured until he is back", atTheEnd, "0120", 0, true}},
                 {longer, {"forgotten until he is back", atTheEnd, nullptr, 0, true}}};
    ToldLives company(2026, opening);
    const Transaction undone;
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    std::vector<Recit> tellings;
    for (const auto& [post, fact] : lives) {
        for (const bool isLate : {false, true})
            tellings.push_back(tellingOf(post, fact, isLate));
    }
    std::vector<Employe> employees;
    for (const Recit& telling : tellings)
        employees.push_back(
            {QString::number(employees.size() + 1).rightJustified(4, '0'), telling});
    company.play(employees, lastMonth - opening + 1);

    std::vector<double> gross(employees.size()), leave(employees.size());
    const auto rankOf = [](const auto& line) { return line.SA_Matricule.text().toInt() - 1; };
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        if (line.HU_Constante == Cumul::Brut)
            gross[rankOf(line)] += line.HU_ValeurCumul;
    }
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        if (line.HB_Rubrique == 520 || line.HB_Rubrique == 527)
            leave[rankOf(line)] += line.HB_Montant;
    }
    std::size_t inTime = 0;
    for (const auto& [post, fact] : lives) {
        SCOPED_TRACE(std::string(post.name) + ", " + fact.name);
        const std::size_t late = inTime + 1;
        constexpr double ofRounding = 0.05;
        EXPECT_GT(gross[inTime], 1000);
        EXPECT_NEAR(gross[late] - leave[late], gross[inTime] - leave[inTime], ofRounding);
        // The indemnity for the end of a contract is in its leave, and the next one's has the rest.
        constexpr double ofTheIndemnity = 3;
        EXPECT_NEAR(leave[late], leave[inTime], fact.comesBack ? ofTheIndemnity : ofRounding);
        inTime += 2;
    }
}

TEST(Seasons, HaveLeaveAtThePriceOfTheirHoursThoughNoMonthIsWithoutAbsence)
{
    const Post clocked{"40 hours for 35", "SAISON", 151.67, {8, 8, 8, 8, 8}},
        typedOnes{"the same, typed", "SAISON", 151.67, {}};
    const Periode july{on(1, 7), on(31, 7)}, aDay{on(15, 7), on(15, 7)};
    std::vector<Recit> tellings;
    for (const Post* post : {&clocked, &typedOnes}) {
        for (const bool isAway : {false, true}) {
            Fact fact{"there"};
            fact.stay = july;
            if (isAway)
                fact = {.name = "away", .days = aDay, .absence = "0100", .stay = july};
            tellings.push_back(tellingOf(*post, fact, false));
            if (post == &typedOnes)
                tellings.back().push_back(
                    {monthOf(july.fin), typed(Cumul::HeuresPeriode, isAway ? 176 : 184)});
        }
    }
    ToldLives company(2026, opening);
    const Transaction undone;
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    std::vector<Employe> employees;
    for (const Recit& telling : tellings)
        employees.push_back({QString::number(employees.size()), telling});
    company.play(employees, 2);
    std::vector<double> leave(employees.size());
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        if (line.HB_Rubrique == 520)
            leave[line.SA_Matricule.text().toInt()] += line.HB_Montant;
    }
    constexpr double ofAWeek = 6 / 5.0, days = 3, price = 13, hours = 8;
    for (const double his : leave)
        EXPECT_NEAR(his, days / ofAWeek * hours * price, 0.05);
}

} // namespace
} // namespace ravo::test
