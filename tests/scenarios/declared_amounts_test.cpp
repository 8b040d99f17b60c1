// The list of the amounts that declarations read from the payroll.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_MONTANTDEF.h"
#include "core/platform/paths.h"
#include "support/program/program_fixture.h"

#include <QAbstractButton>
#include <QDir>

namespace ravo::test {
namespace {

using ::testing::SizeIs;

class DeclaredAmountsScreens : public ProgramTest {
protected:
    static Byte elementOf(const QString& code)
    {
        for (const F_MONTANTDEF& each : records(openFile<F_MONTANTDEF>(), 1)) {
            if (each.MDF_CodeMontant == code)
                return each.MDF_Element;
        }
        return 0xFF;
    }
};

TEST_F(DeclaredAmountsScreens, AreDefinedThenChanged)
{
    user.command("Tous les montants");
    user.command("Définir les montants");
    EXPECT_THAT(user.boxText(), Says("sont définis"));
    user.press(Qt::Key_Return);
    EXPECT_THAT(user.rows(), SizeIs(16));
    ASSERT_EQ(elementOf("BASE_BRUTE"), 1);

    const auto change = [this] {
        user.selectRow("BASE_BRUTE");
        user.command("Modifier");
        user.click("Modifier");
        EXPECT_EQ(user.text("Rubrique"), "2200");
        user.choose("Élément", "Montant salarial");
        user.click("OK");
    };
    change();
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
    EXPECT_EQ(elementOf("BASE_BRUTE"), 1) << "given up";
    change();
    user.command("Enregistrer");
    EXPECT_EQ(elementOf("BASE_BRUTE"), 3);

    // A line that was changed is not given up in silence, nor removed.
    user.selectRow("BASE_BRUTE");
    user.command("Modifier");
    user.click("Modifier");
    user.choose("Élément", "Base");
    user.press(Qt::Key_Escape);
    user.click("Enregistrer");
    user.click("Retirer");
    user.click("Non");
    user.command("Enregistrer");
    EXPECT_EQ(elementOf("BASE_BRUTE"), 1);
    user.command("Modifier");
    user.click("Retirer");
    user.click("Oui");
    user.command("Enregistrer");
    EXPECT_EQ(elementOf("BASE_BRUTE"), 0xFF);
}

TEST_F(DeclaredAmountsScreens, OneIsCreatedAndReopenedFromTheMenus)
{
    user.command("Nouveau montant");
    user.fill("Code", "PRIMES");
    user.fill("Intitulé", "Primes de l'année");
    user.fill("Correspondance", "S99");
    EXPECT_THAT(user.boxText(), Says("n'existe pas"));
    user.press(Qt::Key_Escape);
    user.fill("Correspondance", "S41.G01.00.063.001");
    user.command("Enregistrer");
    user.press(Qt::Key_Escape);
    user.command("Modifier un montant");
    user.selectRow("PRIMES");
    user.command("Choisir");
    EXPECT_EQ(user.text("Intitulé"), "Primes de l'année");
}

TEST_F(DeclaredAmountsScreens, AnAmountInPartsHasNoCumulsAndAsksTheCodeOfEachItem)
{
    QDir().mkpath(productPath("RSC/XML"));
    writeFile(productPath("RSC/XML/ZLstMontants.xml"), R"(<Liste><Colonnes>
        <Colonne PrimaryKey="true" Selected="true"><Caption>Code</Caption><Length>30</Length></Colonne>
        <Colonne PrimaryKey="false" Selected="true"><Caption>Libellé</Caption><Length>60</Length></Colonne>
        <Colonne PrimaryKey="false" Selected="true"><Caption>Nature</Caption><Length>10</Length></Colonne>
        <Colonne PrimaryKey="false" Selected="true"><Caption>Codes</Caption><Length>20</Length></Colonne></Colonnes>
        <Data><EnregNo><A>MOTIFS</A><B>Motifs</B><C>Enuméré</C><D>S41.G01.00.006</D></EnregNo></Data>
        </Liste>)");
    user.command("Nouveau montant");
    user.fill("Code", "PARTS");
    EXPECT_FALSE(user.enabled("Appartenance"));
    user.fill("Correspondance", "MOTIFS");
    for (const auto* button : user.screen().findChildren<QAbstractButton*>())
        EXPECT_FALSE(button->text().contains("cumuls") && button->isEnabled());
    user.click("Ajouter");
    user.selectRow("Salaire de base");
    user.command("Choisir");
    EXPECT_FALSE(user.enabled("Correspondance")) << "its line was made for it";
    user.click("Modifier");
    user.click("Code déclaré");
    user.press(Qt::Key_F5);
    user.selectRow("Démission");
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.text("Code déclaré"), "010");
    user.click("OK");
    user.command("Enregistrer");
    QStringList codes;
    for (const F_MONTANTDEF& each : records(openFile<F_MONTANTDEF>(), 1)) {
        if (each.MDF_CodeMontant == "PARTS")
            codes << each.MDF_CodeItem;
    }
    EXPECT_EQ(codes, QStringList("010"));
}

} // namespace
} // namespace ravo::test
