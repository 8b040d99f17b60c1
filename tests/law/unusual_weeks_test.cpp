// Leave of people who work on one or two days of the week, or whose contract begins within it.
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "law/plannings.h"
#include "support/payroll/told_lives.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace ravo::law {
namespace {

using test::Recit;

constexpr int opening = 6, lastMonth = 8; // 2026

DayNumber on(int day, int month)
{
    return JourDepuisDate(day, month, 2026);
}

int monthOf(DayNumber day)
{
    return DateDepuisJour(day).mois - opening + 1;
}

struct Week {
    const char* name;
    ShiftWeek days;
    int taken; // of the leave below
    double hours;
};

struct Life {
    const Week& week;
    Periode leave;
    bool byTheClock = false; // a seasonal, without a planning
    DayNumber hired = on(1, opening);
};

constexpr double rate = 14;

Recit tellingOf(const Life& life, int planning, bool isLate)
{
    const Week& week = life.week;
    Recit recit{{monthOf(life.hired), test::hired(life.hired, 0, rate * week.hours)}};
    const auto edits = [&](const std::function<void(SaisieSalarie&)>& change) {
        recit.push_back({monthOf(life.hired), test::edited(change)});
    };
    edits([=, hours = week.hours](SaisieSalarie& saisie) {
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(hours, Operand::Entered);
    });
    if (life.byTheClock) {
        edits([](SaisieSalarie& saisie) {
            saisie.fiche.FP_Contrat_.Nature =
                codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(rate, Operand::Entered);
        });
        std::map<int, std::vector<test::ClockedLine>> files;
        const std::vector<DayNumber> holidays = joursFeries(2026);
        for (const DayNumber day : joursDe({life.hired, on(31, lastMonth)})) {
            const Shift shift = week.days[(JourDeLaSemaine(day) - Lundi + 7) % 7];
            if (shift != off && !contient(life.leave, day) && !std::ranges::count(holidays, day))
                files[monthOf(day)].push_back({day, shift.start, shift.end});
        }
        for (const auto& [month, lines] : files)
            recit.push_back({month, test::clocked(lines)});
    } else {
        edits(
            [=](SaisieSalarie& saisie) { saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(planning); });
    }
    recit.push_back({monthOf(life.leave.fin) + isLate, [leave = life.leave](const QString& him) {
                         test::isAbsent(him, onLeave, leave, {});
                     }});
    return recit;
}

struct Paid {
    double gross = 0, leave = 0;
};

std::vector<Paid> play(const std::vector<Recit>& tellings, test::ToldLives& company)
{
    std::vector<test::Employe> employees;
    for (const Recit& telling : tellings)
        employees.push_back({QString::number(10 + employees.size()), telling});
    company.play(employees, lastMonth - opening + 1);
    std::vector<Paid> paid(tellings.size());
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        if (line.HU_Date > on(31, lastMonth)) // the totals of all
            continue;
        Paid& his = paid[line.SA_Matricule.text().toInt() - 10];
        his.gross += line.HU_Constante == Cumul::Brut ? line.HU_ValeurCumul.get() : 0;
        his.leave += line.HU_Constante == Cumul::CongesPris ? line.HU_ValeurCumul.get() : 0;
    }
    return paid;
}

constexpr Shift day{9 * 60, 16 * 60};
constexpr Week usual{"from Monday to Friday", {day, day, day, day, day}, 17, 151.67};

// From 6 to 24 July, without the 14th: from the first day of work to the eve of the next one.
TEST(UnusualWeeks, HaveTheLeaveBetweenTheirDaysOfWorkAndLoseNoPay)
{
    const Week weeks[] = {usual,
                          {"Saturdays", {off, off, off, off, off, day}, 11, 30.33},
                          {"weekends", {off, off, off, off, off, day, day}, 11, 60.67},
                          {"Mondays and Tuesdays", {day, day}, 17, 60.67}};
    test::ToldLives company(2026, opening);
    const Transaction undone;
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    std::vector<Recit> tellings;
    int planning = 10;
    for (const Week& week : weeks) {
        createWeek(++planning, week.name, false, week.days);
        for (const bool byTheClock : {false, true}) {
            for (const bool isLate : {false, true})
                tellings.push_back(
                    tellingOf({week, {on(6, 7), on(24, 7)}, byTheClock}, planning, isLate));
        }
    }
    const std::vector<Paid> paid = play(tellings, company);
    std::size_t rank = 0;
    for (const Week& week : weeks) {
        for (const char* way : {"planned", "clocked"}) {
            SCOPED_TRACE(std::string(week.name) + ", " + way);
            const Paid &inTime = paid[rank], &late = paid[rank + 1];
            EXPECT_EQ(inTime.leave, week.taken);
            EXPECT_EQ(late.leave, week.taken);
            EXPECT_NEAR(late.gross, inTime.gross, 0.05);
            if (rank % 4 == 0) {
                EXPECT_GE(inTime.gross, 3 * rate * week.hours - 0.05);
            }
            rank += 2;
        }
    }
}

// Of 3 to 21 August. He comes on the 12th.
TEST(UnusualWeeks, AClosureTakesNoLeaveBeforeAHiringWithinIt)
{
    test::ToldLives company(2026, opening);
    const Transaction undone;
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    createWeek(10, usual.name, false, usual.days);
    const DayNumber hired = on(12, 8), end = on(21, 8);
    std::vector<Recit> tellings;
    for (const bool byTheClock : {false, true}) {
        for (const DayNumber since : {hired, on(3, 8), on(27, 7)})
            tellings.push_back(tellingOf({usual, {since, end}, byTheClock, hired}, 10, false));
    }
    const std::vector<Paid> paid = play(tellings, company);
    for (std::size_t rank = 0; rank < paid.size(); ++rank) {
        EXPECT_EQ(paid[rank].leave, 9) << rank;
        EXPECT_NEAR(paid[rank].gross, paid[rank / 3 * 3].gross, 0.005) << rank;
    }
}

} // namespace
} // namespace ravo::law
