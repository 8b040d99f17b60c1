// Creating, opening, leaving and deleting companies, from the main window.
#include "app/shell/backdrop.h"
#include "app/shell/commands/command_checks.h"
#include "app/shell/commands/main_menu.h"
#include "app/shell/company/template_screens.h"
#include "app/shell/root/root_screens.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CPG.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_PARFOR_ETA.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/maintenance/company/company_lists.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/runtime/file_names.h"
#include "core/runtime/program.h"
#include "core/session/commands.h"
#include "core/session/company_processings.h"
#include "core/session/presence.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/rights_files.h"
#include "core/session/users.h"
#include "support/database/sql_server.h"
#include "support/program/program_fixture.h"
#include "toolkit/windows/layout/pages.h"

#include <QAction>
#include <QProcess>
#include <QTabBar>
#include <QTextBrowser>

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::Not;

template <typename R>
int countOf()
{
    return int(SFINFO(openFile<R>(), true).used);
}

class Companies : public ProgramTest {
protected:
    void run(int commande)
    {
        user.run([=] { runCommand(commande); });
    }

    void open(const QString& name)
    {
        user.file = productPath(name);
        run(CommandeRacine::Ouvrir);
    }

    // Leaves whatever screens follow a creation.
    void closeScreens()
    {
        for (int i = 0; i < 10 && user.screenNumber() != 0; ++i)
            user.press(Qt::Key_Escape);
    }

    // Another company beside the open one, which stays open.
    QString makeCompany(
        const QString& name, const std::function<void()>& change = [] {})
    {
        const QString path = productPath(name);
        const QString current = GSOC_CheminBase();
        user.run([&] {
            window().root.ROOTUNIT_FermeSociete();
            ASSERT_TRUE(createCompany(path, {.raison = name}));
            change();
            closeCompany();
            window().root.ROOTUNIT_OuvreSociete(current);
        });
        return path;
    }

    // An entry of the company's processing file, as another program leaves it.
    static void enter(const QString& company, const QString& code, int numero)
    {
        const auto file = PRG_X_OuvreFichierReseau(company).as<F_INSTANCE>();
        file->IN_Proprietaire = "SOC";
        file->IN_Utilisateur = code;
        file->IN_Numero = numero;
        ASSERT_TRUE(written(SCREER(file)));
    }
};

TEST_F(Companies, OneIsCreatedFromTheStandardPlanAndFoundAgainInTheRecentMenu)
{
    const int standardItems = countOf<F_RUB>();
    user.command("Fermer la société");
    ASSERT_EQ(user.screenNumber(), EcranAccueil);
    EXPECT_FALSE(window().menu().action(CommandeRacine::Fermer)->isEnabled());

    user.click("Créer une société");
    user.fill("Raison sociale", "Éts Martin & Fils");
    EXPECT_EQ(user.text("Nom du fichier"), "ETS-MARTIN-FILS");
    user.click("Suivant");
    user.click("Créer");
    closeScreens();

    ASSERT_EQ(GSOC_NomBase(), "ETS-MARTIN-FILS.RVB");
    EXPECT_THAT(window().windowTitle(), Says("Éts Martin & Fils"));
    EXPECT_EQ(countOf<F_RUB>(), standardItems);
    EXPECT_EQ(countOf<F_BMOD>(), 5); // ready for the usual contracts
    EXPECT_FALSE(SocieteCourante->DonnePSC().hasPassword());
    EXPECT_THAT(window().backdrop().advice(), Says("premier salarié"));

    // What the next start will read.
    EXPECT_THAT(RecentCompanies().paths(), ElementsAre(GSOC_CheminBase(), sampleCompanyPath()));
    run(CommandeRacine::PremiereRecente + 1);
    EXPECT_EQ(GSOC_NomBase(), "DEMO.RVB");
    user.command("Fermer la société");
    user.selectRow("Éts Martin & Fils");
    user.click("Ouvrir");
    EXPECT_EQ(GSOC_NomBase(), "ETS-MARTIN-FILS.RVB");
    EXPECT_EQ(user.screenNumber(), 0);
}

