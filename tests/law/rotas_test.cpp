// Drawn rotas are paid what the law owes (rotas.h). By hand:
//     RAVO_SEED=7 test_law       draws others
//     RAVO_LIVES=100 test_law    draws so many of each kind
#include "core/datamodel/company/company.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/time_generation.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"
#include "law/rotas.h"
#include "support/payroll/told_lives.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numeric>
#include <set>

namespace ravo::law {
namespace {

using test::Recit;

Opening opening{2027, 2};
constexpr int months = 4;
Periode allMonths()
{
    return {opening.firstDay(1), addDays(opening.firstDay(months + 1), -1)};
}

// Each week of a rota has its model; the planning has the number of the first.
int planningOf(std::size_t rota, const std::vector<Rota>& rotas)
{
    constexpr int firstModel = 10;
    return std::accumulate(
        rotas.begin(), rotas.begin() + std::ptrdiff_t(rota), firstModel,
        [](int next, const Rota& each) { return next + int(each.weeks.size()); });
}

void createPlannings(const std::vector<Rota>& rotas)
{
    for (const int weeks : {2, 3, 4, 5, 6, 10})
        countOvertimeTogether(weeks);
    for (std::size_t rank = 0; rank < rotas.size(); ++rank) {
        const Rota& rota = rotas[rank];
        std::vector<int> models;
        for (const ShiftWeek& week : rota.weeks) {
            models.push_back(planningOf(rank, rotas) + int(models.size()));
            createWeek(models.back(), QString("rota %1").arg(rank), rota.onHolidays, week,
                       [&](Shift shift) { return rota.pauseOf(shift); });
        }
        if (models.size() > 1)
            takeTurns(models.front(), models);
        if (rota.together > 1)
            countsTogether(models.front(), rota.together);
    }
}

void generatesPlanning(const QString& matricule)
{
    test::onTime(matricule, [](ContexteEvaluation& contexte) {
        const Periode month = SocieteCourante->DonnePAI().DonneMoisDePaie();
        GHR_GenereEtValoriseTemps(contexte, {.periode = month, .automatique = true});
        return true;
    });
}

void countsOvertime(const QString& matricule)
{
    test::onTime(matricule, [](ContexteEvaluation& contexte) {
        const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, *contexte.fiche);
        GHR_TraiteHSSalarie(contexte, groupe, periodeDesHeuresSup(*contexte.fiche, groupe, 0));
        return true;
    });
}

Recit tellingOf(const RotaLife& life, const std::vector<Rota>& rotas)
{
    const Rota rota = rotaOf(life, rotas);
    const QString planning = codeDuPlanning(planningOf(life.rota, rotas));
    Recit recit;
    const int first = opening.monthOf(life.hired);
    const DayNumber end = life.left != 0 ? life.left : allMonths().fin;
    const bool isGoneLate = life.isToldLate && life.left != 0;
    const int last = opening.monthOf(end) + isGoneLate;
    recit.push_back({first, test::hired(life.hired, 0, life.salary)});
    recit.push_back({first, test::edited([=](SaisieSalarie& saisie) {
                         if (life.byTheHour) {
                             saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
                             saisie.valeurs.salaire.SalaireHoraire =
                                 Operand::ofValue(hourlyRate(life, rota), Operand::Entered);
                             saisie.fiche.FP_Contrat_.Nature =
                                 codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
                         }
                         saisie.valeurs.salaire.HoraireBase =
                             Operand::ofValue(rota.hours, Operand::Entered);
                         saisie.fiche.FP_GHR_CodePAM = planning;
                     })});
    if (const DayNumber joined = life.next.from; joined != 0)
        recit.push_back({opening.monthOf(joined) + life.isToldLate,
                         test::edited([=, other = codeDuPlanning(planningOf(
                                              life.next.rota, rotas))](SaisieSalarie& saisie) {
                             saisie.fiche.FP_Affectation_.DateEntree = joined;
                             EXPECT_TRUE(gardeSesSemainesAvant(saisie.lue, joined, other));
                             saisie.fiche.FP_GHR_CodePAM = other;
                         })});
    if (isGoneLate) {
        recit.push_back({last, test::leavesOn(life.left)});
        recit.push_back({last, test::furtherPayslip(true)});
        recit.push_back({last + 1, test::furtherPayslip(false)});
    }
    std::map<int, std::vector<test::ClockedLine>> files;
    const auto clock = [&](DayNumber day, Shift shift) {
        if (shift == off)
            return;
        auto& lines = files[opening.monthOf(day)];
        const Shift pause = rota.pauseOf(shift);
        if (pause != off)
            lines.push_back({day, shift.start, pause.start % MinutesInADay});
        lines.push_back({day, pause != off ? pause.end % MinutesInADay : shift.start, shift.end});
    };
    for (DayNumber day = life.hired; day <= end; day = addDays(day, 1)) {
        const auto fact = std::ranges::find_if(
            life.facts, [=](const Fact& each) { return contient(each.days, day); });
        if (fact == life.facts.end()) {
            if (life.clocked)
                clock(day, rota.plannedOn(day));
        } else if (fact->nature == clocked) {
            clock(day, fact->shift);
        } else if (life.clocked && fact->hours) {
            clock(day, earlier(rota.plannedOn(day), *fact->hours));
        }
    }
    for (int month = first; month <= last; ++month) {
        if (!life.clocked && life.isNoted)
            recit.push_back({month, generatesPlanning});
        if (const auto lines = files.find(month); lines != files.end())
            recit.push_back({month, test::clocked(lines->second)});
    }
    for (const Fact& fact : life.facts) {
        if (fact.nature != clocked)
            recit.push_back({opening.monthOf(fact.days.debut), [=](const QString& matricule) {
                                 test::isAbsent(matricule, fact.nature, fact.days, fact.hours);
                             }});
    }
    if (life.left != 0 && !isGoneLate)
        recit.push_back({last, test::leavesOn(life.left)});
    for (int month = first; month <= last && !life.clocked; ++month)
        recit.push_back({month, countsOvertime});
    return recit;
}

struct Paid {
    RotaPay pay;
    double gross = 0, leave = 0;
    std::map<int, double> items;
    QStringList remarks;
};

std::vector<Paid> paid(const std::vector<RotaLife>& lives, const std::vector<Rota>& rotas)
{
    test::ToldLives company(opening.year, opening.month);
    const Transaction undone;
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    for (const char* rate : {"TX_DIMANCH", "TX_FERIE", "TX_NUIT"})
        test::constantIs(rate, premium);
    for (const char* isCounted : {"DIM_COMPTE", "FER_COMPTE", "NUI_COMPTE"})
        test::constantIs(isCounted, 1);
    createPlannings(rotas);
    std::vector<Recit> tellings;
    for (const RotaLife& life : lives)
        tellings.push_back(tellingOf(life, rotas));
    std::vector<test::Employe> employees;
    for (const Recit& telling : tellings)
        employees.push_back(
            {QString::number(employees.size() + 1).rightJustified(6, '0'), telling});
    company.play(employees, months);
    std::vector<Paid> all(lives.size());
    const auto of = [&](const auto& line) -> Paid& {
        return all[line.SA_Matricule.text().toInt() - 1];
    };
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        if (line.HU_Constante == Cumul::Brut)
            of(line).gross += line.HU_ValeurCumul;
    }
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        if (line.HB_Rubrique >= 1000)
            continue;
        Paid& his = of(line);
        const double amount = line.HB_Montant;
        his.items[line.HB_Rubrique] += amount;
        switch (line.HB_Rubrique) {
        case 400:
        case 410:
            his.pay.salary -= amount;
            break;
        case 107:
            his.pay.ordinary += amount;
            break;
        case 195:
        case 200:
        case 210:
        case 220:
        case 230:
            his.pay.overtime += amount;
            break;
        case 306:
            his.pay.sundays += amount;
            break;
        case 307:
            his.pay.holidays += amount;
            break;
        case 308:
            his.pay.nights += amount;
            break;
        case 500:
            his.leave -= amount;
            break;
        case 510:
        case 520:
        case 527:
            his.leave += amount;
            break;
        case 104:
        case 105:
        case 106:
        case 111:
        case 416:
            break;
        default:
            his.pay.salary += amount;
        }
    }
    for (std::size_t rank = 0; rank < lives.size(); ++rank)
        all[rank].remarks = employees[rank].remarques;
    return all;
}

