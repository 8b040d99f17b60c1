#include "core/database/notifications.h"
#include "core/forms/screen_reader.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/session/rights.h"
#include "support/core/child_process.h"
#include "support/database/write_faults.h"
#include "support/ui/scenario.h"
#include "toolkit/screens/example/example_screens.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/open_screen.h"

namespace ravo::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class StandardScreens : public testing::Test {
protected:
    StandardScreens()
    {
        addEmployee(stored, "A1", "Arnaud");
        addEmployee(stored, "B2", "Blanc");
        addEmployee(stored, "D4", "Durand");
        setScreenOverrideFolder(testFile("toolkit/screens/example"));
    }
    ~StandardScreens() override { currentRights() = {}; }

    void openList() { user.run(ouvreListeSalaries); }
    void openRecord(const QString& matricule)
    {
        user.selectRow(matricule);
        user.press(Qt::Key_Return);
    }
    void save() { user.press(Qt::Key_S, Qt::ControlModifier); }
    FicheSalarie& record() { return dynamic_cast<FicheSalarie&>(user.screen().Contexte()); }

    static bool read(const File<TestEmployee>& file, const QString& matricule)
    {
        file->Matricule = matricule;
        return found(SCHERCHER(file, TestEmployee::ByMatricule));
    }
    QString nameOf(const QString& matricule)
    {
        return read(stored, matricule) ? stored->Nom.text() : "(none)";
    }
    int children() { return SFINFO(openFile<TestChild>()).used; }

    // A second program, with the company open for itself.
    static ChildProcess workstation(const std::function<bool(const File<TestEmployee>&)>& work)
    {
        return ChildProcess([&](const auto& ready) {
            ScopedBases own;
            if (openBases(&own, TestCompany::path) && work(openFile<TestEmployee>(&own)))
                ready();
        });
    }
    static ChildProcess holding(const QString& matricule)
    {
        return workstation(
            [&](const auto& file) { return read(file, matricule) && SLOCK(file) == Status::Done; });
    }

    TestCompany company;
    File<TestEmployee> stored = openFile<TestEmployee>();
    Scenario user;
};

TEST_F(StandardScreens, CreateModifyStepAndDeleteFromTheKeyboard)
{
    openList();
    user.press(Qt::Key_Insert);
    user.type("C3");
    user.press(Qt::Key_Tab);
    user.type("Caron");
    save();
    EXPECT_THAT(user.rows(), ElementsAre("A1|Arnaud", "B2|Blanc", "C3|Caron", "D4|Durand"));
    EXPECT_EQ(user.currentRow(), "C3|Caron");

    user.press(Qt::Key_Return);
    EXPECT_EQ(user.screen().title(), "Salarié - Caron");
    EXPECT_EQ(record().fiche.Salaire, 1800);
    EXPECT_FALSE(user.enabled("Matricule"));
    user.fill("Nom", "Carré");
    user.press(Qt::Key_PageDown, Qt::AltModifier);
    user.press(Qt::Key_Return);
    EXPECT_EQ(nameOf("C3"), "Carré");
    EXPECT_EQ(user.screen().title(), "Salarié - Durand");
    const int beeps = user.beeps();
    user.press(Qt::Key_PageDown, Qt::AltModifier);
    EXPECT_EQ(user.beeps(), beeps + 1);
    EXPECT_EQ(user.text("Nom"), "Durand");
    EXPECT_TRUE(holding("C3").isReady()) << "the lock moved with the step";
    EXPECT_FALSE(holding("D4").isReady());

    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.currentRow(), "D4|Durand");
    user.press(Qt::Key_Delete);
    EXPECT_THAT(user.boxText(), Says("D4 - Durand"));
    user.press(Qt::Key_Return);
    EXPECT_THAT(user.rows(), ElementsAre("A1|Arnaud", "B2|Blanc", "C3|Carré"));
}

