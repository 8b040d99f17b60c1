// Users and their rights.
#include "app/shell/commands/main_menu.h"
#include "app/shell/users/rights_screen.h"
#include "app/shell/users/user_screen.h"
#include "core/datamodel/company/company_folders.h"
#include "core/platform/desktop.h"
#include "core/runtime/program.h"
#include "core/session/commands.h"
#include "core/session/function_list.h"
#include "core/session/processings.h"
#include "core/session/rights_files.h"
#include "core/session/users.h"
#include "support/program/program_fixture.h"

#include <QAction>
#include <QProcess>

namespace ravo::test {
namespace {

class Users : public ProgramTest {
protected:
    void create(const QString& code, const QString& name, const QString& password)
    {
        user.command("Créer");
        user.fill("Code", code);
        user.fill("Nom", name);
        user.fill("Nouveau mot de passe", password);
        user.fill("Confirmation", password);
        user.click("Enregistrer");
    }

    // The administrator's session stays open around it.
    void actAs(const QString& code)
    {
        setCurrentUserCode(code);
        ASSERT_TRUE(UFILED_ChargeDroitsUtilisateur(code));
        window().refresh();
    }
};

TEST_F(Users, AUserWithAllRightsButOneIsRefusedThatOneAndTheUsersList)
{
    user.command("Liste des utilisateurs");
    create("MDU", "Marie Dupont", "Tilleul7");
    if (user.screenNumber() == EcranFicheUtilisateur)
        user.click("Fermer");
    user.selectRow("Marie Dupont");
    user.command("Droits");
    user.click("Tout autoriser");
    user.selectRow("Outils");
    user.click("Interdire");
    user.click("Enregistrer");
    user.command("Fermer");
    ASSERT_TRUE(userPasswordMatches("MDU", "Tilleul7"));

    actAs("MDU");
    EXPECT_TRUE(UFILED_FonctionAutorisee(11900));
    for (const int commande : {51, 47}) {
        user.run([=] { runCommand(commande); });
        EXPECT_EQ(user.messages().back(), 50);
        user.click("OK");
        EXPECT_EQ(user.screenNumber(), 0);
    }

    actAs(codeAdministrateur);
    const QString typed = DonneRepertoireSociete() + "SG001GHR.MDU"; // in an input grid
    writeFile(typed, "lines");
    user.command("Liste des utilisateurs");
    user.selectRow("Marie Dupont");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_FALSE(findUser("MDU"));
    EXPECT_FALSE(readRights("MDU"));
    EXPECT_FALSE(userHasEntry("MDU"));
    EXPECT_FALSE(QFile::exists(typed));
}

TEST_F(Users, ADamagedFileGivesNobodysCodeAndPasswordAway)
{
    ASSERT_TRUE(OPUT_CreeUtilisateur("MDU", "Marie Dupont", "Tilleul7"));
    ASSERT_TRUE(OPUT_CreeUtilisateur("JPM", "Jean Martin", "Erable8"));
    user.command("Liste des utilisateurs");
    const QByteArray sound = contentOf(nomFichierUtilisateurs());
    // The root of an index begins with its number of entries, of which some or all are lost.
    for (const char* left : {"0000", "0001"}) {
        QByteArray damaged = sound;
        for (qsizetype block = damaged.size() - 1024; block > 0; block -= 1024) {
            if (damaged.mid(block, 2) == QByteArray::fromHex("0003"))
                damaged.replace(block, 2, QByteArray::fromHex(left));
        }
        ASSERT_NE(damaged, sound);
        writeFile(nomFichierUtilisateurs(), damaged);
        EXPECT_FALSE(OPUT_CreeUtilisateur("MDU", "Autre", "autre"));
        EXPECT_TRUE(userPasswordMatches("MDU", "Tilleul7"));
        user.command("Créer");
        user.takeErrors();
        user.fill("Code", "MDU");
        EXPECT_FALSE(user.takeErrors().isEmpty());
        EXPECT_FALSE(user.focusedLabel() == "Nom");
        writeFile(nomFichierUtilisateurs(), sound);
        user.click("Fermer");
    }
}

TEST_F(Users, ColoursAreKeptInHisRecord)
{
    ASSERT_TRUE(OPUT_CreeUtilisateur("MDU", "Marie Dupont", ""));
    user.command("Liste des utilisateurs");
    user.selectRow("Marie Dupont");
    user.command("Couleurs");
    user.click("Noir et blanc");
    user.choose("Menus", "Rouge");
    user.click("Fermer");
    user.click("Enregistrer");
    EXPECT_EQ(findUser("MDU")->US_Attributs[0], 7);
    EXPECT_EQ(findUser("MDU")->US_Couleurs[0], 116);
}

TEST_F(Users, ACodeThatCouldNameAnotherFolderIsRefused)
{
    user.command("Liste des utilisateurs");
    user.command("Créer");
    user.fill("Code", "../");
    EXPECT_THAT(user.boxText(), Says("lettres ou chiffres"));
}

TEST_F(Users, ANewUserIsRefusedEveryCommandThatReadsOrChangesThePayroll)
{
    // Quitting, opening and closing, windows, help, the viewer, his preferences.
    const std::set<int> open = {0,   1,   7,   8,   9,   22,  24,   26,   28,   71,   76,   77,  78,
                                246, 257, 499, 646, 647, 648, 1029, 1031, 7952, 7953, 8036, 8037};
    ASSERT_TRUE(OPUT_CreeUtilisateur("MDU", "Marie Dupont", "") && UFILED_CreeDroitsDefaut("MDU"));
    user.command("Fermer la société");
    actAs("MDU");
    user.run([this] { window().root.ROOTUNIT_OuvreSociete(sampleCompanyPath()); });
    user.press(Qt::Key_Escape); // the assistant that greets him
    int sent = 0;
    for (const int commande : registeredCommands()) {
        if (open.contains(commande))
            continue;
        user.run([=] { runCommand(commande); });
        EXPECT_TRUE(user.screenNumber() != 0 && user.boxText().contains("pas le droit"))
            << commande;
        for (int i = 0; i < 5 && user.screenNumber() != 0; ++i)
            user.press(Qt::Key_Escape);
        ++sent;
    }
    EXPECT_GT(sent, 60);
    actAs(codeAdministrateur);
}

TEST_F(Users, FreeingOneWhoseProgramStillRunsIsAskedAboutFirst)
{
    ASSERT_TRUE(OPUT_CreeUtilisateur("MDU", "Marie Dupont", "") && UFILED_CreeDroitsDefaut("MDU"));
    const auto connected = [] { return usersWithEntries(fichierTraitements()).contains("MDU"); };
    QProcess other;
    other.start(builtProgram("Ravo32"), {"/U=Marie Dupont"});
    ASSERT_TRUE(user.waitFor(connected, 60'000));
    user.command("Liste des utilisateurs");
    user.selectRow("Marie Dupont");
    user.command("Libérer");
    EXPECT_THAT(user.boxText(), Says("fonctionne encore"));
    user.click("Non");
    EXPECT_TRUE(connected());

    other.kill();
    other.waitForFinished();
    user.command("Libérer");
    EXPECT_THAT(user.boxText(), Says("ont été libérées"));
    EXPECT_FALSE(connected());
}

TEST_F(Users, AllSixteenLevelsAreEdited)
{
    std::uint16_t rights = 0x0001;
    user.run([&] { editNiveaux("Salariés", rights); });
    user.click("15");
    user.click("OK");
    EXPECT_EQ(rights, 0x8001);
}

TEST_F(Users, TheLevelsOfAMenuLimitWhatIsAllowedInIt)
{
    constexpr int printPayslips = 13300;
    constexpr int history = 17100;
    RightsTable rights;
    rights.set(printPayslips, allRights);
    rights.set(history, noRights);
    user.run([&] { EcranConfidentialite(rights, "Marie"); });
    user.selectRow("Paie du mois");
    for (const char* button : {"Niveaux", "Aucun", "0", "OK", "Enregistrer"})
        user.click(button);
    EXPECT_TRUE(rights.allows(printPayslips, 0));
    EXPECT_FALSE(rights.allows(printPayslips, 5));
    EXPECT_FALSE(rights.allows(history, 0));
}

// Three employees' levels, a forbidden deletion, a record that the director's level withholds.
TEST_F(Users, LevelsChangeWhereTheUserChangesThemAndNowhereElse)
{
    constexpr int employees = 11700, record = 11702, deletion = 11703, payslips = 13300;
    RightsTable rights;
    rights.set(employees, 0x000F);
    rights.set(record, 0x0007);
    rights.set(deletion, noRights);
    rights.set(payslips, 0x7FFF);
    const RightsTable limited = rights;
    const auto looksAt = [&](const char* row, std::initializer_list<const char*> clicks) {
        user.selectRow(row);
        user.click("Niveaux");
        for (const char* button : clicks)
            user.click(button);
        user.click("OK");
    };
    user.run([&] { EcranConfidentialite(rights, "Marie"); });
    for (const Fonction& heading : functionList()) {
        if (heading.parentKey().isEmpty()) {
            user.selectRow(heading.label());
            user.click("Niveaux");
            if (user.screenNumber() == EcranNiveaux)
                user.click("OK");
        }
    }
    user.click("Enregistrer");
    EXPECT_TRUE(rights == limited);

    user.run([&] { EcranConfidentialite(rights, "Marie"); });
    looksAt("Salariés", {"0"});
    user.click("Enregistrer");
    EXPECT_EQ(rights.find(employees)->rights, 0x000E);
    EXPECT_EQ(rights.find(record)->rights, 0x0006);
    EXPECT_EQ(rights.find(deletion)->rights, noRights);
    EXPECT_EQ(rights.find(payslips)->rights, 0x7FFF);

    // Level 3 is allowed for some of them only: given to all, then to none, then as it was.
    user.run([&] { EcranConfidentialite(rights, "Marie"); });
    looksAt("Salariés", {"3", "3", "3"});
    user.click("Enregistrer");
    EXPECT_EQ(rights.find(employees)->rights, 0x000E);
    EXPECT_EQ(rights.find(record)->rights, 0x0006);
    user.run([&] { EcranConfidentialite(rights, "Marie"); });
    looksAt("Salariés", {"3", "3"});
    user.click("Enregistrer");
    EXPECT_EQ(rights.find(employees)->rights, 0x0006);

    // Forbidden by mistake, and on the list where a record is still withheld.
    const RightsTable before = rights;
    user.run([&] { EcranConfidentialite(rights, "Marie"); });
    user.selectRow("Salariés");
    for (const char* button : {"Interdire", "Autoriser", "Enregistrer"})
        user.click(button);
    for (const int function : {employees, record, deletion, payslips})
        EXPECT_EQ(rights.find(function)->rights, before.find(function)->rights) << function;

    // So it is when the levels were chosen a moment ago.
    user.run([&] { EcranConfidentialite(rights, "Marie"); });
    looksAt("Paie du mois", {"5"});
    for (const char* button : {"Interdire", "Autoriser", "Enregistrer"})
        user.click(button);
    EXPECT_EQ(rights.find(payslips)->rights, 0x7FDF);

    // "Aucun" means each level, also one that only some of them have.
    user.run([&] { EcranConfidentialite(rights, "Marie"); });
    looksAt("Salariés", {"Aucun"});
    user.click("Enregistrer");
    for (const int function : {employees, record, deletion})
        EXPECT_EQ(rights.find(function)->rights, noRights);
}

TEST_F(Users, OneWhoIsGivenASystemAccountSignsOnByIt)
{
    user.command("Liste des utilisateurs");
    user.command("Créer");
    user.fill("Nom", "Marie Dupont");
    user.click("Nom de connexion");
    user.press(Qt::Key_F5);
    user.selectRow(systemAccount());
    user.click("OK");
    user.click("Enregistrer");

    ASSERT_TRUE(userBySystemAccount());
    EXPECT_EQ(userBySystemAccount()->US_Code, "AAA");
    EXPECT_FALSE(userByLogin(systemAccount()));

    // Without that account, nobody may come in under his name before he has a password.
    user.command("Modifier");
    user.click("Identifié par son compte système");
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("mot de passe"));
    user.click("OK");
    EXPECT_FALSE(userByLogin(systemAccount()));
    for (const char* field : {"Nouveau mot de passe", "Confirmation"})
        user.fill(field, "Tilleul7");
    user.click("Enregistrer");
    ASSERT_TRUE(userByLogin(systemAccount()));
    EXPECT_FALSE(authenticates(*userByLogin(systemAccount()), ""));
}

TEST_F(Users, ALookAtAListIsNoRightToWhatItLeadsTo)
{
    struct Road {
        int list;
        const char* command;
    };
    for (const auto& [list, command] : {Road{117, "Valeurs des rubriques"},
                                        {117, "Nouvelle alerte"},
                                        {117, "Définir ses alertes"},
                                        {186, "Générer le fichier EDI"},
                                        {186, "Imprimer les formulaires"}}) {
        RightsTable& rights = currentRights();
        for (RightsTable::Entry& entry : rights.entries)
            entry.rights = noRights;
        for (const int function : {list * 100, list * 100 + 7})
            rights.set(function, allRights);
        window().refresh();
        user.run([list] { runCommand(list); });
        user.command(command);
        EXPECT_THAT(user.boxText(), Says("pas le droit")) << command;
        for (int i = 0; i < 5 && user.screenNumber() != 0; ++i)
            user.press(Qt::Key_Escape);
    }
}

} // namespace
} // namespace ravo::test
