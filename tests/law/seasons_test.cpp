// A summer of somebody who is paid by the hour and clocked, without a planning: what is learnt of
// it a month late, or after his last payslip, ends with the same pay as what is told in time.
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/week_grid.h"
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

// Of people whose numbers count from 0. It is undone with this.
class Season {
public:
    Season(const std::vector<Recit>& tellings, int months)
    {
        EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
        for (const Recit& telling : tellings)
            employees.push_back({QString::number(employees.size()), telling});
        company_.play(employees, months);
    }

    std::vector<Employe> employees;

private:
    ToldLives company_{2026, opening};
    const Transaction undone_;
};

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
    const Season season(tellings, 2);
    const std::vector<Employe>& employees = season.employees;
    std::vector<double> leave(employees.size());
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        if (line.HB_Rubrique == 520)
            leave[line.SA_Matricule.text().toInt()] += line.HB_Montant;
    }
    constexpr double ofAWeek = 6 / 5.0, days = 3, price = 13, hours = 8;
    for (const double his : leave)
        EXPECT_NEAR(his, days / ofAWeek * hours * price, 0.05);
}

// In Heures de la semaine.
Geste works(DayNumber day, double hours)
{
    return [=](const QString& matricule) {
        onTime(matricule, [=](ContexteEvaluation& contexte) {
            constexpr int hoursWorked = 1;
            GrilleHebdomadaire week(GrilleHebdomadaire::Reelle);
            week.load(contexte, day);
            week.enter(contexte, hoursWorked, daysBetween(week.semaine().debut, day), hours);
            return week.save(contexte);
        });
    };
}

Geste isAway(const char* nature, Periode days, std::optional<double> number = {})
{
    return [=](const QString& him) { isAbsent(him, nature, days, number); };
}

TEST(Seasons, EndTheSameWhenAnAbsenceIsCorrectedAfterTheLastPayslip)
{
    const Post usual{"35 hours", "SAISON", 151.67, {7, 7, 7, 7, 7}};
    constexpr int nine = 9 * 60, four = nine + 7 * 60;
    const struct {
        const char* name;
        const char* absence;
        Periode days, thought;
        std::vector<Geste> corrections;
    } lives[] = {
        {"ill for longer",
         "0110",
         {on(10, 8), on(21, 8)},
         {on(10, 8), on(14, 8)},
         {isAway("0110", {on(15, 8), on(21, 8)})}},
        {"worked on days of leave",
         "0200",
         {on(20, 8), on(21, 8)},
         {on(17, 8), on(21, 8)},
         {isAway("0200", {on(17, 8), on(19, 8)}, -3),
          clocked({{on(17, 8), nine, four}, {on(18, 8), nine, four}, {on(19, 8), nine, four}})}}};
    std::vector<Recit> tellings;
    for (const auto& life : lives) {
        for (const Periode& days : {life.days, life.thought})
            tellings.push_back(tellingOf(
                usual, {.name = life.name, .days = days, .absence = life.absence}, false));
        const int after = monthOf(summer.fin) + 1;
        tellings.back().push_back({after, furtherPayslip(true)});
        for (const Geste& correction : life.corrections)
            tellings.back().push_back({after, correction});
    }
    const Season season(tellings, monthOf(summer.fin) + 1);
    const std::vector<Employe>& employees = season.employees;
    std::vector<double> gross(employees.size());
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        if (line.HU_Constante == Cumul::Brut)
            gross[line.SA_Matricule.text().toInt()] += line.HU_ValeurCumul;
    }
    for (std::size_t inTime = 0; inTime < gross.size(); inTime += 2) {
        SCOPED_TRACE(lives[inTime / 2].name);
        EXPECT_GT(gross[inTime], 1000);
        EXPECT_NEAR(gross[inTime + 1], gross[inTime], 0.05);
    }
}

// A time sheet may be missing while those of others are there.
TEST(Seasons, NameTheWeeksThatNobodyToldAnythingOf)
{
    const Post usual{"35 hours", "SAISON", 151.67, {7, 7, 7, 7, 7}},
        longWeeks{"49 hours", "SAISON", 151.67, {10, 10, 10, 10, 9}},
        extra{"an extra", "USAGE", 151.67, {7, 7, 7, 7, 7}},
        someDays{"two days a week", "SAISON", 151.67, {0, 7, 0, 7}};
    const Periode july{on(1, 7), on(31, 7)}, last{on(27, 7), on(31, 7)};
    const struct {
        const char* name;
        const Post& post;
        std::vector<Geste> told = {};
        bool isNamed = false;
    } lives[] = {{"missing", usual, {}, true},
                 {"off", usual, {works(last.debut, 0)}},
                 {"ill", usual, {isAway("0110", last)}},
                 {"told since", usual, {works(on(29, 7), 7)}},
                 {"done in the others", longWeeks},
                 {"an extra", extra},
                 {"now and then", someDays}};
    std::vector<Recit> tellings{
        tellingOf(usual, {.name = "a colleague with all his sheets", .stay = july}, false)};
    for (const auto& life : lives) {
        // His clock lacks these days.
        Recit& telling = tellings.emplace_back(tellingOf(
            life.post, {.name = life.name, .days = last, .absence = "", .stay = july}, false));
        telling.pop_back();
        for (const Geste& geste : life.told)
            telling.push_back({monthOf(july.fin), geste});
    }
    const Season season(tellings, 2);
    const std::vector<Employe>& employees = season.employees;
    for (std::size_t him = 1; him < employees.size(); ++him) {
        SCOPED_TRACE(lives[him - 1].name);
        const QStringList named = employees[him].remarques.filter("27/07/2026");
        EXPECT_EQ(named.size(), lives[him - 1].isNamed)
            << employees[him].remarques.join("\n").toStdString();
    }
    EXPECT_TRUE(employees[0].remarques.filter("27/07/2026").isEmpty());
}

} // namespace
} // namespace ravo::test