TEST_F(StandardScreens, ClosingAChangedRecordAsksAndEachAnswerDoesWhatItSays)
{
    openList();
    openRecord("A1");
    user.press(Qt::Key_Escape);
    EXPECT_THAT(user.messages(), IsEmpty());

    openRecord("A1");
    user.fill("Nom", "Autre");
    user.press(Qt::Key_Escape);
    ASSERT_EQ(user.screenNumber(), Boite::Enregistrer);
    user.click("Annuler");
    EXPECT_EQ(user.text("Nom"), "Autre");
    user.press(Qt::Key_Escape);
    user.click("Ne pas enregistrer");
    EXPECT_EQ(nameOf("A1"), "Arnaud");

    openRecord("A1");
    user.fill("Enfant à charge", "Léa");
    user.press(Qt::Key_Escape);
    user.click("Enregistrer");
    EXPECT_EQ(user.screenNumber(), ecranListe);
    EXPECT_EQ(children(), 1);
}

TEST_F(StandardScreens, ARefusedValueIsNeverReportedAsSaved)
{
    openList();
    openRecord("A1");
    user.fill("Nom", "Autre");
    const auto typeABadDate = [this] {
        user.click("Entrée le");
        user.press(Qt::Key_A, Qt::ControlModifier);
        user.type("31062026");
    };
    typeABadDate();
    save();
    EXPECT_EQ(user.screenNumber(), ecranFiche);
    EXPECT_EQ(user.focusedLabel(), "Entrée le");
    EXPECT_EQ(nameOf("A1"), "Arnaud");

    typeABadDate();
    user.press(Qt::Key_Escape);
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("a été refusée"));
    user.click("OK");
    EXPECT_EQ(user.focusedLabel(), "Entrée le");
    save();
    EXPECT_EQ(user.screenNumber(), ecranListe);
    EXPECT_EQ(nameOf("A1"), "Autre");
}

// Settings that the screen saves by itself.
struct Reglages : ContexteStandard {
    enum { Ajouter = 250 };

    explicit Reglages(bool consultation = false) : ContexteStandard(consultation)
    {
        bind(200, 1, code);
        declareSaving([this] { return code != saved; },
                      [this] {
                          saved = code;
                          return true;
                      });
        FIN_STD_DeclareCommande(Ajouter, [this] {
            ++added;
            return ScreenAnswer::Redisplay;
        });
        declareChanging({Ajouter});
    }

    static std::shared_ptr<Reglages> open(Scenario& user, bool consultation = false)
    {
        user.defineScreen(9921, R"(<Ecran Title="Réglages" Boutons="ok-annuler">
            <Champ Label="Code" CodeFile="200" CodeChamp="1"/>
            <Boutons><Bouton Label="Ajouter" Message="250"/></Boutons></Ecran>)");
        auto contexte = std::make_shared<Reglages>(consultation);
        user.open(9921, contexte);
        return contexte;
    }

    ShortString<10> code = "A";
    ShortString<10> saved = "A";
    int added = 0;
};

TEST_F(StandardScreens, AScreenThatSavesByItselfAsksBeforeItLosesTyping)
{
    const auto reglages = Reglages::open(user);
    user.fill("Code", "B");
    user.press(Qt::Key_Escape);
    ASSERT_EQ(user.screenNumber(), Boite::Enregistrer);
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.text("Code"), "B");
    user.press(Qt::Key_Escape);
    user.click("Enregistrer");
    EXPECT_EQ(reglages->saved, "B");
    EXPECT_EQ(user.result(), Commande::Valider) << "whoever opened it takes what was saved";
}

