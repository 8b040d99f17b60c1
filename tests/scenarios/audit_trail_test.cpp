// A session that was started with the audit trail on.
#include "core/platform/switches.h"
#include "employee_fixture.h"
#include "support/database/audit_rows.h"

namespace ravo::test {
namespace {

struct AuditSwitch {
    AuditSwitch() { setArguments({"/SUIVIMODIF"}); }
};

class AuditedSession : AuditSwitch, public EmployeeScenario {};

TEST_F(AuditedSession, AChangeIsRecordedThoughNoBatchHasRunYet)
{
    EXPECT_TRUE(SUIVI_Suit(SuiviBulletin));
    const QString before = employee("0001").SA_Prenom;

    open(PageSalarie::EtatCivil);
    user.fill("Prénom", "Zoé");
    user.command("Enregistrer");
    user.click("Valider"); // the date of the change, for his history

    EXPECT_EQ(auditRows({"cle", "ancienne", "nouvelle"}), QStringList{"0001|" + before + "|Zoé"});
    EXPECT_TRUE(SUIVI_Suit(SuiviBulletin));
}

} // namespace
} // namespace ravo::test