TEST_F(Companies, AUserPlanIsCreatedThenLeftForTheCompanyThatWasOpen)
{
    const int standardItems = countOf<F_RUB>();
    run(CommandeRacine::Creer);
    user.fill("Raison sociale", "Bâtiment");
    user.click("Créer un plan de paie personnalisé, et non une société");
    user.click("Suivant");
    user.click("Créer");
    const QString plan = dossierPlansUtilisateur() + "BATIMENT.UPP";
    EXPECT_EQ(GSOC_CheminBase(), plan);
    EXPECT_EQ(countOf<F_RUB>(), standardItems);

    user.command("Quitter le plan de paie");
    EXPECT_EQ(GSOC_NomBase(), "DEMO.RVB");
    EXPECT_THAT(window().root.recent().paths(), ElementsAre(sampleCompanyPath(), plan));

    user.command("Plan de paie standard");
    ASSERT_TRUE(QFile::remove(sampleCompanyPath()));
    user.command("Quitter le plan de paie");
    EXPECT_FALSE(GSOC_BasesOuvertes());
}

// An accountant's office starts its clients from its own plan.
TEST_F(Companies, ACompanyMadeFromAUserPlanIsBookedAsThePlanSays)
{
    run(CommandeRacine::Creer);
    user.fill("Raison sociale", "Cabinet");
    user.click("Créer un plan de paie personnalisé, et non une société");
    user.click("Suivant");
    user.click("Créer");
    const QString plan = GSOC_CheminBase();
    const int lines = countOf<F_ECR>(), accounts = countOf<F_CPG>();
    EXPECT_GT(lines, 0);
    for (const bool booked : {true, false}) {
        run(CommandeRacine::Creer);
        user.fill("Raison sociale", booked ? "Garage" : "Café");
        user.click("Suivant");
        user.choose("Modèle", "Un plan de paie personnalisé");
        user.file = plan;
        user.click("Parcourir");
        if (!booked)
            user.click("Reprendre aussi le paramétrage comptable");
        user.click("Créer");
        while (user.screenNumber() != 0)
            user.press(Qt::Key_Escape);
        EXPECT_EQ(countOf<F_ECR>(), booked ? lines : 0);
        EXPECT_EQ(countOf<F_CPG>(), booked ? accounts : 1);
    }
}

TEST_F(Companies, ACreationNeverReplacesAFileAndAnAbandonedOneChangesNothing)
{
    run(CommandeRacine::Creer);
    user.fill("Raison sociale", "Demo");
    user.click("Suivant");
    EXPECT_THAT(user.boxText(), Says("existe déjà"));
    user.click("OK");
    user.fill("Nom du fichier", "AUTRE");
    user.click("Suivant");
    user.choose("Modèle", "Une autre société");
    EXPECT_FALSE(user.enabled("Créer"));
    user.click("Précédent");
    EXPECT_EQ(user.text("Nom du fichier"), "AUTRE");
    user.click("Annuler");

    EXPECT_FALSE(QFile::exists(productPath("AUTRE.RVB")));
    EXPECT_EQ(GSOC_NomBase(), "DEMO.RVB");
}

TEST_F(Companies, AFileThatIsRefusedLeavesTheUserInThePreviousCompany)
{
    const auto stamped = [](const char* version, int flags) {
        return [=] {
            SocieteCourante->DonnePSC().FixeNoVersion(version);
            SocieteCourante->DonnePSC().FixeFlagInfosGenerales(flags);
            ASSERT_TRUE(SocieteCourante->DonnePSC().Sauve());
        };
    };
    writeFile(productPath("FOREIGN.RVB"), QByteArray(5000, 'x'));
    const QByteArray whole = contentOf(sampleCompanyPath());
    writeFile(productPath("CUT.RVB"), whole.left(std::min<qsizetype>(20000, whole.size() / 2)));
    makeCompany("NEWER.RVB", stamped("2.10  ", 0));
    makeCompany("HALF.RVB", stamped("2.09  ", 1));

    for (const char* name : {"FOREIGN.RVB", "CUT.RVB", "NEWER.RVB", "HALF.RVB"}) {
        SCOPED_TRACE(name);
        const QByteArray before = contentOf(productPath(name));
        const std::size_t boxes = user.messages().size();
        user.command("Liste des salariés"); // it closes, and the menus follow under the boxes
        open(name);
        closeScreens();
        EXPECT_TRUE(!user.takeErrors().isEmpty() || user.messages().size() > boxes);
        EXPECT_EQ(GSOC_NomBase(), "DEMO.RVB");
        EXPECT_TRUE(SocieteCourante);
        EXPECT_TRUE(contentOf(productPath(name)) == before);
        EXPECT_THAT(window().root.recent().paths(), ElementsAre(sampleCompanyPath()));
    }
}

