// Figures that have dates, by what payslips pay.
#include "core/payroll/constants/dated_figures.h"

#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/payroll/remarks/company_remarks.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::HasSubstr;
using ::testing::Not;

constexpr auto him = "0001", late = "0002";

DayNumber day(int yyyymmdd)
{
    return *ConvertitNombreEnDate(yyyymmdd);
}

class DatedFigures : public MonthTest {
protected:
    DatedFigures() { hired(day(20260101))(him); }

    static double value(const char* code, int yyyymmdd)
    {
        DonneesDePaie donnees;
        return valeurDeLaSociete(donnees, code, {day(yyyymmdd), day(yyyymmdd), day(yyyymmdd)})
            .value_or(-1);
    }

    // Somebody's rate of old-age contributions in a month that is closed alone.
    static double rateOf(const QString& matricule, Periode month)
    {
        enterPayslip(matricule, [=](BulletinEnSaisie& payslip) {
            payslip.entete.debut = month.debut;
            payslip.entete.fin = month.fin;
        });
        closesAloneOn(matricule, 0);
        for (const F_HCOT& line : records(openFile<F_HCOT>(), 1)) {
            if (line.SA_Matricule.text().trimmed() == matricule && line.HC_Rubrique == 2200 &&
                line.HC_Date == month.fin)
                return line.HC_Taux_Salarial;
        }
        return -1;
    }
};

TEST_F(DatedFigures, AValueHoldsFromTheOpenMonthOnAndALatePayslipKeepsTheFormerOne)
{
    constantIs("TS_VIEIL_P", 6.8);
    EXPECT_EQ(readConstante("TS_VIEIL_P")->CT_TypeCst, ConstanteValeur) << "nobody was paid before";
    runMonths(1);
    constantIs("TS_VIEIL_P", 8);
    hired(day(20260101))(late);
    EXPECT_FLOAT_EQ(rateOf(late, {day(20260101), day(20260131)}), 6.8);
    EXPECT_FLOAT_EQ(rateOf(him, {day(20260201), day(20260228)}), 8);
    // A mistake leaves no trace.
    constantIs("TS_VIEIL_P", 6.8);
    EXPECT_EQ(readConstante("TS_VIEIL_P")->CT_TypeCst, ConstanteValeur);
}

// The scale of April is that of January, and a payslip of April that is paid in May has May's.
TEST_F(DatedFigures, TheScaleOfIncomeTaxIsThatOfTheDayOfPayment)
{
    constexpr double salary = 1985; // 1,626.50 of it are taxed
    const auto rateOfTax = [&](const QString& matricule) {
        enterPayslip(matricule, [](BulletinEnSaisie& payslip) {
            payslip.entete.debut = day(20260401);
            payslip.entete.fin = day(20260430);
        });
        closesAloneOn(matricule, 0);
        for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
            if (line.SA_Matricule.text().trimmed() == matricule && line.HB_Rubrique == 8700 &&
                line.HB_Date == day(20260430))
                return double(line.HB_Taux);
        }
        return -1.;
    };
    runMonths(3);
    hired(day(20260401), {}, salary)("0003");
    const double inApril = rateOfTax("0003");
    runMonths(1);
    hired(day(20260401), {}, salary)(late);
    EXPECT_EQ(inApril, 0.5);
    EXPECT_EQ(rateOfTax(late), 0);
}

TEST_F(DatedFigures, KeepTheValuesThatComeLater)
{
    const double december = value("SMIC", 20261231);
    runMonths(2);
    constantIs("SMIC", 12.2);
    constantIs("SMIC", 12.1);
    EXPECT_EQ(value("SMIC", 20260228), 12.02);
    EXPECT_EQ(value("SMIC", 20260331), 12.1);
    EXPECT_EQ(value("SMIC", 20260531), 12.1);
    EXPECT_EQ(value("SMIC", 20261231), december);
}

// TS_VIEIL_P and TS_VIEIL_D have one place for further values.
TEST_F(DatedFigures, KeepTwoValuesWhereTheCodeOfAnotherBeginsAlike)
{
    for (const double rate : {7., 8.}) {
        runMonths(1);
        constantIs("TS_VIEIL_P", rate);
        constantIs("TS_VIEIL_D", rate / 10);
    }
    EXPECT_EQ(value("TS_VIEIL_P", 20260228), 7);
    EXPECT_EQ(value("TS_VIEIL_D", 20260228), 0.7);
    EXPECT_EQ(value("TS_VIEIL_P", 20260331), 8);
    EXPECT_EQ(value("TS_VIEIL_D", 20260331), 0.8);
}

// As the month's payslips have it, once the month is closed and the next one isn't open.
TEST_F(DatedFigures, AreThoseOfTheNextMonthOnceOneIsClosed)
{
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);
    constantIs("SMIC", 12.2);
    EXPECT_EQ(value("SMIC", 20260131), 12.02);
    EXPECT_EQ(value("SMIC", 20260201), 12.2);
}

// Nobody has published the others yet.
TEST(ANewCompany, PaysTheFiguresThatAreKnownAndNamesTheOthers)
{
    PayrollCompany company(2027, 1);
    company.hirePaid("1", 5000);
    ASSERT_TRUE(company.calculate());
    EXPECT_EQ(company.constant("SMIC"), 12.51);
    EXPECT_EQ(company.cumul(Cumul::PlafondSalarie), 4075);
    DonneesDePaie donnees;
    EXPECT_EQ(valeursDeLAnPasse(donnees), "") << "nobody follows the default scale";
    ASSERT_TRUE(embaucheSalarie(company.files(), {.matricule = "2", .nom = "MARTIN"}));
    EXPECT_THAT(valeursDeLAnPasse(donnees).toStdString(),
                AllOf(HasSubstr("Barème par défaut de l'impôt"), Not(HasSubstr("SMIC")),
                      Not(HasSubstr("Plafond"))));
}

} // namespace
} // namespace ravo::test
