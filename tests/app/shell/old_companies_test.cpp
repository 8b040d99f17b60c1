// Taking over a company of the old version, from the menu to its list of employees.
#include "app/shell/root/root_screens.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/platform/paths.h"
#include "support/core/sandbox.h"
#include "support/database/write_faults.h"
#include "support/program/program_fixture.h"
#include "support/sample/old_folder.h"

namespace ravo::test {
namespace {

class OldCompanies : public ProgramTest {
protected:
    // Takes the only company that is listed, whose password is "secret".
    void take(const QString& file)
    {
        user.selectRow("Ancienne société");
        user.fill("Nouveau fichier", file);
        user.click("Reprendre");
        user.fill("Mot de passe de la société", "autre");
        user.click("OK");
        EXPECT_THAT(user.boxText(), Says("mot de passe"));
        user.press(Qt::Key_Escape);
        user.fill("Mot de passe de la société", "secret");
        user.click("OK");
        for (int i = 0; i < 10 && user.screenNumber() != 0; ++i)
            user.press(Qt::Key_Escape);
        EXPECT_EQ(GSOC_NomBase().toUpper(), file.toUpper() + ".RVB");
        EXPECT_TRUE(SocieteCourante->DonnePSC().checkPassword("secret"));
    }
};

TEST_F(OldCompanies, OneIsFoundBelowTheChosenFolderAndOpensOnceItsPasswordIsKnown)
{
    const int employees = int(SFINFO(openFile<F_SAL>(), true).used);
    const QString name = parametresSociete().PS_Raison;
    writeOwnFormatInstallation(productPath("DISQUE/PAIE"), "secret");

    user.command("Reprendre");
    ASSERT_EQ(user.screenNumber(), EcranRepriseCopie);
    user.fill("Ancienne installation", productPath("DISQUE"));
    EXPECT_TRUE(user.rows().isEmpty());
    user.click("Chercher la suivante");
    EXPECT_THAT(user.text("Ancienne installation"), Says("DISQUE/PAIE"));
    take("reprise");
    EXPECT_EQ(parametresSociete().PS_Raison.text(), name);
    EXPECT_EQ(int(SFINFO(openFile<F_SAL>(), true).used), employees);
}

TEST_F(OldCompanies, TheSearchStartsAgainFromTheFolderThatWasTyped)
{
    for (const char* folder : {"DISQUE/A", "DISQUE/B"})
        writeOwnFormatInstallation(productPath(folder), "secret");
    user.command("Reprendre");
    user.fill("Ancienne installation", productPath("DISQUE"));
    for (const char* next :
         std::array<const char*, 4>{"DISQUE/A", "DISQUE/B", nullptr, "DISQUE/A"}) {
        user.click("Chercher la suivante");
        if (next)
            EXPECT_THAT(user.text("Ancienne installation"), Says(next));
        else
            user.press(Qt::Key_Return); // there is no other
    }
}

TEST_F(OldCompanies, OneThatCannotBeWrittenLeavesTheOpenCompanyAndSaysWhy)
{
    const QString own = GSOC_CheminBase();
    writeOwnFormatInstallation(productPath("PAIE"), "secret");
    user.command("Reprendre");
    user.fill("Ancienne installation", productPath("PAIE"));
    user.selectRow("Ancienne société");
    user.fill("Nouveau fichier", "reprise");
    user.click("Reprendre");
    user.fill("Mot de passe de la société", "secret");
    {
        const FailingWrite refused(200);
        user.click("OK");
        EXPECT_TRUE(refused.reached());
    }
    EXPECT_THAT(user.boxText(), Says("aucune société n'est créée"));
    user.takeErrors(); // of the disk
    for (int i = 0; i < 10 && user.screenNumber() != 0; ++i)
        user.press(Qt::Key_Escape);
    // Any other error fails the test.
    EXPECT_EQ(GSOC_CheminBase(), own);
}

TEST_F(OldCompanies, RawFilesAreConverted)
{
    const int employees = int(SFINFO(openFile<F_SAL>(), true).used);
    writeRawInstallation(productPath("PAIE"), "secret");
    user.command("Convertir");
    ASSERT_EQ(user.screenNumber(), EcranRepriseConversion);
    user.fill("Ancienne installation", productPath("PAIE"));
    take("convertie");
    EXPECT_EQ(parametresSociete().PS_Raison.text(), "Ancienne société");
    EXPECT_EQ(int(SFINFO(openFile<F_SAL>(), true).used), employees);
}

} // namespace
} // namespace ravo::test
