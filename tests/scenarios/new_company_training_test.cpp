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
    typeInCell(0, "Heures", "140");
    typeInCell(0, "Heures", "14"); // on working time, as nothing else was typed
    user.click("Coûts");
    typeInCell(2, "Nature", "001"); // after the salary and the charges
    for (int row = 0; row < 3; ++row) {
        typeInCell(row, "Financement", "003");
        typeInCell(row, "Financeur", "002");
    }
    typeInCell(2, "Réel", "1450");
    user.command("Enregistrer");
    ASSERT_EQ(user.rows().filter("EXC1").size(), 1) << user.boxText().toStdString();
    user.selectRow("EXC1");
    user.command("Participants");
    user.command("Créer");
    user.fill("Salarié", "1"); // as he types it, without the blanks of the form
    EXPECT_THAT(user.boxText(), ::testing::Not(Says("existe pas")));
    user.command("Enregistrer");
    leave();
    ASSERT_EQ(participants("EXC1").size(), 1);
    const Participation enrolled = readParticipation(participants("EXC1")[0]);
    EXPECT_EQ(enrolled.conventions.at(0).PTC_NbHeuresAbsenceSociete, 14);
    EXPECT_EQ(enrolled.dates.at(0).date.PDS_NbHeuresAbsenceSociete, 14);

    user.command("Calculer les bulletins");
    company.finish("Calculer", "calculé");
    leave();
    OnFile paid(participants("EXC1")[0].SA_Matricule);
    const auto cumul = [&](int numero) { return paid.cumul(numero).VB_.ValeurCum_.Intermediaire; };
    const double brut = cumul(Cumul::Brut);
    const double hour =
        (brut + cumul(Cumul::CotisationsPatronales)) / cumul(Cumul::HeuresRemunerees);
    ASSERT_GT(brut, 0);

    user.command("Déclaration 2483");
    user.click("Calculer la 2483");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == 1275; }))
        << user.boxText().toStdString();
    const auto amount = [this](const char* label) {
        return user.text(label).remove(QChar(0xA0)).remove(' ').replace(',', '.').toDouble();
    };
    user.click("Effectifs et heures");
    user.click("Dépenses");
    EXPECT_NEAR(amount("Salaires versés"), brut, 0.51);
    EXPECT_NEAR(amount("Total des dépenses"), 1450 + 14 * hour, 1);
}

} // namespace
} // namespace ravo::test