TEST_F(Companies, AnOlderFileOpensUpgradedAndKeepsItsOriginalBesideIt)
{
    makeCompany("OLDER.RVB", [] {
        SocieteCourante->DonnePSC().FixeNoVersion("2.08  ");
        ASSERT_TRUE(SocieteCourante->DonnePSC().Sauve());
    });
    const QByteArray before = contentOf(productPath("OLDER.RVB"));
    writeFile(productPath("OLDER.BAK"), "à moi");
    user.command("Liste des salariés");
    open("OLDER.RVB");
    EXPECT_THAT(user.boxText(), Says("gardé sous le nom OLDER (2).BAK"));
    closeScreens();
    ASSERT_EQ(GSOC_NomBase(), "OLDER.RVB");
    ASSERT_TRUE(SocieteCourante);
    EXPECT_EQ(SocieteCourante->DonnePSC().DonneNoVersion(), "2.09  ");
    EXPECT_TRUE(contentOf(productPath("OLDER (2).BAK")) == before);
    EXPECT_EQ(contentOf(productPath("OLDER.BAK")), "à moi");
}

TEST_F(Companies, APasswordBindsUsersAndTheAdministratorOnlyWhenItSaysSo)
{
    const QString other = makeCompany("AUTRE.RVB");
    const auto setPassword = [&](bool binding) {
        user.command("Mot de passe de la société");
        user.fill("Nouveau mot de passe", "Clé-du-coffre");
        user.fill("Confirmation", "Clé-du-coffre");
        if (binding)
            user.click("Le demander aussi à l'administrateur");
        user.click("Enregistrer");
        open("AUTRE.RVB");
    };
    setPassword(false);
    open("DEMO.RVB");
    EXPECT_EQ(GSOC_NomBase(), "DEMO.RVB");
    EXPECT_EQ(user.screenNumber(), 0);
    setPassword(true);
    EXPECT_FALSE(contentOf(sampleCompanyPath()).contains("du-coffre"));

    open("DEMO.RVB");
    user.fill("Mot de passe de la société", "Clé-du-coffre!");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("incorrect"));
    user.click("OK");
    user.click("Annuler");
    EXPECT_EQ(GSOC_CheminBase(), other);

    setArguments({"/PS=faux", "/PS=Clé-du-coffre"});
    open("DEMO.RVB");
    setArguments({});
    EXPECT_EQ(GSOC_NomBase(), "DEMO.RVB");

    // He comes back from the standard plan without being asked again.
    user.command("Plan de paie standard");
    EXPECT_EQ(GSOC_CheminBase(), cheminPlanStandard());
    user.command("Quitter le plan de paie");
    EXPECT_EQ(GSOC_NomBase(), "DEMO.RVB");
    EXPECT_EQ(user.screenNumber(), 0);
}

TEST_F(Companies, OneWithAPasswordIsNoTemplateWithoutIt)
{
    user.file = makeCompany("SECRET.RVB", [] {
        Class_PSC& societe = SocieteCourante->DonnePSC();
        societe.FixeMotPasseObligatoire(true);
        ASSERT_TRUE(societe.FixeMotPasse("Coffre") && societe.Sauve());
    });
    CreationSociete creation;
    user.run([&] { SOC_T_EcranModele(creation); });
    user.click("Une autre société");
    user.click("Parcourir");
    user.click("Créer");
    ASSERT_TRUE(user.shows("Mot de passe de la société"));
    user.click("Annuler");
    EXPECT_EQ(creation.modele, "");

    user.click("Créer");
    user.fill("Mot de passe de la société", "Coffre");
    user.click("OK");
    EXPECT_EQ(creation.modele, productPath("SECRET.RVB"));
}