TEST_F(StandardScreens, AScreenOpenForConsultationChangesNothing)
{
    const auto seen = Reglages::open(user, true);
    EXPECT_TRUE(seen->readOnly());
    EXPECT_FALSE(user.enabled("Code"));
    EXPECT_FALSE(user.enabled("Ajouter"));
    user.run([] { MENU_ActiveCommande(true, Reglages::Ajouter); });
    EXPECT_FALSE(user.enabled("Ajouter"));
    for (const int commande : {int(Commande::Valider), int(Reglages::Ajouter)}) {
        user.run([=, this] { user.screen().TraiteRequeteEcran(commande); });
        EXPECT_THAT(user.boxText(), Says("consultation"));
        user.click("OK");
    }
    EXPECT_EQ(seen->added, 0);
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.screenNumber(), 0);
    EXPECT_FALSE(Reglages::open(user)->readOnly());
}

TEST_F(StandardScreens, AQuestionDeclaredWithoutAnActionIsAsked)
{
    user.defineScreen(9921, R"(<Ecran Title="Déclaration"><Champ Label="Note"/></Ecran>)");
    const auto contexte = std::make_shared<ContexteStandard>();
    contexte->FIN_STD_FixeMessageConfirmation(MessageStandard::Abandon);
    contexte->FIN_STD_DeclareTestCommande(Commande::Fermer,
                                          [](CommandCall&) { return Check::Confirm; });
    user.open(9921, contexte);
    user.press(Qt::Key_Escape);
    user.click("Non");
    EXPECT_EQ(user.screenNumber(), 9921);
    user.press(Qt::Key_Escape);
    user.click("Oui");
    EXPECT_EQ(user.screenNumber(), 0);
}

TEST_F(StandardScreens, EditsSurviveAVisitToAnotherWindowWhichBringsTheRecordBack)
{
    openList();
    TMyMDIChild& list = user.screen();
    openRecord("A1");
    user.fill("Nom", "Autre");
    user.click("Enfant à charge");
    user.type("Lé");
    user.switchTo(list);
    openRecord("B2");
    user.switchTo(list);

    openRecord("A1");
    EXPECT_EQ(TMyMDIChild::openScreens().size(), 3u);
    EXPECT_EQ(user.text("Nom"), "Autre");
    EXPECT_EQ(user.text("Enfant à charge"), "Lé");
    save();
    EXPECT_EQ(nameOf("A1"), "Autre");
    EXPECT_EQ(nameOf("B2"), "Blanc");
}

// Locks do not part the windows of one workstation.
TEST_F(StandardScreens, ASaveKeepsWhatOthersChangedMeanwhile)
{
    const auto change = [this](const auto& how) {
        ASSERT_TRUE(read(stored, "A1"));
        how(*stored);
        ASSERT_TRUE(written(SMODIFIER(stored)));
    };
    openList();
    openRecord("A1");
    user.fill("Nom", "Autre");
    change([](TestEmployee& a1) { a1.Superieur = 2; });
    // And once more between the checks and the write.
    int checks = 0;
    record().FIN_STD_DeclareTestCommande(Commande::Valider, [&](CommandCall&) {
        if (++checks == 1)
            change([](TestEmployee& a1) { a1.Salaire = 2000; });
        return Check::GoOn;
    });
    save();
    EXPECT_EQ(checks, 2);
    EXPECT_THAT(user.messages(), IsEmpty());
    EXPECT_EQ(nameOf("A1"), "Autre");
    EXPECT_EQ(stored->Superieur, 2);
    EXPECT_EQ(stored->Salaire, 2000);

    // The user sees both and chooses.
    for (const auto& [answer, typed, kept] :
         {std::tuple("Garder ma valeur", "Ici", "Ici"), {"Prendre l'autre", "Là", "Ailleurs"}}) {
        SCOPED_TRACE(answer);
        openRecord("A1");
        user.fill("Nom", typed);
        change([](TestEmployee& a1) { a1.Nom = "Ailleurs"; });
        user.press(Qt::Key_Escape);
        user.click("Enregistrer");
        EXPECT_THAT(user.boxText(), Says("« Nom » a aussi été changé ailleurs"));
        EXPECT_THAT(user.boxText(), Says(QString("Votre valeur : ") + typed));
        EXPECT_THAT(user.boxText(), Says("L'autre valeur : Ailleurs"));
        user.click(answer);
        EXPECT_EQ(nameOf("A1"), kept);
    }
}

