#include "constant_screens.h"
#include "core/session/rights.h"
#include "features/parameters/constants/constant_trees.h"
#include "support/print/printed_pdf.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/lists/tree_field.h"

#include <QScopeGuard>
#include <QTreeWidget>

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::Not;

TEST_F(ConstantScreens, TheListNarrowsByKindAndMemoAndMayBeOnlyConsulted)
{
    const auto restore = qScopeGuard([] { currentRights() = {}; });
    currentRights().set(DroitConstante::Modifier, noRights);
    currentRights().set(11807, allRights);
    openList();
    const auto codes = [&] {
        QStringList rows = user.rows();
        return rows.join('|').split('|');
    };
    QTreeWidget& tree = user.screen().find<TTreeVChamp>()->view();
    user.run([&] { tree.setCurrentItem(tree.findItems("Test", Qt::MatchRecursive).at(0)); });
    EXPECT_THAT(codes(), Contains("CET_BASE"));
    EXPECT_THAT(codes(), Not(Contains("ABS_BULL")));
    user.command("Arborescence");
    EXPECT_EQ(user.screenNumber(), 265);
    EXPECT_THAT(codes(), Contains("ABS_BULL"));
    user.command("Arborescence");
    user.click("Dates");
    user.click(*user.screen().find<TList2>());
    EXPECT_THAT(codes(), Contains("AGE"));
    EXPECT_THAT(codes(), Not(Contains("ABS_BULL")));

    user.selectRow("SAMEDIS");
    user.command("Modifier");
    EXPECT_EQ(user.screenNumber(), 586);
    EXPECT_TRUE(user.screen().EnConsultation());
}

TEST_F(ConstantScreens, TheTreesEndAtACycleAndAtAnUnknownCode)
{
    defineConstant("PING", ConstanteCalcul, [](F_CST& c) {
        c.CT_Constante1 = Operand::ofCode(u"PONG");
        c.CT_Operande1 = int(Operateur::Plus);
        c.CT_Constante2 = Operand::ofCode(u"PERDUE");
    });
    defineConstant("PONG", ConstanteValeur,
                   [](F_CST& c) { c.CT_Constante1 = Operand::ofCode(u"PING"); });
    for (const auto open :
         {CSTDEP_G_AfficheDependances, CST_X_AfficheComposition, CSTARB_AfficheArbre}) {
        user.run([open] { open("PING"); });
        QTreeWidget& tree = user.screen().find<TTreeVChamp>()->view();
        user.run([&] { tree.topLevelItem(0)->child(0)->setExpanded(true); });
        const QTreeWidgetItem* root = tree.topLevelItem(0);
        ASSERT_EQ(root->childCount(), 2);
        EXPECT_THAT(root->child(1)->text(0), Says("PERDUE (constante inconnue)"));
        ASSERT_EQ(root->child(0)->childCount(), 1);
        EXPECT_THAT(root->child(0)->child(0)->text(0), Says("PING (référence circulaire)"));
        if (const int retrait = tree.indentation(); open == CST_X_AfficheComposition) {
            user.press(Qt::Key_Right, Qt::ControlModifier);
            EXPECT_GT(tree.indentation(), retrait);
            for (int presses = 0; presses < 9; ++presses)
                user.press(Qt::Key_Left, Qt::ControlModifier);
            EXPECT_EQ(tree.indentation(), 0);
        }
        user.press(Qt::Key_Escape);
    }
}

TEST_F(ConstantScreens, ThePrintGivesDefinitionsAndUses)
{
    defineScale("CSG_Z", 3);
    const PrintedPdf pdf;
    openList();
    user.command("Imprimer");
    user.fill("Du code", "TRANCHE_");
    user.fill("Au code", "TRANCHE_");
    EXPECT_EQ(user.text("Du code") + " " + user.text("Au code"), "TRANCHE_1 TRANCHE_D");
    user.fill("Du code", "CET_BASE");
    user.fill("Au code", "CSG_Z");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Si TRANCHE_12 > TRANCHE_1"));
    EXPECT_THAT(pdf.text(), Holds("Si 100 <= 250 < 200 Alors CSG_Z = 2"));
    EXPECT_THAT(pdf.text(), Not(Holds("ANCIENNETE")));

    user.command("Imprimer");
    user.choose("Édition", "Utilisations");
    user.click("Aucun");
    user.click("Imprimer");
    dismiss(138);
    user.click("Prédéfinie");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Sert à CET_BASE"));
}

TEST_F(ConstantScreens, DeletingOneThatIsInUseSaysWhatWillReadAZero)
{
    openList();
    user.selectRow("TRANCHE_2");
    user.command("Supprimer");
    EXPECT_THAT(user.boxText(), Says("(rubrique 5110, rubrique 5210, rubrique 5310, CET_BASE)"));
    user.click("Supprimer");
    EXPECT_FALSE(readConstante("TRANCHE_2"));

    user.selectRow("HORAISOC");
    user.command("Supprimer");
    EXPECT_THAT(user.boxText(),
                Says("bulletin modèle 1, bulletin modèle 2, bulletin modèle 3, …, salarié 0001)"));
}

TEST_F(ConstantScreens, EveryTabOfThePlanListsSomething)
{
    openList();
    for (const auto& [tab, memo] :
         std::vector<std::pair<const char*, const char*>>{{"Taux", "TAUX"},
                                                          {"Plafonds", "PLAF"},
                                                          {"Base", "BASE"},
                                                          {"Temps", "TEMPS"},
                                                          {"Congés", "CONGE"},
                                                          {"Dates", "DATE"},
                                                          {"Cumuls", "CUMUL"},
                                                          {"Net", "NET"},
                                                          {"Épargne", "EPARG"}}) {
        user.click(tab);
        user.click(*user.screen().find<TList2>());
        QStringList inSight = user.rows(); // a long list has no others
        inSight.removeAll("||||||");
        EXPECT_THAT(inSight, ::testing::Each(Says(memo)));
        EXPECT_FALSE(inSight.isEmpty()) << tab;
    }
}

} // namespace
} // namespace ravo::test
