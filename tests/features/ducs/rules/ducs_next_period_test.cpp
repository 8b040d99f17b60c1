// Which period comes next, for somebody who is late or who corrects what he has declared.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/payroll/calculation/batch_calculation.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "core/runtime/dates.h"
#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_records.h"
#include "support/core/recorded_interaction.h"
#include "support/payroll/mark_printed.h"
#include "support/sample/sample_fixture.h"

namespace ravo::test {
namespace {

constexpr int urssaf = 1;

void calculateMonth()
{
    FileOwner owner;
    ContexteLot lot;
    CalculParLot calcul(owner, lot);
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
        calcul.BCAL_G_CalculeSalarie();
    ASSERT_TRUE(calcul.finish().echecs.isEmpty());
    markAllPrinted();
}

// In the history, as its window does.
void correctJanuary()
{
    FileOwner owner;
    ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), "0001")));
    DonneesDePaie donnees;
    SalarieEnPaie employee(owner, donnees);
    const F_HAFF january = bulletinsClotures(donnees, employee.salarie->SA_No_Salarie).front();
    std::vector<LigneCloturee> lines = lignesDuBulletin(donnees, january);
    const auto line = std::ranges::find(lines, 2200, &LigneCloturee::code);
    ASSERT_NE(line, lines.end());
    line->valeurs[std::size_t(Element::MontantSalarial)] += 50;
    ASSERT_FALSE(corrigeHistorique(employee, {*line}));
}

// Days of a closed month that nobody knew of then.
void closeAlone(const QString& matricule, DayNumber day)
{
    FileOwner owner;
    ClotureParLot closing(owner, {.mode = ModeCloture::Individuelle, .date = day});
    ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)));
    ASSERT_EQ(closing.BCLO_G_ClotureSalarie(), IssueCloture::Cloture);
    ASSERT_FALSE(closing.BCLO_G_TermineCloture().erreur);
}

// February was forgotten, then March is corrected after it was sent.
TEST(NextPeriod, IsTheOldestOneAndComesBackUntilTheUserHasSeenItsPayslipsChange)
{
    RecordedInteraction user;
    const OpenSample sample;
    const auto declare = [](const AccordDUCS& accord = {}) {
        OptionsDUCS monthly{.plage = PlageDUCS::entiere()};
        monthly.plage.derniereCaisse = urssaf;
        return DUCS_E_LanceCalcul(monthly, {}, accord);
    };
    const auto closeMonth = [] {
        calculateMonth();
        ASSERT_TRUE(closeMois().moisCloture && openNextMonth());
    };
    ASSERT_EQ(declare().issue, BilanDUCS::Calculee); // January
    closeMonth();
    closeMonth();
    const BilanDUCS february = declare();
    EXPECT_EQ(february.periode, periodOfMonths(2, 2026, 1));
    EXPECT_EQ(february.suivantes.size(), 2u) << "March";
    EXPECT_EQ(declare().periode, periodOfMonths(3, 2026, 1));

    std::vector<F_DUCS1> sent;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1))
        sent.push_back(entete);
    ASSERT_TRUE(markTransmises(sent));
    const auto lines = openFile<F_HCOT>();
    for (F_HCOT& line : records(lines, 1)) {
        if (line.HC_Rubrique == 2200 && line.HC_Date == JourDepuisDate(31, 3, 2026)) {
            line.HC_Montant_Salarial += 100;
            ASSERT_TRUE(written(SMODIFIER(lines)));
            break;
        }
    }
    QStringList asked;
    const auto refuses = [&](const QStringList& declarations) {
        asked = declarations;
        return false;
    };
    EXPECT_EQ(declare(refuses).periode, periodOfMonths(3, 2026, 1));
    EXPECT_EQ(asked.size(), 1);
    EXPECT_EQ(declare(refuses).toutDeclare, JourDepuisDate(31, 3, 2026)) << "he has decided";
    calculateMonth();
    EXPECT_EQ(declare(refuses).periode.debut, JourDepuisDate(1, 4, 2026));

    correctJanuary();
    calculateMonth();
    EXPECT_EQ(declare(refuses).periode, periodOfMonths(1, 2026, 1));
    EXPECT_NE(declare(refuses).toutDeclare, 0) << "he has decided again";

    closeAlone("0001", JourDepuisDate(20, 2, 2026));
    EXPECT_EQ(declare(refuses).periode, periodOfMonths(2, 2026, 1)) << "it has one more payslip";
}

// An item of a fund without a code, as the contribution to a leave fund.
TEST(NextPeriod, NothingLeftToDeclareStillNamesWhatNoDeclarationTakes)
{
    RecordedInteraction user;
    const OpenSample sample;
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(*rubriques, 2600);
    ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
    rubriques->RU_CodeDUCS.clear();
    ASSERT_TRUE(written(SMODIFIER(rubriques)));
    const auto declare = [] { return DUCS_E_LanceCalcul({.plage = PlageDUCS::entiere()}); };
    const BilanDUCS january = declare();
    EXPECT_EQ(january.issue, BilanDUCS::Calculee);
    EXPECT_FALSE(january.oublis.empty());
    const BilanDUCS again = declare();
    EXPECT_NE(again.toutDeclare, 0);
    ASSERT_EQ(again.oublis.size(), january.oublis.size());
    EXPECT_NEAR(again.oublis.begin()->second, january.oublis.begin()->second, 0.005);
}

} // namespace
} // namespace ravo::test
