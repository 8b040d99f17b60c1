// Who reports to whom.
#include "core/payroll/employees/subordinates.h"
#include "list_fixture.h"

namespace ravo::test {
namespace {

TEST_F(EmployeeList, ANewSubordinateKeepsOnlyHisOldSuperiorInHistory)
{
    menu(117);
    user.selectRow("FABRE");
    user.command("Liens hiérarchiques");
    EXPECT_FALSE(user.enabled("Ajouter"));
    user.choose("Niveau hiérarchique", "Chef d'équipe");
    user.fill("Suppléant", "0003");
    user.click("OK");
    user.fill("Suppléant", "0005");
    user.click("Ajouter");
    EXPECT_EQ(shown(), "1245");
    user.selectRow("ÉTIENNE");
    user.press(Qt::Key_Return);
    user.command("Enregistrer");
    user.click("Oui");

    select("0003");
    EXPECT_EQ(fiche().FP_MatriculeSuppleant, "0005");
    EXPECT_EQ(files().file<F_SAL>()->SA_NiveauHierarchique, 1);
    select("0002");
    EXPECT_EQ(fiche().FP_MatriculeSuperieurHie, "0003");
    EXPECT_EQ(subordonnesDe("0003").size(), 1u);
    for (int type = 0; type <= TypeHistorique::BTP; ++type) {
        const RecordFile historique = HST_OuvreHistoriqueSalarie(owner(), type, "0002");
        EXPECT_EQ(SFINFO(historique).used, type == TypeHistorique::Poste) << type;
        if (type == TypeHistorique::Poste && hasRecord(SPREMIERE(historique, 1)))
            HST_CopieChamps(type, historique, fiche());
    }
    EXPECT_EQ(fiche().FP_MatriculeSuperieurHie, "0001");
}

TEST_F(EmployeeList, NobodyAboveAnEmployeeJoinsHisTeam)
{
    select("0003");
    fiche().FP_MatriculeSuperieurHie = "0002";
    fiche().FP_NiveauHierarchique = 1;
    save();
    menu(117);
    user.selectRow("FABRE");
    user.command("Liens hiérarchiques");
    user.click("Ajouter");
    user.selectRow("MARTIN");
    user.press(Qt::Key_Return);
    expectMessage(469);
}

TEST_F(EmployeeList, ATeamChangesWholeOrNotAtAll)
{
    Subordonnes team;
    for (const char* matricule : {"0003", "0005"}) {
        select(matricule);
        team.insert(files().file<F_SAL>().recordNumber());
    }
    const ChildProcess other = holdElsewhere("0005");
    EXPECT_EQ(changeSubordonnes("0001", team, {}), IssueSubordonnes::Verrouille);
    EXPECT_EQ(subordonnesDe("0001").size(), 1u);
}

} // namespace
} // namespace ravo::test