TEST_F(StandardScreens, AFailedWriteChangesNothingAndKeepsTheTyping)
{
    openList();
    user.press(Qt::Key_Insert);
    user.fill("Matricule", "C3");
    user.fill("Nom", "Caron");
    user.fill("Enfant à charge", "Léa");
    int reservations = 0;
    record().FIN_STD_FixeProcsEnregistrement([&] { return ++reservations; },
                                             [&] { --reservations; });

    for (const int rank : {1, 2}) {
        SCOPED_TRACE(rank);
        const FailingWrite failure(rank);
        save();
        EXPECT_THAT(user.takeErrors(), testing::Not(IsEmpty()));
        EXPECT_THAT(user.boxText(), Says("n'a pas été enregistrée"));
        user.click("OK");
        EXPECT_EQ(user.text("Nom"), "Caron");
        EXPECT_EQ(nameOf("C3"), "") << "still the reserved code, and nothing more";
        EXPECT_EQ(children(), 0);
        EXPECT_EQ(reservations, 0);
    }
    save();
    EXPECT_EQ(nameOf("C3"), "Caron");
    EXPECT_EQ(children(), 1);
}

TEST_F(StandardScreens, AReservedCodeIsRefusedElsewhereUntilItIsGivenUp)
{
    const auto freeElsewhere = [] {
        return workstation([](const File<TestEmployee>& file) {
                   TestEmployee other{};
                   other.Matricule = "C3";
                   const RecordBytes bytes(reinterpret_cast<std::uint8_t*>(&other), sizeof other);
                   return FIN_STD_ReserveNouveauCode(file, bytes, 1) == CodeReservation::Reserved;
               })
            .isReady();
    };
    openList();
    user.press(Qt::Key_Insert);
    user.fill("Matricule", "C3");
    EXPECT_FALSE(freeElsewhere());
    user.press(Qt::Key_Escape);
    EXPECT_THAT(user.messages(), IsEmpty());
    EXPECT_EQ(user.rows().size(), 3);
    EXPECT_TRUE(freeElsewhere());

    user.press(Qt::Key_Insert);
    user.fill("Matricule", "C3");
    EXPECT_THAT(user.boxText(), Says("existe déjà"));
    user.click("OK");
    EXPECT_EQ(user.focusedLabel(), "Matricule");

    // The code alone makes a record.
    user.fill("Matricule", "E5");
    save();
    EXPECT_EQ(user.currentRow(), "E5|");
}

TEST_F(StandardScreens, AnIncompleteRecordIsOnlyLeftOnConfirmationAndASeriesGoesOn)
{
    openList();
    user.command("Création en série");
    user.press(Qt::Key_Insert);
    user.fill("Nom", "Caron");
    save();
    user.click("Non");
    user.fill("Matricule", "C3");
    save();
    EXPECT_EQ(nameOf("C3"), "Caron");
    EXPECT_EQ(user.focusedLabel(), "Matricule");
    EXPECT_EQ(user.text("Nom"), "");

    save();
    EXPECT_EQ(user.screenNumber(), ecranFiche) << "nothing to write does not end the series";

    // A record that is given up frees its code and makes way for the next.
    user.fill("Matricule", "E5");
    user.fill("Nom", "Even");
    record().FIN_STD_DeclareTestCommande(Commande::Valider,
                                         [](CommandCall&) { return Check::Confirm; });
    save();
    user.click("Oui");
    EXPECT_EQ(nameOf("E5"), "(none)");
    EXPECT_EQ(user.focusedLabel(), "Matricule");
    EXPECT_EQ(user.text("Nom"), "");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.rows().size(), 4);
}

