// A real company whose file is cut or altered, from its opening to its calculation.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company_opening.h"
#include "support/core/sandbox.h"
#include "support/database/damage.h"
#include "support/database/sql_server.h"
#include "support/payroll/payroll_fixture.h"

namespace ravo::test {
namespace {

class DamagedCompany : public OnTheEngine, public PayrollTest {};

TEST_F(DamagedCompany, IsRefusedWithAMessageOrCalculatedButNeverEndsTheProgram)
{
    hirePaid("0001", 2000);
    hirePaid("0002", 4500, ModeleCadre);
    ASSERT_EQ(calculateAll().calcules, 2);

    int refused = 0, calculated = 0;
    forEachDamage(contentOf(GSOC_CheminBase()), 120, [&](const QByteArray& content) {
        closeCompany();
        writeFile("ABIMEE.RVB", content);
        user.errors.clear();
        user.messages.clear();
        if (!openCompany("ABIMEE.RVB")) {
            ++refused;
            EXPECT_FALSE(user.errors.isEmpty() && user.messages.empty());
            return;
        }
        FileOwner owner;
        CalculParLot calcul(owner, lot);
        for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
            calcul.BCAL_G_CalculeSalarie();
        calculated += calcul.finish().calcules == 2;
    });
    EXPECT_GE(refused, 12);
    EXPECT_GT(calculated, 0);
}

} // namespace
} // namespace ravo::test
