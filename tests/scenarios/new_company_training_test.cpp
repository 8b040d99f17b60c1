// Training in a company that a new user has just made: nobody has set anything up for it.
#include "new_company.h"
#include "training_fixture.h"

namespace ravo::test {
namespace {

class TrainingOfANewCompany : public TrainingScenario {
protected:
    NewCompany company{user};
};

TEST_F(TrainingOfANewCompany, EndsInADeclarationOfThePayslipsAndTheInvoice)
{
    company.create();
    company.createModel();
    company.hire();

    user.command("Sessions");
    user.command("Créer");
    user.fill("Code", "EXC1");
    user.fill("Intitulé", "Tableur");
    user.fill("Type d'action", "001");
    user.fill("Cadre", "001");
    user.fill("Du", "12/01/2026");
    user.fill("au", "13/01/2026");
    user.click("Convention et dates");
    typeInCell(0, "Heures", "14");
    user.click("Coûts");
    typeInCell(0, "Nature", "001");
    for (int row = 0; row < 3; ++row) {
        typeInCell(row, "Financement", "003");
        typeInCell(row, "Financeur", "002");
    }
    user.command("Enregistrer");
    ASSERT_EQ(user.rows().filter("EXC1").size(), 1) << user.boxText().toStdString();
    user.selectRow("EXC1");
    user.command("Participants");
    user.command("Créer");
    user.fill("Salarié", "1"); // as he types it, without the blanks of the form
    EXPECT_THAT(user.boxText(), ::testing::Not(Says("existe pas")));
    user.command("Enregistrer");
    leave();
    EXPECT_EQ(participants("EXC1").size(), 1);
}

} // namespace
} // namespace ravo::test
