// Whoever is paid by the hour and comes on the days of his week has the same pay in all, whether
// something is told in time or a month late, and however the user tells his hours: leave costs him
// nothing, other absences the hours that he didn't work.
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"
#include "law/told_shifts.h"
#include "support/payroll/told_lives.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace ravo::test {
namespace {

constexpr int opening = 2, lastMonth = 5; // 2026
constexpr int march = 3;
constexpr double price = 16;

struct Post {
    const char* name;
    double hours; // a month
    int start;
    std::array<double, 7> week; // from Monday
};
// March has 13 days of the first, and so the hours of his contract.
constexpr Post monitor{"a monitor", 52, 9, {4, 0, 4, 0, 4}},
    carer{"a night carer", 104, 21, {8, 0, 8, 0, 8}},
    student{"a student at weekends", 69.33, 9, {0, 0, 0, 0, 0, 8, 8}},
    cook{"a cook", 169, 9, {7.8, 7.8, 7.8, 7.8, 7.8}};

enum class Way { Typed, TypedFromHisClock, ClockAlone };

// Of a single day, or of whole weeks; without a nature he goes home earlier on that day.
struct Fact {
    const char* name;
    Periode days = {};
    const char* nature = nullptr;
    bool isKept = false; // the salary of his illness
};
constexpr double earlier = 2;

DayNumber on(int day, int month)
{
    return JourDepuisDate(day, month, 2026);
}

double hoursOn(const Post& post, DayNumber day)
{
    return post.week[daysBetween(DonneLundiDeLaSemaine(day), day)];
}

Geste hiredFor(const Post& post, Way way, bool isKept)
{
    return [=](const QString& him) {
        hired(JourDepuisDate(1, 3, 2021), 0, 0)(him);
        editEmployee(him, [=](SaisieSalarie& saisie) {
            constexpr Byte intermittent = 2;
            saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(price, Operand::Entered);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(post.hours, Operand::Entered);
            if (way == Way::ClockAlone)
                changeExerciceDuTravail(saisie.fiche, intermittent);
            auto& leave = saisie.fiche.FP_Conges_;
            leave.ResteAPrendre = 25;
            leave.AcquisPrecedent = 30;
            leave.CumulsBrutPrecedent = 12 * price * post.hours;
        });
        enterPayslip(him, [=](BulletinEnSaisie& payslip) {
            for (const int item : {420, 430, 8200}) {
                if (isKept)
                    payslip.addRubrique(itemOf(item));
            }
        });
    };
}

Recit tellingOf(const Post& post, Way way, const Fact& fact, bool isLate)
{
    constexpr int minutes = 60;
    static const std::vector<DayNumber> holidays = joursFeries(2026);
    Recit recit{{opening, hiredFor(post, way, fact.isKept)}};
    const auto clock = [&](int month, DayNumber day, double hours) {
        const int start = post.start * minutes, end = start + int(std::lround(hours * minutes));
        if (way != Way::Typed)
            recit.push_back({month, clocked({{day, start, end % MinutesInADay}})});
    };
    for (int month = opening; month <= lastMonth; ++month) {
        double total = 0;
        for (const DayNumber day : joursDe({on(1, month), DonneFinDeMois(on(1, month))})) {
            const double hours = hoursOn(post, day);
            const bool isConcerned = contient(fact.days, day),
                       isHoliday = std::ranges::count(holidays, day);
            if (hours == 0 || (isConcerned && fact.nature && !isHoliday))
                continue;
            const double known = hours - (isConcerned && !fact.nature && !isLate ? earlier : 0);
            total += known;
            if (!isHoliday)
                clock(month, day, known);
            if (isConcerned && !fact.nature && isLate)
                clock(month + 1, day, hours - earlier);
        }
        if (way != Way::ClockAlone)
            recit.push_back({month, typed(Cumul::HeuresPeriode, total)});
    }
    const DayNumber told = isLate ? AjouteMois(fact.days.fin, 1) : fact.days.debut;
    if (fact.nature)
        recit.push_back({DateDepuisJour(told).mois,
                         [=](const QString& him) { isAbsent(him, fact.nature, fact.days, {}); }});
    for (Fait& each : recit)
        each.mois -= opening - 1;
    return recit;
}

TEST(HoursTold, ArePaidTheSameWheneverAnythingIsLearnt)
{
    const Fact nothing{"nothing"}, goesHome{"goes home earlier", {on(18, march), on(18, march)}},
        dayOff{"a day of leave", {on(18, march), on(18, march)}, "0200"},
        easter{"leave at Easter", {on(30, march), on(12, 4)}, "0200"},
        kept{"an illness that is kept", {on(2, march), on(22, march)}, "0110", true},
        unpaid{"unpaid weeks", {on(16, march), on(29, march)}, "0100"};
    const struct {
        const Post& post;
        Way way;
        std::vector<Fact> facts;
    } lives[] = {{monitor, Way::Typed, {easter, kept, unpaid}},
                 {monitor, Way::TypedFromHisClock, {goesHome, dayOff, easter, kept, unpaid}},
                 {monitor, Way::ClockAlone, {goesHome, dayOff, unpaid}},
                 {carer, Way::TypedFromHisClock, {goesHome, kept}},
                 {student, Way::TypedFromHisClock, {easter, kept, unpaid}},
                 {cook, Way::TypedFromHisClock, {goesHome, dayOff, easter, kept}},
                 {cook, Way::Typed, {easter}}};
    std::vector<Recit> tellings;
    for (const auto& [post, way, facts] : lives) {
        tellings.push_back(tellingOf(post, way, nothing, false));
        for (const Fact& fact : facts) {
            for (const bool isLate : {false, true})
                tellings.push_back(tellingOf(post, way, fact, isLate));
        }
    }
    std::vector<Employe> employees;
    for (const Recit& telling : tellings)
        employees.push_back(
            {QString::number(employees.size() + 1).rightJustified(4, '0'), telling});
    ToldLives company(2026, opening);
    const Transaction undone;
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    company.play(employees, lastMonth - opening + 1);
    // The minimum wages are those that the general reduction compares with the gross pay.
    std::vector<double> gross(employees.size()), minimumWages(employees.size());
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        const int his = line.SA_Matricule.text().toInt() - 1;
        if (line.HU_Constante == Cumul::Brut)
            gross[his] += line.HU_ValeurCumul;
        if (line.HU_Constante == law::minimumWagesOfReduction)
            minimumWages[his] += line.HU_ValeurCumul;
    }

