// The hours that the weather takes from a site, as payslips pay them, and those of short-time work.
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/runtime/amounts.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

class BadWeather : public MonthTest {
protected:
    static DayNumber day(int jour, int mois) { return JourDepuisDate(jour, mois, 2026); }

    static void paysStandstills(const QString& matricule)
    {
        enterPayslip(matricule, [](BulletinEnSaisie& b) {
            for (const int item :
                 {Rubrique::ActivitePartielle, Rubrique::ChomageIntemperies,
                  Rubrique::CsgDeductibleActivitePartielle, Rubrique::CsgActivitePartielle})
                b.addRubrique(itemOf(item));
        });
    }

    // What the payslip withholds, then what it pays.
    std::pair<double, double> hours(const QString& matricule)
    {
        select(matricule);
        return {value(400, Element::Nombre),
                value(Rubrique::ChomageIntemperies, Element::Nombre) +
                    value(Rubrique::ActivitePartielle, Element::Nombre)};
    }
};

constexpr auto badWeather = "0150", shortTime = "0160";

// Seven hours a day, in a month that ends on a Tuesday: the first hour of each week isn't paid, how
// many stops it may have, on which payslip and in whatever order they are learnt.
TEST_F(BadWeather, EachHourIsPaidOnceButTheFirstOfAWeek)
{
    struct Stop {
        Periode jours;
        std::optional<double> heures = {};
    };
    const Periode easterMonday{day(6, 4), day(6, 4)};
    const struct {
        const char* name;
        const char* nature;
        std::vector<Stop> stops;
        double withheld, paid; // over the two months
    } lives[] = {
        {"a day", badWeather, {{{day(12, 3), day(12, 3)}}}, 7, 6},
        {"an hour", badWeather, {{{day(12, 3), day(12, 3)}, 1}}, 1, 0},
        {"two stops of a week",
         badWeather,
         {{{day(12, 3), day(12, 3)}, 4}, {{day(10, 3), day(10, 3)}}},
         11,
         10},
        {"two weeks", badWeather, {{{day(12, 3), day(17, 3)}}}, 28, 26},
        {"a week that the month's end cuts", badWeather, {{{day(30, 3), day(3, 4)}}}, 35, 34},
        {"the same, day by day",
         badWeather,
         {{{day(30, 3), day(30, 3)}}, {{day(31, 3), day(31, 3)}}, {{day(1, 4), day(1, 4)}}},
         21,
         20},
        {"corrected",
         badWeather,
         {{{day(12, 3), day(12, 3)}}, {{day(13, 3), day(13, 3)}}, {{day(12, 3), day(12, 3)}, -3}},
         11,
         10},
        {"given back",
         badWeather,
         {{{day(12, 3), day(12, 3)}}, {{day(12, 3), day(12, 3)}, -7}},
         0,
         0},
        {"a public holiday", badWeather, {{easterMonday}}, 0, 0},
        {"a week with one", badWeather, {{{day(6, 4), day(10, 4)}}}, 28, 27},
        {"short-time work", shortTime, {{{day(30, 3), day(10, 4)}}}, 63, 63},
    };
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    runMonths(2);
    int rank = 0;
    for (const auto& life : lives) {
        for (const std::size_t known : {life.stops.size(), std::size_t(0), std::size_t(1)}) {
            const QString matricule = QString::number(++rank);
            hired(day(1, 3))(matricule);
            paysStandstills(matricule);
            for (std::size_t i = 0; i < known && i < life.stops.size(); ++i)
                isAbsent(matricule, life.nature, life.stops[i].jours, life.stops[i].heures);
        }
    }
    calculateAll();
    std::map<QString, std::pair<double, double>> sums;
    for (int i = 1; i <= rank; ++i)
        sums[QString::number(i)] = hours(QString::number(i));
    runMonths(1);
    rank = 0;
    for (const auto& life : lives) {
        for (const std::size_t known : {life.stops.size(), std::size_t(0), std::size_t(1)}) {
            const QString matricule = QString::number(++rank);
            for (std::size_t i = known; i < life.stops.size(); ++i)
                isAbsent(matricule, life.nature, life.stops[i].jours, life.stops[i].heures);
        }
    }
    calculateAll();
    rank = 0;
    for (const auto& life : lives) {
        for (int way = 0; way < 3; ++way) {
            const QString matricule = QString::number(++rank);
            const auto [withheld, paid] = hours(matricule);
            const auto& [before, paidBefore] = sums[matricule];
            EXPECT_NEAR(before + withheld, life.withheld, 0.001) << life.name << ", way " << way;
            EXPECT_NEAR(paidBefore + paid, life.paid, 0.001) << life.name << ", way " << way;
        }
    }
}

Geste has(std::initializer_list<int> items)
{
    return [items = std::vector<int>(items)](const QString& matricule) {
        enterPayslip(matricule, [&](BulletinEnSaisie& b) {
            for (const int item : items)
                b.addRubrique(itemOf(item));
        });
    };
}