QString difference(const Paid& paid, const RotaPay& due)
{
    constexpr double ofRounding = 1;
    if (std::abs(paid.gross - paid.leave - due.total()) <
        ofRounding + due.total() / 10000 + due.mayBe)
        return {};
    QStringList parts;
    const auto compare = [&](const char* name, double his, double its) {
        if (std::abs(his - its) >= ofRounding / 2)
            parts << QString("%1 %2 for %3").arg(name).arg(his, 0, 'f', 2).arg(its, 0, 'f', 2);
    };
    compare("salary", paid.pay.salary, due.salary);
    compare("ordinary", paid.pay.ordinary, due.ordinary);
    compare("overtime", paid.pay.overtime, due.overtime);
    compare("sundays", paid.pay.sundays, due.sundays);
    compare("holidays", paid.pay.holidays, due.holidays);
    compare("nights", paid.pay.nights, due.nights);
    QStringList items;
    for (const auto& [item, amount] : paid.items)
        items << QString("%1: %2").arg(item).arg(amount);
    parts << "items " + items.join(" ");
    return QString("%1: %2")
        .arg(paid.gross - paid.leave - due.total(), 0, 'f', 2)
        .arg(parts.join(", "));
}

void compare(const std::vector<RotaLife>& lives, const std::vector<Rota>& rotas)
{
    const std::vector<Paid> all = paid(lives, rotas);
    for (std::size_t rank = 0; rank < lives.size(); ++rank) {
        const Rota rota = rotaOf(lives[rank], rotas);
        const QString text = difference(all[rank], dueFor(lives[rank], rota, allMonths()));
        if (!text.isEmpty())
            ADD_FAILURE() << textOf(lives[rank], rota).toStdString() << '\n'
                          << text.toStdString() << '\n'
                          << all[rank].remarks.join('\n').toStdString();
    }
}

