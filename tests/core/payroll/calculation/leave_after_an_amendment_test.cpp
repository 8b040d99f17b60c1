// Leave after some months of other hours has the Sundays that it takes.
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/events/week_calendar.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

class LeaveAfterAnAmendment : public MonthTest {};

TEST_F(LeaveAfterAnAmendment, HasTheSundaysOfHisOwnPlanning)
{
    constexpr int threeDays = 31, fourDays = 32;
    const auto on = [](int jour, int mois) { return JourDepuisDate(jour, mois, 2026); };
    const auto agrees = [](int planning, double hours, double salary, DayNumber since) {
        return edited([=](SaisieSalarie& saisie) {
            EXPECT_TRUE(gardeSesSemainesAvant(saisie.lue, since, codeDuPlanning(planning)));
            saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(planning);
            saisie.fiche.FP_Affectation_.DateEntree = since;
            saisie.valeurs.salaire.SalaireBase = Operand::ofValue(salary, Operand::Entered);
            saisie.valeurs.salaire.HoraireBase = Operand::ofValue(hours, Operand::Entered);
        });
    };
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    constantIs("DIM_COMPTE", 1);
    constantIs("TX_DIMANCH", 20);
    const THorairesJour off, eight{600, 600, 600, 600, 1080, 1080},
        shorter{600, 600, 600, 600, 1050, 1050};
    createWeekPlanning(threeDays, {off, off, eight, off, off, eight, eight}, true);
    createWeekPlanning(fourDays, {off, off, shorter, shorter, off, shorter, shorter}, true);
    const QString always = "10", amended = "11";
    for (const QString& matricule : {always, amended}) {
        hirePaid(matricule, 1290);
        hireDateIs(on(6, 3) - 3 * 365)(matricule);
        select(matricule);
        fiche().FP_GHR_CodePAM = codeDuPlanning(threeDays);
        fiche().FP_Conges_.ResteAPrendre = 20;
        save();
        hoursAre(104, 1290)(matricule);
    }
    runMonths(1);
    agrees(fourDays, 130, 1612.5, on(1, 2))(amended);
    runMonths(3);
    agrees(threeDays, 104, 1290, on(1, 5))(amended);
    std::vector<double> paid;
    for (const QString& matricule : {always, amended}) {
        isAbsent(matricule, "0200", {on(4, 5), on(17, 5)}, {});
        select(matricule);
        ASSERT_TRUE(calculate());
        paid.push_back(line(Rubrique::CongesPris).valeur(Element::MontantSalarial));
    }
    EXPECT_NEAR(paid[1], paid[0], 0.03);
    EXPECT_NEAR(paid[1], 595.38 + 2 * 8 * 12.40 * 0.2, 0.03);
}

} // namespace
} // namespace ravo::test
