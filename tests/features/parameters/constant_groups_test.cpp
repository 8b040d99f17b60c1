#include "constant_screens.h"
#include "core/datamodel/records/F_GROUPEBMOD.h"
#include "support/print/printed_pdf.h"

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

TEST_F(ConstantScreens, AGroupHoldsTheChosenCumulsAndStaysWhileAModelUsesIt)
{
    user.run([] { runCommand(492); });
    EXPECT_FALSE(user.rows().join(' ').contains("UTILISATEU"));
    user.command("Créer");
    user.fill("Code", "PRESENCE");
    dismiss(1);
    user.fill("Code", "MIEN");
    for (const auto& [cumul, button] : {std::pair{"H_CONTRAT", "Annuler"}, {"BRUT", "OK"}}) {
        user.click("Choisir les cumuls");
        user.selectRow(cumul);
        user.click("Ajouter");
        user.click(button);
    }
    EXPECT_THAT(user.rows(), ElementsAre(Says("BRUT|")));
    user.command("Enregistrer");

    const auto lien = files().add<F_GROUPEBMOD>();
    PrepareCleGroupeBulletinModele(*lien, 1, "MIEN");
    ASSERT_TRUE(written(SCREER(lien)));
    user.selectRow("MIEN");
    user.command("Supprimer");
    dismiss(3);
    ASSERT_TRUE(written(SDETRUIRE(lien)));
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_FALSE(user.rows().join(' ').contains("MIEN"));
}

TEST_F(ConstantScreens, TheGroupsPrintWithTheirCumuls)
{
    const PrintedPdf pdf;
    user.run([] { runCommand(492); });
    user.command("Imprimer");
    user.fill("Au code", "ABSENCE");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("H_MALADIE"));
    EXPECT_THAT(pdf.text(), ::testing::Not(Holds("H_SUP25")));
}

} // namespace
} // namespace ravo::test