TEST_F(StandardScreens, ARecordHeldElsewhereIsReadOnlyUntilItIsFreed)
{
    ChildProcess other = holding("B2");
    ASSERT_TRUE(other.isReady());
    openList();
    openRecord("B2");
    EXPECT_THAT(user.screen().body().notice(), Says("autre poste"));
    EXPECT_FALSE(user.enabled("Nom"));
    EXPECT_FALSE(user.screen().commands().available(Commande::Valider));

    other.kill();
    EXPECT_TRUE(user.waitFor([&] { return user.enabled("Nom"); }));
    user.fill("Nom", "Libre");
    save();
    EXPECT_EQ(nameOf("B2"), "Libre");
}

TEST_F(StandardScreens, AListLearnsOfAnotherWorkstationsChange)
{
    openList();
    ASSERT_TRUE(workstation([](const File<TestEmployee>& file) {
                    return read(file, "B2") && written(SDETRUIRE(file));
                }).isReady());
    user.run(pollEngineChanges);
    EXPECT_THAT(user.rows(), ElementsAre("A1|Arnaud", "D4|Durand"));
}

TEST_F(StandardScreens, AMarkedDeletionAsksOnceAndKeepsWhatIsHeldOrUsed)
{
    addEmployee(stored, "E5", "Even");
    stored->Superieur = 1;
    ASSERT_TRUE(written(SMODIFIER(stored)));
    const ChildProcess other = holding("B2");
    openList();
    user.selectRow("A1");
    user.selectRow("E5", Qt::ShiftModifier);
    user.press(Qt::Key_Delete);
    EXPECT_THAT(user.boxText(), Says("4 fiches"));
    user.click("Annuler");
    EXPECT_EQ(user.rows().size(), 4);

    user.selectRow("A1");
    user.selectRow("E5", Qt::ShiftModifier);
    user.press(Qt::Key_Delete);
    user.click("Supprimer");
    EXPECT_THAT(user.boxText(), Says("B2 - Blanc"));
    EXPECT_THAT(user.boxText(), Says("encore utilisé.\n  • E5 - Even"));
    user.click("OK");
    EXPECT_THAT(user.rows(), ElementsAre("B2|Blanc", "E5|Even"));
}

TEST_F(StandardScreens, ManyRefusedDeletionsMakeOneShortBox)
{
    for (int rank = 10; rank < 40; ++rank) {
        addEmployee(stored, QString("U%1").arg(rank), "Utile");
        stored->Superieur = 1;
        ASSERT_TRUE(written(SMODIFIER(stored)));
    }
    user.open(ecranListe, std::make_shared<ListeSalaries>()); // not a processing screen
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.press(Qt::Key_Delete);
    user.click("Supprimer");
    EXPECT_EQ(user.boxText().count("encore utilisé"), 1);
    EXPECT_THAT(user.boxText(), Says("U19 - Utile\n... et 20 de plus"));
    user.click("OK");
    EXPECT_EQ(user.rows().size(), 30);
}

TEST_F(StandardScreens, ADeletionOfManyRowsEndsAtAFailedWrite)
{
    openList();
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.press(Qt::Key_Delete);
    const FailingWrite failure(2);
    user.click("Supprimer");
    EXPECT_EQ(user.takeErrors().size(), 1);
    EXPECT_THAT(user.boxText(), Says("n'a pas été supprimée"));
    user.click("OK");
    EXPECT_THAT(user.rows(), ElementsAre("B2|Blanc", "D4|Durand"));
}

TEST_F(StandardScreens, ADeletionOfManyRowsCanBeStopped)
{
    struct Impatient : UserInteraction {
        bool showProgress(const QString&, int done, int) override { return done < 2; }
    } impatient;
    openList();
    const InteractionScope scope(impatient);
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.press(Qt::Key_Delete);
    user.click("Supprimer");
    EXPECT_THAT(user.rows(), ElementsAre("D4|Durand"));
}