    constexpr double ofRounding = 0.06;
    std::size_t rank = 0;
    for (const auto& [post, way, facts] : lives) {
        const double usual = gross[rank++];
        EXPECT_GT(usual, 3 * price * post.hours);
        for (const Fact& fact : facts) {
            SCOPED_TRACE(std::string(post.name) + ", " + fact.name + ", way " +
                         std::to_string(int(way)));
            const double wages = minimumWages[rank];
            EXPECT_NEAR(minimumWages[rank + 1], wages, ofRounding);
            const double inTime = gross[rank++], late = gross[rank++];
            EXPECT_NEAR(late, inTime, ofRounding);
            double lost = fact.nature ? 0 : earlier;
            for (const DayNumber day : joursDe(fact.days))
                lost += fact.nature ? hoursOn(post, day) : 0;
            const bool isLeave = fact.nature && QByteArray(fact.nature) == "0200";
            if (isLeave || fact.isKept) {
                EXPECT_GT(inTime, usual - (isLeave ? ofRounding : lost * price * 0.6));
            } else {
                const double overtime = post.hours > 151.67 ? 1.03 : 1;
                EXPECT_LE(inTime, usual - lost * price + ofRounding);
                EXPECT_GE(inTime, usual - lost * price * overtime - ofRounding);
            }
        }
    }
}

} // namespace
} // namespace ravo::test
