#include "toolkit/launcher/launcher.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/company/run_mode.h"
#include "core/platform/paths.h"
#include "core/printing/compiler/mask_compiler.h"
#include "core/session/company_processings.h"
#include "core/session/processings.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/rights.h"
#include "support/company/company_fixture.h"
#include "support/core/sandbox.h"
#include "support/ui/scenario.h"
#include "toolkit/launcher/company_runs.h"
#include "toolkit/launcher/registration.h"
#include "toolkit/screens/lists/list_commands.h"
#include "toolkit/windows/command_states.h"

#include <QDir>
#include <QLineEdit>
#include <QThread>

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

constexpr int screen = 9920;
constexpr int function = 14000;

struct Batch : ContexteEdition {
    explicit Batch(QStringList& seen)
    {
        setFiltre([this](const F_SAL& candidat, bool) {
            return candidat.SA_Nom != "REFUSE" && !(withoutAlbert && candidat.SA_Nom == "ALBERT");
        });
        bind("sansAlbert", withoutAlbert);
        onValidate(withoutAlbert, [this](FieldCall&) {
            selectionModifiee();
            return Answer::YesRedisplay;
        });
        FIN_STD_DeclareFinCommande(Commande::Lancer, [this, &seen](CommandCall&) {
            sousProgression([&] {
                parcourt([&] {
                    seen << QString(salarie->SA_Nom);
                    EXPECT_TRUE(LIRE_SAL(apart, salarie->SA_No_Salarie, LireSal::Bulletin));
                    if (salarie->SA_Nom == "ARRET") {
                        EcranCourant()->TraiteCommande({Command::Screen, Commande::Fermer});
                        QThread::msleep(120); // the request is read when progress is next shown
                    }
                    return true;
                });
            });
        });
    }
    bool withoutAlbert = false;
    TBaseF apart; // it outlives each company of a run
};

// Exports the names; its handler writes them in lower case, and `stop` is the user's button.
struct Listing : ContexteEdition {
    explicit Listing(const bool& stop)
    {
        edition.masque = "NOMS";
        bind(1, 1, name);
        edition.onLevel(0, lectureDesSalaries());
        onField(801, [this, &stop](FieldCall&) {
            EXPECT_EQ(EcranCourant()->NumeroEcran(), ecranImpression);
            name = salarie->SA_Nom.text().toLower();
            if (stop) {
                EcranCourant()->TraiteCommande({Command::Screen, Commande::Fermer});
                QThread::msleep(120);
            }
            return Answer::Yes;
        });
        FIN_STD_DeclareTestCommande(Commande::Lancer, [this](CommandCall&) {
            edition.output = {.code = "AA", .fileName = "noms.txt", .nameGiven = true};
            return Check::GoOn;
        });
    }
    QString name;
};

class Launcher : public ::testing::Test, public OpenCompany {
protected:
    Launcher()
    {
        registerReportLauncher();
        hire("0001", "ALBERT");
        hire("0002", "REFUSE");
        hire("0003", "CLAUDE");
        user.defineScreen(screen, R"(<Ecran Title="Essai">
            <Inclure Fichier="reports/selection.xml"/><Inclure Fichier="reports/boutons.xml"/>
            </Ecran>)");
    }
    ~Launcher() override
    {
        currentRights() = {};
        SocietesMarquees = nullptr;
    }

    void launch()
    {
        user.run([this] { LanceEcranEdition<Batch>(screen, function, seen); });
    }
    void runToTheEnd(int lastScreen = 0)
    {
        user.click("Lancer");
        EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == lastScreen; }));
    }

    QStringList seen;
    Scenario user;
};

TEST_F(Launcher, RunsOnTheEmployeesThatTheFilterKeeps)
{
    launch();
    runToTheEnd();
    EXPECT_THAT(seen, ElementsAre("ALBERT", "CLAUDE"));
}

TEST_F(Launcher, RunsOnThoseTickedByHandAndRefusesAnEmptySelection)
{
    launch();
    user.click("Choisir");
    user.click("Tout décocher");
    user.click("Fermer");
    user.click("Lancer");
    EXPECT_THAT(user.messages(), ElementsAre(111));
    user.press(Qt::Key_Return);

    user.click("Choisir");
    for (const char* name : {"REFUSE", "CLAUDE"}) {
        user.selectRow(name);
        user.press(Qt::Key_Return);
    }
    user.click("Fermer");
    user.click("Voir la liste");
    EXPECT_THAT(user.rows(), ElementsAre(Says("CLAUDE")));
    user.click("Fermer");
    runToTheEnd();
    EXPECT_THAT(seen, ElementsAre("CLAUDE"));
}

// Everybody would be paid, though the user had ticked two.
TEST_F(Launcher, KeepsToThoseTickedByHandWhenAnOptionChangesAfterwards)
{
    hire("0004", "DUPUIS");
    user.defineScreen(screen, R"(<Ecran Title="Essai">
        <Inclure Fichier="reports/selection.xml"/>
        <Champ Label="Sans Albert" TypeChamp="case" Donnee="sansAlbert"/>
        <Inclure Fichier="reports/boutons.xml"/>
        </Ecran>)");
    launch();
    user.click("Choisir");
    user.selectRow("DUPUIS");
    user.press(Qt::Key_Return);
    user.click("Fermer");
    user.click("Sans Albert");
    runToTheEnd();
    EXPECT_THAT(seen, ElementsAre("CLAUDE"));

    seen.clear();
    launch();
    user.click("Choisir");
    user.selectRow("CLAUDE");
    user.press(Qt::Key_Return);
    user.click("Fermer");
    user.click("Sans Albert");
    user.click("Sans Albert");
    runToTheEnd();
    EXPECT_THAT(seen, ElementsAre("ALBERT", "DUPUIS"));
}

