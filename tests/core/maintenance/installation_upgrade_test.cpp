// The files of an older installation, when this version finds them.
#include "core/maintenance/installation/installation_upgrade.h"

#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/maintenance/company/company_lists.h"
#include "core/maintenance/upgrade/upgrade_journal.h"
#include "core/payroll/selection/generator_selection.h"
#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"
#include "core/runtime/system_record.h"
#include "core/session/records/FETATS.h"
#include "core/session/users.h"
#include "core/workstation/program_files.h"
#include "support/company/company_fixture.h"
#include "support/core/sandbox.h"
#include "support/sample/old_company.h"
#include "support/sample/old_folder.h"

#include <QDir>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

class OldInstallationFiles : public ::testing::Test {
protected:
    OldInstallationFiles()
    {
        installHere();
        writeOldInstallationFiles();
    }

    RecordedInteraction user;
};

TEST_F(OldInstallationFiles, Of067StartWithTheirUsersSelectionsAndPlans)
{
    const QByteArray oldSelection = contentOf("GA/SEL00001.SEL");
    installHere();
    const ProgramFiles files;
    EXPECT_EQ(LitEnregistrementSysteme().version.text(), "2.09");

    const auto martin = userByLogin("JM");
    ASSERT_TRUE(martin);
    EXPECT_EQ(martin->US_Nom.text(), "Jeanne Martin");
    EXPECT_TRUE(userPasswordMatches("JM", "secret"));
    EXPECT_FALSE(userPasswordMatches("JM", "autre"));
    EXPECT_TRUE(assistantEnAttente("JM"));

    SelectionGA selection;
    ASSERT_TRUE(SELGA_Lit("SEL00001", selection));
    ASSERT_EQ(selection.nbConditions, 1);
    EXPECT_EQ(selection.conditions()[0].champ.identifiant, 0x1234);
    EXPECT_EQ(selection.conditions()[0].champ.groupe, 7);
    EXPECT_EQ(selection.tris()[0].champ.identifiant, 0x4321);
    EXPECT_EQ(contentOf("UTIL/RVO.DAT").size(), 152);
    EXPECT_EQ(contentOf("UTIL/RVOJM_.INI"), "[RVO]\r\nLANGUE=1\r\n[AUTRE]\r\nA=1\r\n");
    EXPECT_EQ(contentOf("ANCIENS/0.67/GA/SEL00001.SEL"), oldSelection);

    const File<FETATS> reports;
    ASSERT_TRUE(opened(SOUVRIR(reports, "RVO.FGA")));
    SPREMIERE(reports, 0);
    EXPECT_EQ(reports->ET_Titre.text(), "Ancienneté");

    const QString plan = dossierPlansUtilisateur() + "PLAN_U01.UPP";
    ASSERT_TRUE(openCompany(plan));
    EXPECT_EQ(parametresSociete().PS_Raison.text(), "Eléments multi-sociétés");
    const auto constants = openFile<F_CST>();
    BSEL_D_PoseCleConstante(constants, "PRIMEMAIS", 0);
    EXPECT_TRUE(found(SCHERCHER(constants, 1)));
    SFERMER(constants);
    closeCompany();
}

TEST_F(OldInstallationFiles, AreConvertedOnce)
{
    ASSERT_TRUE(CONV_ConvertitInstallation())
        << journalMiseAJour().lines().join('\n').toStdString();
    const QByteArray users = contentOf(nomFichierUtilisateurs());
    ASSERT_TRUE(CONV_ConvertitInstallation());
    EXPECT_TRUE(contentOf(nomFichierUtilisateurs()) == users);
    EXPECT_FALSE(QFile::exists("RVO.F11"));
    EXPECT_TRUE(QFile::exists("ANCIENS/0.67/RVO.F11"));

    // Interrupted after the last file, before its version was written.
    const QByteArray reports = contentOf("RVO.FGA");
    EnregistrementSysteme system = LitEnregistrementSysteme();
    system.version = "0.67";
    EcritEnregistrementSysteme(system);
    QDir().mkdir("CONVERSION.PRETE");
    ASSERT_TRUE(CONV_ConvertitInstallation());
    EXPECT_TRUE(contentOf("RVO.FGA") == reports);
    EXPECT_FALSE(QFile::exists("CONVERSION.PRETE"));
}

TEST_F(OldInstallationFiles, StayAsTheyWereWhenOneCannotBeRead)
{
    writeFile("GA/LISTE.TGA", "abîmé");
    const QByteArray users = contentOf(nomFichierUtilisateurs());
    EXPECT_FALSE(CONV_ConvertitInstallation());
    EXPECT_EQ(LitEnregistrementSysteme().version.text(), "0.67");
    EXPECT_TRUE(contentOf(nomFichierUtilisateurs()) == users);
    DeleteF("GA/LISTE.TGA");
    EXPECT_TRUE(CONV_ConvertitInstallation());
    EXPECT_TRUE(userByLogin("JM"));
}

} // namespace
} // namespace ravo::test