TEST_F(StandardScreens, ADeletionWaitsForTheRecordAndGivesUpIfItChangedMeanwhile)
{
    const auto deletable = [&] { return user.screen().commands().available(Commande::Valider); };
    openList();
    {
        const ChildProcess other = holding("A1");
        user.selectRow("A1");
        user.press(Qt::Key_Delete);
        EXPECT_FALSE(deletable());
    }
    ASSERT_TRUE(user.waitFor(deletable));
    user.click("Supprimer");
    EXPECT_EQ(nameOf("A1"), "(none)");

    {
        const ChildProcess other = holding("B2");
        user.selectRow("B2");
        user.press(Qt::Key_Delete);
        ASSERT_TRUE(read(stored, "B2"));
        stored->Nom = "Autre";
        ASSERT_TRUE(written(SMODIFIER(stored)));
    }
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("vient d'être modifiée"); }));
    user.click("OK");
    EXPECT_EQ(user.screenNumber(), ecranListe);
    EXPECT_EQ(nameOf("B2"), "Autre");
}

TEST_F(StandardScreens, ACopyNeedsItsOwnCodeAndLeavesItsModelAlone)
{
    openList();
    user.selectRow("B2");
    const auto copy = [] {
        OuvreEcran(ecranFiche, std::make_shared<FicheSalarie>(
                                   OptionsFiche{.mode = ModeFiche::Copy, .record = 2}));
    };
    user.run(copy);
    EXPECT_EQ(user.text("Nom"), "Blanc");
    user.fill("Matricule", "C3");
    save();
    EXPECT_EQ(nameOf("B2"), "Blanc");
    EXPECT_EQ(nameOf("C3"), "Blanc");

    user.run(copy);
    save();
    EXPECT_THAT(user.boxText(), Says("existe déjà"));
    EXPECT_EQ(SFINFO(stored).used, 4);
}

TEST_F(StandardScreens, AFailedDeletionKeepsTheDependentRecords)
{
    openList();
    openRecord("A1");
    user.fill("Enfant à charge", "Léa");
    save();

    user.press(Qt::Key_Delete);
    const FailingWrite failure(2);
    user.click("Supprimer");
    EXPECT_THAT(user.takeErrors(), testing::Not(IsEmpty()));
    EXPECT_THAT(user.boxText(), Says("n'a pas été supprimée"));
    user.click("OK");
    EXPECT_EQ(nameOf("A1"), "Arnaud");
    EXPECT_EQ(children(), 1);
}

TEST_F(StandardScreens, RightsGuardTheScreenAndEachCommand)
{
    constexpr int function = traitementSalaries * 100;
    currentRights().set(function, noRights);
    openList();
    user.click("OK");
    EXPECT_EQ(user.screenNumber(), 0);

    currentRights().set(function, allRights);
    currentRights().set(function + 2, noRights);
    currentRights().set(function + 3, noRights);
    currentRights().set(function + 7, allRights);
    openList();
    openRecord("A1");
    EXPECT_EQ(user.text("Nom"), "Arnaud");
    EXPECT_FALSE(user.enabled("Nom"));
    EXPECT_TRUE(holding("A1").isReady()) << "a consultation locks nothing";
    user.press(Qt::Key_Escape);

    user.press(Qt::Key_Delete);
    user.click("OK");
    EXPECT_THAT(user.messages(), ElementsAre(50, 50));
    EXPECT_EQ(user.rows().size(), 3);
}

TEST_F(StandardScreens, ASubScreenEditsTheSameRecordWithoutSavingIt)
{
    openList();
    openRecord("A1");
    user.defineScreen(
        9912,
        R"(<Ecran Title="Nom" Boutons="ok-annuler"><Champ Label="Usage" CodeFile="55" CodeChamp="2"/></Ecran>)");
    int result = 0;
    user.run([&] {
        result = WINSTD_OuvreEcranStandard(
            record(), 9912, {.init = [] { WINSTD_CompleteTitreEcranActif("d'usage", 0); }});
    });
    EXPECT_EQ(user.screen().title(), "Nom d'usage");
    user.fill("Usage", "Autre");
    user.click("OK");
    EXPECT_EQ(result, 1);
    EXPECT_EQ(record().fiche.Nom, "Autre");
    EXPECT_EQ(nameOf("A1"), "Arnaud");
}