TEST(Rotas, ArePaidWhatTheLawOwes)
{
    constexpr int usual = 40;
    constexpr Opening openings[] = {{2026, 3},  {2026, 6}, {2027, 2},
                                    {2026, 10}, {2026, 7}, {2026, 12}};
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    const int seed = qEnvironmentVariableIntValue("RAVO_SEED");
    opening = openings[seed % std::size(openings)];
    const std::vector<Rota> rotas = drawRotas(seed);
    std::vector<RotaLife> drawn;
    for (const Lives lives :
         {Lives::AsPlanned, Lives::OtherHours, Lives::Absences, Lives::Leave, Lives::TwoTeams}) {
        for (int rank = 0; rank < (count != 0 ? count : usual); ++rank)
            drawn.push_back(drawRotaLife(seed * 1000 + rank, rotas, allMonths(), lives));
    }
    compare(drawn, rotas);
}

// Another team, or a departure, costs the same once its month is closed. Empty when it does.
std::vector<QString> differencesWhenLate(std::vector<RotaLife> lives,
                                         const std::vector<Rota>& rotas)
{
    const std::size_t count = lives.size();
    for (std::size_t rank = 0; rank < count; ++rank) {
        lives.push_back(lives[rank]);
        lives.back().isToldLate = true;
    }
    const std::vector<Paid> all = paid(lives, rotas);
    std::vector<QString> texts(count);
    for (std::size_t rank = 0; rank < count; ++rank) {
        const Paid& inTime = all[rank];
        const Paid& late = all[count + rank];
        constexpr double ofRounding = 1;
        if (std::abs(late.gross - inTime.gross) < ofRounding + inTime.leave / 50)
            continue;
        QStringList items;
        std::map<int, double> both = inTime.items;
        both.insert(late.items.begin(), late.items.end());
        for (const auto& [item, unused] : both) {
            const double due = inTime.items.contains(item) ? inTime.items.at(item) : 0;
            const double his = late.items.contains(item) ? late.items.at(item) : 0;
            if (std::abs(his - due) > ofRounding / 2)
                items << QString("%1: %2 for %3").arg(item).arg(his).arg(due);
        }
        texts[rank] =
            QString("%1 more when it is told late: %2\n%3\n---\n%4")
                .arg(late.gross - inTime.gross, 0, 'f', 2)
                .arg(items.join(", "), inTime.remarks.join('\n'), late.remarks.join('\n'));
    }
    return texts;
}