TEST_F(Companies, ParametersAreConsultedOrChangedOnePageAtATime)
{
    for (const int consultation : {148, 149}) {
        run(consultation);
        EXPECT_TRUE(user.screen().EnConsultation());
        closeScreens();
    }
    run(213);
    const TCustomOngletFP& tabs = *user.screen().onglets();
    EXPECT_EQ(tabs.TexteOnglet(tabs.OngletCourant()), "Codification");
    EXPECT_FALSE(tabs.bar().isTabVisible(0));
    EXPECT_FALSE(user.screen().EnConsultation());
    closeScreens();

    // A manual is offered once it is there.
    const auto offered = [] { return !findCommand(7)->libelle().isEmpty(); };
    EXPECT_FALSE(offered());
    QDir().mkpath(productPath("Manuels"));
    ASSERT_TRUE(QFile(productPath("Manuels/REFERENCE.PDF")).open(QIODevice::WriteOnly));
    EXPECT_TRUE(offered());
}

TEST_F(Companies, TheTrainingStepsThatOneLacksComeBackWhenItOpens)
{
    const QString path = makeCompany("SANSETAPES.RVB", [] {
        const auto steps = openFile<F_PARFOR_ETA>();
        ASSERT_TRUE(hasRecord(SPREMIERE(steps, 1)) && written(SDETRUIRE(steps)));
        EXPECT_EQ(countOf<F_PARFOR_ETA>(), 6);
    });
    open("SANSETAPES.RVB");
    closeScreens();
    EXPECT_EQ(GSOC_CheminBase(), path);
    EXPECT_EQ(countOf<F_PARFOR_ETA>(), 7);
}

TEST_F(Companies, RightsDecideWhichLevelsAndWhetherPlansOpen)
{
    makeCompany("SECRET.RVB", [] {
        SocieteCourante->DonnePSC().FixeConfidentialite(3);
        ASSERT_TRUE(SocieteCourante->DonnePSC().Sauve());
    });
    currentRights().set(24600, 0x0007);
    currentRights().set(19000, noRights);
    for (const QString& path : {productPath("SECRET.RVB"), cheminPlanStandard()}) {
        user.run([&] { window().root.ROOTUNIT_OuvreSociete(path); });
        EXPECT_THAT(user.boxText(), Says("pas le droit"));
        user.click("OK");
        EXPECT_EQ(GSOC_NomBase(), "DEMO.RVB");
    }
}

// A server frees the entries of a killed program by itself, and its companies are neither filled
// from another nor reindexed.
class CompaniesOnTheEngine : public OnTheEngine, public Companies {};

TEST_F(CompaniesOnTheEngine, WhatAKilledProgramLeftEmptyIsNoCompany)
{
    user.run([this] {
        window().root.ROOTUNIT_FermeSociete();
        EXPECT_TRUE(createBases(nullptr, productPath("REPRISE.RVB")));
    });
    open("REPRISE.RVB");
    EXPECT_THAT(user.boxText(), Says("REPRISE.RVB est vide"));
    closeScreens();
    EXPECT_FALSE(GSOC_BasesOuvertes());
}