// Each remark goes away once its way out is taken.
TEST_F(BadWeather, HoursThatNoLinePaysAreNamedAndSoIsAPublicHoliday)
{
    using ::testing::HasSubstr, ::testing::Not;
    ASSERT_TRUE(GHRCAL_VerifieCalendrier(true));
    constexpr auto him = "0001";
    const auto said = [this] { return remarksOfAll().toStdString(); };
    hired(JourDepuisDate(1, 6, 2025))(him);
    isAbsent(him, shortTime, {day(12, 1), day(12, 1)}, 7);
    EXPECT_THAT(said(), HasSubstr("7,00 h ne sont pas payées : ajoutez « Activité partielle »"));
    has({Rubrique::ActivitePartielle, 7130, 7140})(him);
    EXPECT_THAT(said(), Not(HasSubstr("pas payées")));
    isAbsent(him, badWeather, {day(19, 1), day(19, 1)}, {});
    EXPECT_THAT(said(), HasSubstr("6,00 h ne sont pas payées : ajoutez « Chômage intempéries »"));
    has({Rubrique::ChomageIntemperies})(him);
    EXPECT_THAT(said(), Not(HasSubstr("pas payées")));

    // Only its reason tells what this one is.
    const Periode jours{day(26, 1), day(27, 1)};
    isAbsent(him, "0100", jours, 14);
    onTime(him, [=](ContexteEvaluation& contexte) {
        for (F_GHRSAL e : evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                contexte.salarie->SA_No_Salarie, jours)) {
            e.TA_Motif = codeDeTableComplet(TypeTable::MotifAbsence, "PARTIELLE");
            reecritEvenement(contexte, e);
        }
        return true;
    });
    EXPECT_THAT(said(), HasSubstr("14,00 h d'absence ont « Chômage partiel » pour motif"));
    typed(Rubrique::ChomageIntemperies, Element::Nombre, 19)(him);
    EXPECT_THAT(said(), Not(HasSubstr("pour motif")));

    constexpr auto onNewYear = "jour férié que personne ne travaille";
    isAbsent(him, "0100", {day(1, 1), day(1, 1)}, 7);
    EXPECT_THAT(said(), HasSubstr(onNewYear));
    isAbsent(him, "0100", {day(2, 1), day(2, 1)}, 7);
    EXPECT_THAT(said(), Not(HasSubstr(onNewYear)));
}

// A week of May, which its own payslip pays or that of June: the minimum wage has risen since.
TEST_F(BadWeather, AWeekOfShortTimeIsPaidByHisOwnMonth)
{
    constexpr int premium = 301;
    const auto learns = [](const char* contract) {
        return edited([=](SaisieSalarie& saisie) {
            saisie.fiche.FP_Contrat_.Nature =
                codeDeTableComplet(TypeTable::NatureContrat, contract);
        });
    };
    const struct {
        const char* name;
        double salary;
        std::vector<Geste> has;
        double hour;
    } lives[] = {
        {"more than the minimum wage", 2600, {}, 10.29},
        {"with a monthly premium", 2450, {typed(premium, Element::Base, 180)}, 10.40},
        {"a premium that no absence lowers",
         2450,
         {typed(premium, Element::MontantSalarial, 180)},
         9.69},
        {"the minimum wage", 1823.03, {}, 9.52},
        {"an apprentice", 492.22, {learns("APPRENTI")}, 3.25},
        {"a contrat de professionnalisation", 1276.12, {learns("PRO")}, 8.41},
        {"an adult who learns a trade", 1823.03, {learns("PRO")}, 9.52},
    };
    int rank = 0;
    for (const auto& life : lives) {
        for (int told = 0; told < 2; ++told) {
            const QString matricule = QString::number(++rank);
            hired(day(1, 1), 5, life.salary)(matricule);
            paysStandstills(matricule);
            for (const Geste& has : life.has)
                has(matricule);
        }
    }
    runMonths(4);
    for (int month = 5; month <= 6; ++month) {
        for (int told = month - 4; told <= rank; told += 2)
            isAbsent(QString::number(told), shortTime, {day(18, 5), day(22, 5)}, std::nullopt);
        calculateAll();
        for (std::size_t life = 0; life < std::size(lives); ++life) {
            select(QString::number(2 * life + month - 4));
            EXPECT_NEAR(value(Rubrique::ActivitePartielle, Element::MontantSalarial),
                        35 * lives[life].hour, 0.2)
                << lives[life].name << ", told in month " << month;
        }
        runMonths(1);
    }
}

// A fund counts his leave, and the closed payslip has a meal for each day.
TEST_F(BadWeather, DaysAfterADepartureHaveTheirMealsAndNoLeaveOfAFund)
{
    constexpr auto him = "0001";
    hired(day(1, 1))(him);
    edited([](SaisieSalarie& saisie) { saisie.fiche.FP_CodeCaisseDeCongesPayes = 1; })(him);
    has({8130})(him);
    runMonths(1);
    leavesOn(day(28, 1))(him);
    furtherPayslip(true)(him);
    remarksOfAll();
    select(him);
    EXPECT_EQ(value(8130, Element::Nombre), -2);
    EXPECT_EQ(cumul(Cumul::CongesAcquis), 0);
}

} // namespace
} // namespace ravo::test