std::vector<RotaLife> simpler(const RotaLife& life)
{
    std::vector<RotaLife> all;
    for (std::size_t fact = 0; fact < life.facts.size(); ++fact) {
        all.push_back(life);
        all.back().facts.erase(all.back().facts.begin() + std::ptrdiff_t(fact));
    }
    if (life.left != 0 && life.next.from != 0) {
        all.push_back(life);
        all.back().left = 0;
        all.push_back(life);
        all.back().next = {};
    }
    if (life.clocked && !life.byTheHour) {
        all.push_back(life);
        all.back().clocked = false;
    }
    if (life.hired != allMonths().debut) {
        all.push_back(life);
        all.back().hired = allMonths().debut;
    }
    return all;
}

void compareWithLate(std::vector<RotaLife> lives, const std::vector<Rota>& rotas)
{
    std::vector<QString> texts = differencesWhenLate(lives, rotas);
    for (bool shorter = true; std::exchange(shorter, false);) {
        std::vector<RotaLife> candidates;
        std::vector<std::size_t> whose;
        for (std::size_t rank = 0; rank < lives.size(); ++rank) {
            if (texts[rank].isEmpty())
                continue;
            for (const RotaLife& each : simpler(lives[rank])) {
                candidates.push_back(each);
                whose.push_back(rank);
            }
        }
        if (candidates.empty())
            break;
        const std::vector<QString> still = differencesWhenLate(candidates, rotas);
        std::set<std::size_t> done;
        for (std::size_t rank = 0; rank < still.size(); ++rank) {
            if (still[rank].isEmpty() || !done.insert(whose[rank]).second)
                continue;
            lives[whose[rank]] = candidates[rank];
            texts[whose[rank]] = still[rank];
            shorter = true;
        }
    }
    for (std::size_t rank = 0; rank < lives.size(); ++rank) {
        if (!texts[rank].isEmpty())
            ADD_FAILURE() << textOf(lives[rank], rotaOf(lives[rank], rotas)).toStdString() << '\n'
                          << texts[rank].toStdString();
    }
}

// `ranks`: which of that seed.
void compareDrawnWithLate(int seed, const std::vector<int>& ranks)
{
    constexpr Opening openings[] = {{2026, 3},  {2026, 9}, {2027, 2},
                                    {2026, 10}, {2026, 7}, {2026, 12}};
    const int only = qEnvironmentVariableIntValue("RAVO_SHIFTS");
    opening = openings[seed % std::size(openings)];
    const std::vector<Rota> rotas = drawRotas(seed);
    const Periode months{opening.firstDay(1), addDays(opening.firstDay(4), -1)};
    std::vector<RotaLife> drawn;
    for (const int rank : ranks) {
        for (const Lives lives : {Lives::TwoTeams, Lives::OtherHours, Lives::Absences}) {
            RotaLife life = drawRotaLife(seed * 1000 + rank, rotas, months, lives);
            // A month that he begins is paid by the planning that is known then.
            const bool joinsOnceHere =
                life.next.from != 0 && life.hired == months.debut && !life.byTheHour;
            if ((life.left != 0) != joinsOnceHere && (life.next.from != 0) == joinsOnceHere &&
                (only == 0 || int(life.seed) == only))
                drawn.push_back(life);
        }
    }
    compareWithLate(drawn, rotas);
}

// Drawn by hand, a few of a hundred still differ, most of them by some euros of an absence.
TEST(Rotas, ArePaidTheSameWhenTheirEndIsToldLate)
{
    constexpr int usual = 20;
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    std::vector<int> ranks(count != 0 ? count : usual);
    std::iota(ranks.begin(), ranks.end(), 0);
    compareDrawnWithLate(qEnvironmentVariableIntValue("RAVO_SEED"), ranks);
}