TEST_F(CompaniesOnTheEngine, OtherUsersAreWaitedForAndOnlyAKilledOneCanBeFreed)
{
    const Presence running(companyFolderOf(sampleCompanyPath()), "MDU");
    enter(sampleCompanyPath(), "MDU", NumeroSession);
    run(CommandeRacine::MotDePasse);
    ASSERT_EQ(user.screenNumber(), EcranAttente);
    EXPECT_EQ(user.text("Code"), "MDU");
    EXPECT_FALSE(user.shows("Libérer"));
    closeScreens();

    const QString other = makeCompany("AUTRE.RVB");
    enter(other, "MDU", CommandeRacine::MotDePasse);
    enter(other, currentUserCode(), NumeroSession);
    // His program runs, but not there: the company was copied while he had it open.
    const Presence program({}, "MDU");
    const Reservation login = PRCI_DebutTraitement(
        {.numero = NumeroSession, .proprietaire = "ICI", .utilisateur = "MDU"});
    open("AUTRE.RVB");
    ASSERT_EQ(user.screenNumber(), EcranAttenteSociete);
    EXPECT_EQ(user.text("Activité"), "Mot de passe de la société");
    user.click("Libérer");
    EXPECT_EQ(user.screenNumber(), 0);
    EXPECT_EQ(GSOC_CheminBase(), other);
    EXPECT_THAT(usersWithEntries(PRG_X_OuvreFichierReseau(sampleCompanyPath())),
                ElementsAre("MDU"));
}

TEST_F(CompaniesOnTheEngine, OneIsFilledFromAnotherAsLongAsItHasNoModel)
{
    const int models = countOf<F_BMOD>();
    run(CommandeRacine::Remplir);
    EXPECT_THAT(user.boxText(), Says("déjà des bulletins modèles"));
    user.click("OK");

    makeCompany("VIDE.RVB");
    open("VIDE.RVB");
    run(CommandeRacine::Remplir);
    user.click("Oui");
    EXPECT_THAT(user.boxText(), Says("elle-même"));
    user.click("OK");

    user.file = sampleCompanyPath();
    run(CommandeRacine::Remplir);
    user.click("Oui");
    user.click("La paie seule");
    EXPECT_THAT(user.boxText(), Says("a été remplie"));
    user.click("OK");
    EXPECT_EQ(countOf<F_BMOD>(), models);
    EXPECT_EQ(countOf<F_SAL>(), 0);
}

TEST_F(Companies, OnlyAClosedOneIsDeletedAndOnlyAfterTwoQuestions)
{
    const QString other = makeCompany("AUTRE.RVB");
    const QString duplicates = duplicatesFolderOf(other);
    user.command("Gérer les sociétés");
    user.selectRow("DEMO.RVB");
    user.click("Supprimer");
    EXPECT_THAT(user.boxText(), Says("est ouverte"));
    user.click("OK");

    for (const char* second : {"Non", "Oui"}) {
        EXPECT_TRUE(QFile::exists(other));
        user.selectRow("AUTRE.RVB");
        user.click("Supprimer");
        EXPECT_THAT(user.boxText(), Says("Supprimer AUTRE.RVB ?"));
        user.click("Oui");
        EXPECT_THAT(user.screen().findChild<QTextBrowser*>()->toPlainText(),
                    Says("Supprimer vraiment AUTRE.RVB ?"));
        user.click(second);
    }
    EXPECT_FALSE(QFile::exists(other));
    EXPECT_FALSE(QFile::exists(duplicates));
    EXPECT_THAT(user.rows(), ElementsAre(Says("DEMO.RVB")));
}

TEST_F(Companies, TheWelcomeScreenOffersOneThatTheUserNeverOpened)
{
    const QString other = makeCompany("AUTRE.RVB");
    user.command("Fermer la société");
    EXPECT_THAT(user.rows(), ElementsAre(Says("Menuiseries"), Says("AUTRE.RVB")));
    user.selectRow("AUTRE.RVB");
    user.click("Ouvrir");
    EXPECT_EQ(GSOC_CheminBase(), other);
}

TEST_F(Companies, ARecentCompanyThatMovedIsLookedFor)
{
    const QString before = makeCompany("AVANT.RVB");
    window().root.recent().add(before);
    ASSERT_TRUE(QFile::rename(before, productPath("APRES.RVB")));

    run(CommandeRacine::PremiereRecente);
    user.fill("Nouvel emplacement", productPath("APRES.RVB"));
    user.click("Ouvrir");
    EXPECT_EQ(GSOC_NomBase(), "APRES.RVB");
    EXPECT_THAT(window().root.recent().paths(), Not(Contains(before)));
}