TEST_F(StandardScreens, LinkedScreensShareOneRecordAndOneSave)
{
    user.defineScreen(9920, R"(<Ecran Title="Un" ToolbarName="fiche" EcranFils="9921">
        <Champ Label="Nom" CodeFile="55" CodeChamp="2"/></Ecran>)");
    user.defineScreen(9921, R"(<Ecran Title="Deux" ToolbarName="fiche" EcranPere="9920">
        <Champ Label="Salaire" TypeChamp="montant" CodeFile="55" CodeChamp="4"/></Ecran>)");
    read(stored, "B2");
    user.open(9920, std::make_shared<FicheSalarie>(OptionsFiche{.record = stored.recordNumber()}),
              {.workspace = true});

    EXPECT_FALSE(user.screen().commands().available(Commande::EcranPere));
    user.type("Brun");
    user.command("Écran suivant");
    EXPECT_EQ(user.screen().title(), "Deux - Blanc");
    EXPECT_FALSE(user.screen().commands().available(Commande::EcranFils));
    user.fill("Salaire", "2000");
    user.command("Écran précédent");
    EXPECT_EQ(user.text("Nom"), "Brun");
    EXPECT_EQ(nameOf("B2"), "Blanc");

    save();
    EXPECT_EQ(nameOf("B2"), "Brun");
    EXPECT_EQ(stored->Salaire, 2000);
}

TEST_F(StandardScreens, AScreenThatWritesByItselfOnlyHasItsProceduresRun)
{
    read(stored, "B2");
    const auto fiche = std::make_shared<FicheSalarie>(
        OptionsFiche{.mode = ModeFiche::WithoutWrite, .record = stored.recordNumber()});
    std::optional<Outcome> outcome;
    fiche->FIN_STD_DeclareFinCommande(Commande::Valider,
                                      [&](CommandCall& call) { outcome = call.outcome; });
    user.open(ecranFiche, fiche);

    user.fill("Nom", "Brun");
    user.fill("Enfant à charge", "Léa");
    save();
    EXPECT_EQ(outcome, Outcome::Done);
    EXPECT_EQ(children(), 1);
    EXPECT_EQ(nameOf("B2"), "Blanc");
}

TEST_F(StandardScreens, OutsideTheNetworkACodeIsCheckedButNotReserved)
{
    setModeReseau(false);
    const auto restore = qScopeGuard([] { setModeReseau(true); });
    openList();
    user.press(Qt::Key_Insert);

    user.fill("Matricule", "B2");
    EXPECT_THAT(user.messages(), ElementsAre(1));
    user.press(Qt::Key_Return);
    user.fill("Matricule", "C3");
    EXPECT_EQ(nameOf("C3"), "(none)");
    user.fill("Nom", "Caron");
    save();
    EXPECT_EQ(nameOf("C3"), "Caron");
}

TEST_F(StandardScreens, AListGetsItsCommandsWhileItsFilterHasTheFocus)
{
    user.defineScreen(9920, R"(<Ecran Title="Salariés" ToolbarName="liste">
        <Champ Label="Présents" TypeChamp="case"/>
        <Liste><Colonne Label="Nom" CodeFile="5" CodeChamp="2"/></Liste></Ecran>)");
    user.defineScreen(ecranFiche, R"(<Ecran Title="Salarié"><Champ Label="Note"/></Ecran>)");
    user.run([] { EXECUTE2_OuvreListe<ListeSalaries>(traitementSalaries, 9920); });
    ASSERT_EQ(user.focusedLabel(), "Présents");

    user.command("Modifier");
    EXPECT_EQ(user.screen().title(), "Salarié - Arnaud");
}

} // namespace
} // namespace ravo::test