TEST(Rotas, ThatDifferedOnceDontAnyMore)
{
    opening = {2026, 3};
    const auto at = [](int start, int end) { return Shift{start * 60, end * 60}; };
    const auto day = [](int day, int month) { return JourDepuisDate(day, month, 2026); };
    const Shift night = at(21, 4), morning = at(7, 14), long_ = at(7, 15);
    const std::vector<Rota> rotas = {
        {151.67, true, {{night, night, off, off, night, night, night}}},
        {121.33,
         true,
         {{morning, morning, off, morning, morning, at(7, 11), off},
          {morning, off, off, morning, morning, at(7, 10), off}},
         2},
        {151.67,
         false,
         {{long_, long_, at(7, 9), off, long_, long_, long_},
          {at(7, 11), off, off, long_, long_, off, long_}}},
        {121.33, true, {{morning, morning, morning, morning, off, off, off}}},
        {121.33, true, {{morning, off, off, morning, morning, morning, off}}}};
    const DayNumber first = day(1, 3);
    const std::vector<RotaLife> lives = {
        // Away on a Sunday night, whose end is in the next week.
        {1, 0, first, 0, 2200, true, {{ill, {day(12, 4), day(12, 4)}}}},
        // Leaves between weeks that go together, and works more on his last day.
        {2, 1, first, day(3, 6), 2200, false, {{clocked, {day(3, 6), day(3, 6)}, at(9, 14)}}},
        // Comes within a week of few hours, and works more in it.
        {3, 2, day(20, 3), 0, 2200, true, {{clocked, {day(20, 3), day(20, 3)}, at(7, 17)}}},
        // On leave on his last night, after another.
        {4, 0, first, day(2, 6), 2200, true, {{onLeave, {day(2, 6), day(2, 6)}}}},
        // Part-timers who join another team on a Friday.
        {5, 3, first, 0, 2200, true, {}, false, {4, day(24, 4)}},
        {6, 3, first, 0, 2200, false, {}, false, {4, day(24, 4)}}};
    compare(lives, rotas);
}

TEST(Rotas, WhoseEndToldLateDifferedOnceDontAnyMore)
{
    opening = {2026, 3};
    const auto at = [](int start, int end) { return Shift{start * 60, end * 60}; };
    const auto day = [](int day, int month) { return JourDepuisDate(day, month, 2026); };
    const Shift short_ = at(7, 14), long_ = at(7, 15);
    const std::vector<Rota> rotas = {
        {151.67, true, {{short_, short_, short_, short_, short_}}},
        {151.67, true, {{long_, long_, long_, long_, at(7, 14)}}},
        {151.67,
         true,
         {{long_, long_, long_, long_, at(7, 14)}, {long_, long_, long_, at(7, 14)}}}};
    const DayNumber first = day(1, 3);
    const std::vector<RotaLife> lives = {
        // Joins a team that has overtime each week.
        {1, 0, first, 0, 2200, false, {}, false, {1, day(11, 5)}},
        // What he misses of it is overtime first.
        {2, 0, first, 0, 2200, false, {{ill, {day(12, 5), day(12, 5)}}}, false, {1, day(11, 5)}},
        {3, 0, first, 0, 2200, false, {{unpaid, {day(12, 5), day(12, 5)}}}, false, {1, day(11, 5)}},
        {4, 2, first, 0, 2200, false, {{ill, {day(20, 5), day(21, 5)}}}, false, {1, day(11, 5)}},
        // Absent in the week of his departure, which has no overtime left.
        {5, 1, first, day(14, 5), 2200, false, {{unpaid, {day(12, 5), day(12, 5)}}}},
        {6, 2, first, day(27, 5), 2200, false, {{unpaid, {day(26, 5), day(26, 5)}}}},
        // Leaves in a week that ends in the next month.
        {7, 1, first, day(29, 4), 2200, false}};
    compareWithLate(lives, rotas);
    // By the hour, with weeks that go together: extra hours, or ill in the month that he leaves in.
    compareDrawnWithLate(0, {89});
    // And away beside another team.
    compareDrawnWithLate(7, {1, 36});
}

} // namespace
} // namespace ravo::law