TEST_F(CompaniesOnTheEngine, FilesAreCountedAndReindexed)
{
    const int employees = countOf<F_SAL>();
    run(CommandeRacine::Reorganiser);
    EXPECT_THAT(user.rows(), Contains(Says(QString("|5|Salariés|%1|").arg(employees))));
    user.click("Réorganiser");
    EXPECT_THAT(user.boxText(), Says("reconstruits"));
}

TEST_F(Companies, TheFirstArgumentNamesTheCompanyToStartIn)
{
    const QString other = makeCompany("AUTRE.RVB");
    user.command("Fermer la société");
    // The administrator is already connected here.
    ASSERT_TRUE(OPUT_CreeUtilisateur("MDU", "Marie", "") && UFILED_CreeDroitsDefaut("MDU"));

    QProcess program;
    program.start(builtProgram("Ravo32"), {other, "/U=Marie"});
    EXPECT_TRUE(user.waitFor(
        [&] { return usersWithEntries(PRG_X_OuvreFichierReseau(other)).contains("MDU"); }));
    program.kill();
    program.waitForFinished();
}

TEST_F(CompaniesOnTheEngine, OneOnAServerOpensAndGivesTheDesignerItsConnectionInAPrivateFile)
{
    constexpr int designer = 427;
    const SqlServer server;
    makeCompany("SERVEUR.RVB");
    open("SERVEUR.RVB");
    ASSERT_TRUE(GSOC_ModeSQL());

    EXPECT_EQ(etatCommande(designer), EtatCommande::Retiree);
    writeFile(productPath("Brannoc.exe"), "#!/bin/sh\n");
    QFile::setPermissions(productPath("Brannoc.exe"), QFile::ReadOwner | QFile::ExeOwner);
    currentRights().set(42711, noRights);
    run(designer);
    const QString settings = productPath("Ostrel.ini");
    EXPECT_THAT(QString(contentOf(settings)), Says("Initial Catalog=SERVEUR;"));
    EXPECT_THAT(QString(contentOf(settings)), Says("USERRIGHTS=2031"));
    EXPECT_FALSE(QFile::permissions(settings) & (QFile::ReadGroup | QFile::ReadOther));
    user.command("Fermer la société");
}

TEST_F(CompaniesOnTheEngine, ACopiedFileOfOneOnAServerIsNoOtherCompany)
{
    const SqlServer server;
    ASSERT_TRUE(QFile::copy(makeCompany("SERVEUR.RVB"), productPath("ESSAI.RVB")));
    for (const char* answer : {"Non", "Oui"}) {
        open("ESSAI.RVB");
        EXPECT_THAT(user.boxText(), Says("et non une copie"));
        EXPECT_EQ(GSOC_NomBase(), "DEMO.RVB");
        user.click(answer);
    }
    open("DEMO.RVB");
    open("ESSAI.RVB"); // he knows
    EXPECT_EQ(GSOC_NomBase(), "ESSAI.RVB");
    user.command("Fermer la société");
}

TEST(RecentCompaniesList, KeepsTheLastTenAndShortensTheirRows)
{
    setProductFolder(QDir::currentPath());
    QDir().mkdir("UTIL");
    RecentCompanies recent;
    for (int n = 1; n <= 11; ++n)
        recent.add(QString("/株/R&D%1.RVB").arg(n));
    recent.add("/株/R&D5.RVB");

    const RecentCompanies reread;
    ASSERT_EQ(reread.paths().size(), 10);
    EXPECT_EQ(reread.menuCaption(0), " &1 /株/R&&D5.RVB");
    EXPECT_EQ(reread.menuCaption(9), " &: /株/R&&D2.RVB");
    EXPECT_EQ(ROOTUNIT_AbregeChemin("/home/marie/dossiers/clients/paie/DEMO.RVB"),
              "/home/marie/dos.../paie/DEMO.RVB");
    EXPECT_EQ(ROOTUNIT_AbregeChemin("/home/un-dossier-au-nom-bien-trop-long/DEMO.RVB"),
              "/.../DEMO.RVB");
}

} // namespace
} // namespace ravo::test