TEST_F(Launcher, TickingAllTakesTheEmployeesThatTheSearchShows)
{
    launch();
    user.click("Choisir");
    user.selectRow("ALBERT");
    user.selectRow("CLAUDE", Qt::ControlModifier);
    EXPECT_TRUE(user.screen().commands().available(Commande::DemarquerLignes));
    user.click("Tout décocher");
    for (QLineEdit* search : user.screen().findChildren<QLineEdit*>())
        search->setText("CLAUDE");
    EXPECT_THAT(user.rows(), ElementsAre(Says("CLAUDE")));
    user.click("Tout cocher");
    user.click("Fermer");
    runToTheEnd();
    EXPECT_THAT(seen, ElementsAre("CLAUDE"));
}

TEST_F(Launcher, StopsOnceTheUserHasConfirmed)
{
    hire("0000", "ARRET");
    launch();
    runToTheEnd(Boite::Question);
    user.click("Oui");
    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 0; }));
    EXPECT_THAT(seen, ElementsAre("ARRET", "ALBERT"));
}

TEST_F(Launcher, PrintsUnderAProgressScreenFromWhichAStopDeliversNothing)
{
    installMask("NOMS",
                compileMask("forms sheet\nblock 0\nline \"{1.1 text 8 handler=801}\"", "noms"),
                RepertoireDonnees());
    bool stop = true;
    user.run([&] { LanceEcranEdition<Listing>(screen, function, stop); });
    runToTheEnd(screen);
    EXPECT_FALSE(QFile::exists("noms.txt"));

    stop = false;
    runToTheEnd();
    EXPECT_EQ(contentOf("noms.txt").simplified(), "albert refuse claude");
}

TEST_F(Launcher, DoesNotOpenWithoutTheRight)
{
    currentRights().set(function, noRights);
    launch();
    EXPECT_THAT(user.messages(), ElementsAre(50));
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.screenNumber(), 0);
}

TEST_F(Launcher, GoesThroughTheMarkedCompaniesAndLogsThoseThatDoNotOpen)
{
    const QString own = GSOC_CheminBase();
    SocietesMarquees = [&] {
        return SocietesDuLot{{own}, {QDir::current().filePath("PERDUE.RVB")}, {own}};
    };
    const ModeTraitementScope unattended(ModeTraitement::Lot);
    launch();
    runToTheEnd(ecranJournalEdition);
    user.takeErrors();
    EXPECT_THAT(seen, ElementsAre("ALBERT", "CLAUDE", "ALBERT", "CLAUDE"));
    EXPECT_THAT(user.rows(), ElementsAre(Says("Société"), Says("PERDUE"), Says("3002"),
                                         Says("impossible"), Says("Société"), Says("Fin")));
    EXPECT_EQ(GSOC_CheminBase(), own);
}

// A report would lose its breaks and totals by establishment.
TEST_F(Launcher, KeepsTheCriteriaFromOneCompanyToTheNext)
{
    const QString own = GSOC_CheminBase();
    SocietesMarquees = [&] { return SocietesDuLot{{own}, {own}}; };
    const ModeTraitementScope unattended(ModeTraitement::Lot);
    launch();
    const auto& batch = dynamic_cast<const ContexteEdition&>(user.screen().Contexte());
    batch.traitement.criteres().SE_Ventil[0].BorneInf = "0003";
    runToTheEnd(ecranJournalEdition);
    EXPECT_THAT(seen, ElementsAre("CLAUDE", "CLAUDE"));
}

TEST_F(Launcher, LeavesOutACompanyThatTheUserMayNotOpen)
{
    const QString own = GSOC_CheminBase();
    SocietesMarquees = [&] { return SocietesDuLot{{own}}; };
    const ModeTraitementScope unattended(ModeTraitement::Lot);
    launch();
    currentRights().set(droitOuvrir, noRights);
    runToTheEnd(ecranJournalEdition);
    EXPECT_THAT(seen, IsEmpty());
    EXPECT_THAT(user.rows(), Contains(Says("pas le droit")));
}

TEST_F(Launcher, KeepsTheOthersOutOfTheCompanyThatItRunsOn)
{
    ASSERT_TRUE(PRCI_Ouvre());
    const QString own = GSOC_CheminBase();
    const auto entries = [&] {
        std::vector<int> numbers;
        const auto file = PRG_X_OuvreFichierReseau(own).as<F_INSTANCE>();
        for (const F_INSTANCE& entry : records(file, 1))
            numbers.push_back(entry.IN_Numero);
        return numbers;
    };
    SocietesMarquees = [&] { return SocietesDuLot{{own}}; };
    std::vector<int> meanwhile;
    user.run([&] {
        FileOwner files;
        pourChaqueSociete(files, [&] {
            meanwhile = entries();
            return ScreenAnswer::Close;
        });
    });
    user.press(Qt::Key_Escape);
    EXPECT_THAT(meanwhile, ElementsAre(2533));
    EXPECT_THAT(entries(), ElementsAre());
    PRCI_Ferme();
}

} // namespace
} // namespace ravo::test
