// What the audit trail says of an employee who is written.
#include "core/database/transaction.h"
#include "core/datamodel/employee/payroll_state.h"
#include "employee_fixture.h"
#include "support/database/audit_rows.h"

namespace ravo::test {
namespace {

class EmployeeAudit : public EmployeeTest {
protected:
    EmployeeAudit()
    {
        hireWithLines("0001");
        EXPECT_TRUE(SUIVI_OuvreSuivi());
        SUIVI_FixeMasque(0, toutesClassesSuivi);
    }
    ~EmployeeAudit() override { SUIVI_FermeSuivi(); }
};

TEST_F(EmployeeAudit, NamesWhatChangedWithBothValues)
{
    fiche().FP_Identite_.Nom = "DURAND";
    fiche().FP_Salaire_.EtaPaie = EtatPaie::Calcule;
    fiche().FP_AlsaceMoselle = 1;
    bulletin().LireLigne<F_BNSSAL>(10)->RB_Rub_.EltNombre = Operand::ofValue(35, Operand::Entered);
    deactivate<F_BNSSAL>(20, &F_BNSSAL::RB_Rub_);
    auto& cotisation = bulletin().LireLigne<F_COTSAL>(3000)->CB_Rub_;
    cotisation.Base = Operand::ofValue(1200, Operand::Entered);
    cotisation.Assiette = 2;
    cumuls().LireLigne<F_CUM2SAL>(262)->VC_Cumul_.ModeDePaiement = 2;
    ASSERT_TRUE(save());

    using testing::EndsWith;
    std::vector<std::string> rows;
    for (const QString& row : auditRows({"element", "libelle", "ancienne", "nouvelle"}))
        rows.push_back(row.toStdString());
    EXPECT_THAT(rows, ElementsAre(EndsWith("|DUPONT|DURAND"), EndsWith("|À calculer|Calculé"),
                                  EndsWith("|Non|Oui"), "R20|Retrait d'une rubrique||",
                                  "R10|Nombre|Non saisi|35.00000",
                                  "R3000|Base de cotisation|Non saisi|1200.00000",
                                  "R3000|Assiette|0.00000|2.00000", "A1|Mode de paiement|1|3"));
}

TEST_F(EmployeeAudit, ARaiseTellsASalaryThatCameWithAnImport)
{
    Operand& salary = cumuls().LireLigne<F_CUMSAL>(10001)->VB_.ElementCum;
    for (const double amount : {2500, 2600}) {
        salary.setValue(amount);
        ASSERT_TRUE(save());
    }
    EXPECT_EQ(auditRows({"element", "ancienne", "nouvelle"}),
              QStringList({"C10001|Non saisi|2500.00000", "C10001|2500.00000|2600.00000"}));
}

TEST_F(EmployeeAudit, AChangeThatIsRolledBackLeavesNoRow)
{
    Transaction outer;
    {
        const Transaction undone;
        fiche().FP_Identite_.Nom = "MARTIN";
        ASSERT_TRUE(save());
    }
    fiche().FP_Identite_.Nom = "DURAND";
    ASSERT_TRUE(save());
    EXPECT_TRUE(auditRows({"nouvelle"}).isEmpty());

    ASSERT_TRUE(outer.commit());
    EXPECT_EQ(auditRows({"ancienne", "nouvelle"}), QStringList{"DUPONT|DURAND"});
}

} // namespace
} // namespace ravo::test
