// What letters say of an employee by the constants of the payroll.
#include "core/payroll/employees/stays.h"
#include "core/payroll/letters/employee_entities.h"
#include "core/runtime/calendar.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

class ConstantsInLetters : public MonthTest {
protected:
    ConstantsInLetters() { hirePaid("0001", 3000); }

    QString value(const QString& code)
    {
        select("0001");
        DossierSalarie dossier(*files().file<F_SAL>());
        return valeurSalarie(dossier, "SALINDIV_" + code);
    }
};

TEST_F(ConstantsInLetters, ADateIsWrittenAsOneHoweverItIsWorkedOut)
{
    for (const auto& [code, text] : {std::pair("EMBAUCHE", "01/01/2026"),
                                     {"DEPART", ""},
                                     {"CONTRAT_DE", "01/01/2026"},
                                     {"FIN_PAYEE", "31/01/2026"},
                                     {"LENDEMAIN", "01/02/2026"},
                                     {"MOIS_DEBUT", "01/01/2026"},
                                     {"DEBUT_AN_P", "01/01/2025"},
                                     {"JRS_PERIOD", "31"},
                                     {"MOIS_ENTAM", "2"},
                                     {"VISITE_MED", ""}})
        EXPECT_EQ(value(code), text) << code;
}

TEST_F(ConstantsInLetters, WhoHasLeftIsNotSaidToWorkHere)
{
    F_RENSSAL fiche = all<F_RENSSAL>().at(0);
    EXPECT_EQ(presenceEnMots(fiche), "fait partie de notre personnel depuis le 01/01/2026");
    fiche.FP_Societe_.DateDepart = addDays(DonneDateDuJour(), 1);
    EXPECT_TRUE(presenceEnMots(fiche).startsWith("fait partie"));
    fiche.FP_Societe_.DateDepart = JourDepuisDate(31, 1, 2026);
    EXPECT_EQ(presenceEnMots(fiche),
              "a fait partie de notre personnel du 01/01/2026 au 31/01/2026");
}

TEST_F(ConstantsInLetters, APayslipThatIsClosedBeforeItsMonthStillCounts)
{
    setParameters([](F_PAI& pai) { pai.PP_TypeDeCloture = 0; });
    EXPECT_EQ(value("BRUT"), "(bulletin à calculer)");
    calculateAndPrint();
    EXPECT_EQ(value("BRUT"), "3000");
    ClotureParLot cloture(owner(),
                          {.mode = ModeCloture::Individuelle, .date = JourDepuisDate(31, 1, 2026)});
    ASSERT_EQ(cloture.BCLO_G_ClotureSalarie(), IssueCloture::Cloture);
    cloture.BCLO_G_TermineCloture();
    EXPECT_EQ(value("BRUT"), "3000");
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);
    EXPECT_EQ(value("BRUT"), "3000");
}

} // namespace
} // namespace ravo::test
