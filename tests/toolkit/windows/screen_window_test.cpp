#include "core/forms/lists/list_descriptor.h"
#include "core/forms/user_settings.h"
#include "core/runtime/interaction.h"
#include "support/ui/scenario.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/layout/containers.h"
#include "toolkit/windows/layout/heading.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/personalisation.h"
#include "toolkit/windows/screen_services.h"

#include <QListWidget>
#include <QMdiSubWindow>
#include <QMenuBar>
#include <QTest>

namespace ravo::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr int essai = 9900;
constexpr int autre = 9901;

// Notes each call that it gets, as "<name> <what>".
class Witness : public ContexteEcran {
public:
    Witness(QString name, QStringList& log) : name_(std::move(name)), log_(log) { note("create"); }
    ~Witness() override { note("destroy"); }

    void init() override
    {
        note("init");
        onField(5, [this](FieldCall& call) {
            note(QString("event %1").arg(int(call.event)));
            return Answer::Yes;
        });
        SAISVARS_DeclareListe({.numero = 1, .nbLignes = int(name_.size())});
    }
    void done() override { note("done"); }
    void suspend(bool suspended) override { note(suspended ? "suspend" : "resume"); }
    ValueRef resolve(const DescripteurChamp&) override
    {
        if (!log_.last().endsWith("bind"))
            note("bind");
        return value_;
    }

private:
    void note(const QString& what) { log_ << name_ + ' ' + what; }

    QString name_;
    QStringList& log_;
    ShortString<10> value_;
};

struct Form : ContexteEcran {
    ShortString<10> code = "AVANT";
    ShortString<20> nom;
    bool cadre = false;
    ShortString<20> ville;
    std::vector<int> requests;
    ScreenAnswer answer = ScreenAnswer::Stay;

    Form()
    {
        bind(200, 1, code);
        bind(200, 2, nom);
        bind(200, 3, cadre);
        bind(200, 4, ville);
        onValidate(1, [](FieldCall& call) {
            if (call.value.text() != "NON")
                return Answer::Yes;
            MAIN_AfficheBoite(Boite::Information, "Code refusé");
            return Answer::No;
        });
        onRequest(1, [this](ScreenCall& call) {
            requests.push_back(call.request);
            return call.request == requeteConfirmation ? ScreenAnswer::Close : answer;
        });
    }
};

constexpr char formXml[] = R"(<Ecran Title="Essai" Boutons="ok-annuler"><Onglets>
    <Page Title="Identité">
      <Champ Label="Code" CodeFile="200" CodeChamp="1" NoFonction="1"/>
      <Champ Label="Nom" CodeFile="200" CodeChamp="2"/>
      <Champ Label="C&amp;adre" TypeChamp="case" CodeFile="200" CodeChamp="3"/>
    </Page>
    <Page Title="Adresse"><Champ Label="Ville" CodeFile="200" CodeChamp="4"/></Page>
    <Page Title="Suite" Commande="220"/>
  </Onglets></Ecran>)";

class ScreenWindow : public testing::Test {
protected:
    void openForm(const QByteArray& xml = formXml, ScreenOptions options = {})
    {
        user.defineScreen(essai, xml);
        user.open(essai, form, std::move(options));
    }

    void typeInPlaceOfCode(const QString& text)
    {
        user.press(Qt::Key_A, Qt::ControlModifier);
        user.type(text);
    }

    QStringList log;
    std::shared_ptr<Form> form = std::make_shared<Form>();
    Scenario user;
};

TEST_F(ScreenWindow, EachScreenKeepsItsOwnHandlersAndAModalInheritsTheRest)
{
    user.defineScreen(essai, R"(<Ecran><Champ Label="A" CodeFile="200" NoFonction="5"/></Ecran>)");
    const auto openWitness = [&](const QString& name) {
        user.run(
            [&] { OuvreEcran(essai, std::make_shared<Witness>(name, log), {.workspace = true}); });
        return &user.screen();
    };
    const auto calls = [&] {
        return std::exchange(log, {""}).join(", ").remove(QRegularExpression("^, "));
    };
    const auto rowsOfList = [&] {
        int rows = 0;
        user.run([&] { user.screen().run([&] { rows = SAISVARS_NbLignesListe(1); }); });
        return rows;
    };

    TMyMDIChild* first = openWitness("un");
    EXPECT_EQ(log.last(), "un event 1");
    EXPECT_THAT(calls(), Says("un create, un bind, un init, un bind, un event 0"));
    openWitness("deux");
    EXPECT_THAT(calls(), Says("deux create, un done, deux bind, deux init"));
    user.press(Qt::Key_Tab);
    EXPECT_EQ(calls(), "deux event 2, deux event 1");
    EXPECT_EQ(rowsOfList(), 4);

    user.switchTo(*first);
    EXPECT_THAT(calls(), Says("un init, un bind, un event 0"));
    user.defineScreen(autre, R"(<Ecran><Champ Label="B" NoFonction="5"/></Ecran>)");
    user.run([] { OuvreEcran(autre, std::make_shared<ContexteEcran>()); });
    EXPECT_EQ(calls(), "un suspend, un event 0, un event 1");
    EXPECT_EQ(rowsOfList(), 2);
    user.press(Qt::Key_Escape);
    EXPECT_EQ(calls(), "un event 2, un resume");

    // The second was opened from the first, and closes with it.
    user.press(Qt::Key_Escape);
    EXPECT_THAT(log.filter(QRegularExpression("destroy")),
                ElementsAre("deux destroy", "un destroy"));
    EXPECT_EQ(log.last(), "un destroy");
    EXPECT_EQ(user.screenNumber(), 0);
}

TEST_F(ScreenWindow, ARefusedValueKeepsTheFocusHoweverItIsLeft)
{
    openForm();
    const std::function<void()> waysOut[] = {[&] { user.press(Qt::Key_Tab); },
                                             [&] { user.click("Nom"); },
                                             [&] { user.click("Cadre"); },
                                             [&] { user.click("Adresse"); },
                                             [&] { user.press(Qt::Key_A, Qt::AltModifier); },
                                             [&] { user.press(Qt::Key_Tab, Qt::ControlModifier); }};
    std::size_t boxes = 0;
    for (const auto& leave : waysOut) {
        SCOPED_TRACE(boxes);
        typeInPlaceOfCode("NON");
        leave();
        EXPECT_EQ(user.boxText(), "Code refusé");
        user.press(Qt::Key_Return);

        EXPECT_EQ(user.messages().size(), ++boxes);
        EXPECT_EQ(user.focusedLabel(), "Code");
        EXPECT_TRUE(user.field("Code").editor()->hasFocus());
        EXPECT_EQ(user.text("Code"), "AVANT");
        EXPECT_EQ(form->code, "AVANT");
        EXPECT_EQ(user.text("Cadre"), "0");
        EXPECT_EQ(user.screen().onglets()->OngletCourant(), 0);
    }
}

TEST_F(ScreenWindow, AClickStillCountsAfterTheBoxOfAnAcceptedValue)
{
    form->onValidate(1, [](FieldCall&) {
        return yesIf(MAIN_AfficheBoite(Boite::Question, "Sûr ?") == Reponse::Oui);
    });
    openForm();
    QWidget* box = user.field("Cadre").editor();
    user.run([box] { QTest::mousePress(box, Qt::LeftButton, {}, {8, box->height() / 2}); });
    user.click("Oui");
    EXPECT_TRUE(form->cadre);
}

TEST_F(ScreenWindow, ACommandValidatesFirstAndItsAnswerDecides)
{
    openForm();
    typeInPlaceOfCode("NON");
    user.press(Qt::Key_Return);
    user.click("OK"); // of the box
    EXPECT_THAT(form->requests, IsEmpty()) << "it would go on without what was typed";
    EXPECT_EQ(user.focusedLabel(), "Code");
    user.press(Qt::Key_Return);
    EXPECT_THAT(form->requests, ElementsAre(1)) << "the field shows its value again";

    typeInPlaceOfCode("NON");
    user.press(Qt::Key_Escape);
    user.click("OK"); // of the box
    EXPECT_THAT(form->requests, ElementsAre(1, 2));
    EXPECT_EQ(form->code, "AVANT");

    typeInPlaceOfCode("APRES");
    form->answer = ScreenAnswer::AskAgain;
    user.press(Qt::Key_Escape);
    EXPECT_THAT(form->requests, ElementsAre(1, 2, 2, requeteConfirmation));
    EXPECT_EQ(form->code, "APRES");
    EXPECT_EQ(user.result(), 2);
}

TEST_F(ScreenWindow, OnlyTheShownPageHasFieldsAndAnEmptyTabIsACommand)
{
    openForm();
    EXPECT_FALSE(user.shows("Ville"));
    user.press(Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_EQ(user.focusedLabel(), "Ville");
    EXPECT_EQ(user.screen().fields().size(), 3u);
    user.click("Suite");
    EXPECT_THAT(form->requests, ElementsAre(220));
    user.press(Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_EQ(user.focusedLabel(), "Code");
}

TEST_F(ScreenWindow, StatesFamiliesAndValuesDecideWhatShows)
{
    form->enabledIf(2, [&] { return form->cadre; });
    form->onValidate(3, [](FieldCall&) { return Answer::YesRedisplay; });
    openForm(R"(<Ecran>
        <Champ Label="Cadre" TypeChamp="case" CodeFile="200" CodeChamp="3" NoFonction="3"/>
        <Champ Label="Nom" CodeFile="200" CodeChamp="2" NoFonction="2"/>
        <Champ Label="Rare" Famille="4"/>
        <Pages CodeFile="200" CodeChamp="3"><Page><Champ Label="Taux"/></Page><Page><Champ Label="Forfait"/></Page></Pages>
      </Ecran>)");
    EXPECT_FALSE(user.shows("Rare"));
    user.press(Qt::Key_Tab);
    EXPECT_EQ(user.focusedLabel(), "Taux");

    user.click("Cadre");
    EXPECT_TRUE(user.enabled("Nom"));
    EXPECT_TRUE(user.shows("Forfait"));
    EXPECT_FALSE(user.shows("Taux"));
    EXPECT_EQ(user.focusedLabel(), "Cadre");

    user.run([] { SUNT_AppliqueModesEcranActif({4}); });
    EXPECT_TRUE(user.shows("Rare"));
    EXPECT_TRUE(user.shows("Nom"));
}

TEST_F(ScreenWindow, ABoxGrowsByWhatAChoiceMakesAppear)
{
    form->visibleIf(4, [&] { return form->cadre; });
    form->onValidate(3, [](FieldCall&) { return Answer::YesRedisplay; });
    openForm(R"(<Ecran>
        <Champ Label="Cadre" TypeChamp="case" CodeFile="200" CodeChamp="3" NoFonction="3"/>
        <Champ Label="Ville" CodeFile="200" CodeChamp="4" NoFonction="4"/>
        <Champ Label="Nom" CodeFile="200" CodeChamp="2"/>
      </Ecran>)");
    const QWidget& box = *user.screen().window();
    const int before = box.height();
    user.click("Cadre");
    ASSERT_TRUE(user.shows("Ville"));
    const int grown = box.height();
    EXPECT_GE(grown - before, user.field("Ville").height());
    user.click("Cadre");
    user.click("Cadre");
    EXPECT_EQ(box.height(), grown);
}

TEST_F(ScreenWindow, FieldsLineUpAcrossCardsAndOnlyThoseAskedStretch)
{
    openForm(R"(<Ecran W="700"><Champ Label="Code" LG="3"/>
        <Groupe Title="Identité"><Champ Label="Nom de famille" LG="3" Etire="1"/></Groupe></Ecran>)");
    const QWidget* code = user.field("Code").editor();
    const QWidget* nom = user.field("Nom de famille").editor();
    EXPECT_EQ(code->mapToGlobal(QPoint()).x(), nom->mapToGlobal(QPoint()).x());
    EXPECT_LT(code->width(), 100);
    EXPECT_GT(nom->width(), 500);
}

TEST_F(ScreenWindow, AnotherScreenTakesTheWindowWithTheSameContext)
{
    user.defineScreen(
        autre,
        R"(<Ecran Title="Suite"><Champ Label="Le code" CodeFile="200" CodeChamp="1"/></Ecran>)");
    form->onRequest(1, [](ScreenCall&) {
        SUNT_ChangeEcranActif(autre);
        return ScreenAnswer::FirstField;
    });
    openForm(formXml, {.workspace = true});
    typeInPlaceOfCode("NEUF");
    user.click("OK");
    EXPECT_EQ(user.screen().title(), "Suite");
    EXPECT_EQ(user.text("Le code"), "NEUF");
    EXPECT_EQ(user.focusedLabel(), "Le code");
}

TEST_F(ScreenWindow, ModulesComeAndGoBesideThePartThatStays)
{
    user.defineScreen(
        autre, R"(<Ecran Title="Module"><Champ Label="A" CodeFile="200" NoFonction="5"/></Ecran>)");
    openForm(R"(<Ecran><Champ Label="Nom" Lecture="1" CodeFile="200" CodeChamp="2"/></Ecran>)",
             {.workspace = true});
    bool changed = false;
    const auto changeTo = [&](const QString& name) {
        const auto create = [&] { return std::make_shared<Witness>(name, log); };
        user.run([&] { changed = user.screen().ChangeModule(autre, create); });
    };
    changeTo("un");
    EXPECT_EQ(user.screen().Contexte().parent(), form.get());
    EXPECT_TRUE(user.shows("Nom"));
    EXPECT_EQ(user.focusedLabel(), "A");

    changeTo("deux");
    EXPECT_FALSE(changed) << "the close command was refused";
    form->answer = ScreenAnswer::Close;
    changeTo("deux");
    user.press(Qt::Key_Escape);
    EXPECT_THAT(
        log.filter(QRegularExpression("init|done|destroy")),
        ElementsAre("un init", "un done", "deux init", "un destroy", "deux done", "deux destroy"));
    EXPECT_EQ(user.screenNumber(), 0);
}

TEST_F(ScreenWindow, AGreyedCommandIsGreyedForItsActionButtonAndKey)
{
    openForm();
    QAction* action = user.screen().commands().action({Command::Screen, 1});
    user.screen().DeclareTouche(Qt::Key_F8, {Command::Screen, 1});
    user.run([] { MENU_ActiveCommande(false, toutesCommandes); });
    user.press(Qt::Key_F8);
    user.press(Qt::Key_Return);
    EXPECT_FALSE(action->isEnabled());
    EXPECT_TRUE(user.enabled("Annuler"));
    EXPECT_THAT(form->requests, IsEmpty());

    user.run([] { SUNT_ActiveBouton(true, 1); });
    user.press(Qt::Key_F8);
    EXPECT_THAT(form->requests, ElementsAre(1));
}

TEST_F(ScreenWindow, ABatchShowsItsProgressHearsEscapeAndClosesByItself)
{
    struct Batch : ContexteEcran, QObject {
        int done = 0;
        int stopsAsked = 0;
        std::set<int> paintedAt;

        bool eventFilter(QObject*, QEvent* event) override
        {
            if (event->type() == QEvent::Paint)
                paintedAt.insert(done);
            return false;
        }
    };
    const auto batch = std::make_shared<Batch>();
    batch->bind(200, 1, batch->done);
    const auto work = [&](FieldCall&) {
        auto& ecran = static_cast<TMyMDIChild&>(batch->ecran());
        if (++batch->done == 1)
            ecran.fields().front()->editor()->installEventFilter(batch.get());
        if (batch->done % 200 == 0)
            QTest::qSleep(50);
        if (batch->done == 500)
            QCoreApplication::postEvent(&ecran,
                                        new QKeyEvent(QEvent::KeyPress, Qt::Key_Escape, {}));
        batch->stopsAsked += !interaction().showProgress({}, batch->done, 1000);
        return Answer::Yes;
    };
    batch->onField(7, {.enter = work, .validate = [&](FieldCall&) {
                           return batch->done < 1000 ? Answer::YesRedisplay : Answer::CloseScreen;
                       }});
    user.defineScreen(
        essai,
        R"(<Ecran><Champ Label="Traités" TypeChamp="long" Lecture="1" CodeFile="200" CodeChamp="1"/>
                                       <Champ TypeChamp="traitement" NoFonction="7"/></Ecran>)");
    user.open(essai, batch);

    EXPECT_EQ(batch->done, 1000);
    EXPECT_EQ(user.result(), 2);
    EXPECT_EQ(batch->stopsAsked, 1);
    EXPECT_GE(batch->paintedAt.size(), 4u);
}

TEST_F(ScreenWindow, AWorkspaceEntryAsksModallyThenOpensInTheWorkspace)
{
    user.defineScreen(essai, formXml);
    user.run([&] {
        MAIN_ExecuteEcranMDI([&] {
            if (MAIN_AfficheMessage(Boite::Question, 3, "DUPONT") == Reponse::Oui)
                OuvreEcran(essai, form);
        });
    });
    EXPECT_TRUE(user.screen().modal());
    EXPECT_THAT(user.boxText(), Says("DUPONT"));
    user.click("Oui");
    EXPECT_EQ(user.frame().activeScreen(), &user.screen());
    EXPECT_EQ(user.screenNumber(), essai);

    // An entry that opens nothing leaves nothing behind.
    user.run([] { MAIN_ExecuteEcranMDI([] {}); });
    user.open(essai, std::make_shared<Form>());
    EXPECT_TRUE(user.screen().modal());
}

TEST_F(ScreenWindow, EscapeNeverAgreesToABox)
{
    const std::pair<int, int> cases[] = {{Boite::Enregistrer, 3},
                                         {Boite::Avertissement, 3},
                                         {Boite::Question, 16},
                                         {122, 16},
                                         {38, 16}};
    int answer = -1;
    for (const auto& [box, expected] : cases) {
        user.run([&] { answer = MAIN_AfficheBoite(box, "?"); });
        user.press(Qt::Key_Escape);
        EXPECT_EQ(answer, expected) << box;
    }
}

// As after the name of a file that is taken, which is asked for again until it is another.
TEST(ScenarioEnd, GivesUpWhatTheProgramWouldGoOnAsking)
{
    bool ended = false;
    {
        Scenario user;
        user.file = "virements.xml";
        user.run([&] {
            while (interaction().chooseFile({FileRequest::Save, {}, {}, {}}))
                MAIN_AfficheBoite(Boite::Information, "Donnez un autre nom à ce fichier.");
            ended = true;
        });
        EXPECT_THAT(user.boxText(), Says("un autre nom"));
    }
    EXPECT_TRUE(ended);
}

TEST_F(ScreenWindow, ABadFileOrAFailingHandlerIsReportedAndLeavesNoScreen)
{
    openForm("<Ecran><Champ></Ecran>");
    EXPECT_THAT(user.takeErrors(), ElementsAre(Says("9900")));
    EXPECT_EQ(user.result(), resultatNonModal);

    form->onValidate(1, [](FieldCall&) -> Answer { throw std::logic_error("panne"); });
    openForm();
    user.press(Qt::Key_Tab);
    EXPECT_THAT(user.takeErrors(), ElementsAre(Says("Exception Tab Control")));
    EXPECT_EQ(user.screenNumber(), 0);
}

TEST_F(ScreenWindow, TheRightClickMenuHidesAFieldAndTheListOfFieldsBringsItBack)
{
    interfaceSettings().EcranPerso = interfaceSettings().PopupChamp = 1;
    openForm();
    const auto rightClick = [&](const QString& label, Qt::Key letter) {
        QWidget* target = user.field(label).label();
        user.run([target] {
            QContextMenuEvent event(QContextMenuEvent::Mouse, {}, target->mapToGlobal(QPoint()));
            QApplication::sendEvent(target, &event);
        });
        user.press(letter);
    };
    rightClick("Nom", Qt::Key_M);
    EXPECT_FALSE(user.shows("Nom"));

    rightClick("Code", Qt::Key_L);
    auto* list = QApplication::activeModalWidget()->findChild<QListWidget*>();
    ASSERT_TRUE(list);
    list->findItems("Nom", Qt::MatchExactly).at(0)->setCheckState(Qt::Checked);
    user.click("OK");
    EXPECT_TRUE(user.shows("Nom"));
}

TEST_F(ScreenWindow, SentencesAndTabsAreMovedColouredAndHidden)
{
    LitConfiguration("U.INI", "RSCU.INI");
    interfaceSettings().EcranPerso = 1;
    const auto open = [&] {
        openForm(R"(<Ecran W="700" H="300"><Texte>Lisez-moi</Texte><Champ Label="Code"/>
            <Onglets><Page Title="Un"><Champ Label="Pays"/></Page></Onglets></Ecran>)");
    };
    const auto sentence = [&] { return elementsOf(user.screen()).at(2); };
    const auto tabs = [&] { return elementsOf(user.screen()).at(3); };
    const QRect moved(200, 100, 300, 120);
    open();
    user.run([&] {
        personalise(sentence(), {.place = moved, .colour = Qt::red});
        personalise(tabs(), {.hidden = true});
        user.screen().FermeEcran(2);
    });

    open();
    EXPECT_TRUE(sentence().widget->isVisible());
    EXPECT_EQ(sentence().widget->geometry(), moved);
    EXPECT_EQ(sentence().widget->palette().color(QPalette::WindowText), Qt::red);
    EXPECT_FALSE(tabs().widget->isVisible());
    user.press(Qt::Key_Tab);
    EXPECT_EQ(user.screen().focusedField(), &user.field("Code"));

    user.run([&] {
        personalise(sentence(), {.hidden = true});
        personalise(tabs(), {.place = moved});
    });
    EXPECT_FALSE(sentence().widget->isVisible());
    EXPECT_EQ(tabs().widget->geometry(), moved);
    EXPECT_TRUE(user.field("Pays").isVisible());
}

TEST_F(ScreenWindow, ARightClickRenamesASentenceHidesAFieldAndShowsItAgain)
{
    LitConfiguration("U.INI", "RSCU.INI");
    interfaceSettings().EcranPerso = interfaceSettings().PopupChamp = 1;
    openForm(R"(<Ecran W="500" H="200"><Texte>Lisez-moi</Texte><Champ Label="Code"/></Ecran>)");
    const auto choose = [&](QWidget& clicked, const QString& row) {
        user.run([&] { offerPersonalisation(user.screen(), clicked, {}); });
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        const QList<QAction*> rows = menu->actions();
        const auto chosen = std::ranges::find(
            rows, row, [](QAction* action) { return action->text().remove('&'); });
        ASSERT_NE(chosen, rows.end());
        menu->setActiveAction(*chosen);
        user.run([=] { QTest::keyClick(menu, Qt::Key_Return); });
    };
    auto& sentence = *elementsOf(user.screen()).at(1).widget;
    choose(sentence, "Modifier le Texte");
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.type("À lire");
    user.press(Qt::Key_Return);
    EXPECT_EQ(static_cast<TStatic2&>(sentence).text(), "À lire");

    user.click("Code");
    user.type("ABC");
    choose(user.field("Code"), "Masquer");
    EXPECT_FALSE(user.shows("Code"));
    choose(sentence, "Liste des champs");
    auto* list = QApplication::activeModalWidget()->findChild<QListWidget*>();
    ASSERT_TRUE(list);
    EXPECT_EQ(list->item(0)->checkState(), Qt::Unchecked);
    list->item(0)->setCheckState(Qt::Checked);
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.text("Code"), "ABC") << "typed just before the field was hidden";
}

TEST_F(ScreenWindow, WhatTheUserArrangedSurvivesARestartAndDamageIsIgnored)
{
    constexpr char xml[] = R"(<Ecran W="700" H="300"><Separation ID="9">
        <Bloc><Champ ID="1" Label="Code"/><Champ ID="2" Label="Nom"/><Champ ID="3" Label="Ville"/></Bloc>
        <Onglets><Page Title="Un"><Champ ID="4" Label="Pays"/></Page></Onglets></Separation></Ecran>)";
    const auto restart = [&] {
        user.run([&] { user.screen().FermeEcran(2); });
        EcritConfiguration();
        LitConfiguration("U.INI", "RSCU.INI");
        openForm(xml, {.workspace = true});
    };
    const auto splitter = [&] { return user.screen().findChild<QSplitter*>(); };
    LitConfiguration("U.INI", "RSCU.INI");
    interfaceSettings().EcranPerso = 1;
    openForm(xml, {.workspace = true});

    const QRect moved(120, 200, 90, 26);
    const QRect window(40, 50, 760, 400);
    user.run([&] {
        user.screen().parentWidget()->setGeometry(window);
        personalise(user.field("Code"), {.text = "Matricule"});
        personalise(user.field("Ville"), {.place = moved});
        personalise(user.field("Nom"), {.hidden = true});
        renameTabs(user.screen(), *user.screen().onglets(), {"Premier"});
    });
    user.run([&] {
        QWidget* handle = splitter()->handle(1);
        QTest::mousePress(handle, Qt::LeftButton);
        QTest::mouseMove(handle, handle->rect().center() - QPoint(60, 0));
        QTest::mouseRelease(handle, Qt::LeftButton);
    });
    const int left = splitter()->sizes().first();
    ASSERT_LT(left, splitter()->sizes().last() - 100);
    screenSettingsFile().setValue("ECRAN9900_CHAMPS/4", "12;$M;n'importe quoi");

    restart();
    EXPECT_TRUE(user.shows("Matricule"));
    EXPECT_FALSE(user.shows("Nom"));
    EXPECT_TRUE(user.shows("Pays"));
    EXPECT_EQ(user.field("Ville").geometry(), moved);
    EXPECT_EQ(user.screen().onglets()->TexteOnglet(0), "Premier");
    EXPECT_EQ(user.screen().parentWidget()->geometry(), window);
    EXPECT_NEAR(splitter()->sizes().first(), left, 2);

    // Their own names come back, and a pane that does not show keeps its width.
    user.run([&] {
        renameTabs(user.screen(), *user.screen().onglets(), {""});
        personalise(user.field("Matricule"), {});
    });
    EXPECT_EQ(user.screen().onglets()->TexteOnglet(0), "Un");
    EXPECT_TRUE(user.shows("Code"));
    restart();
    EXPECT_EQ(user.screen().onglets()->TexteOnglet(0), "Un");

    screenSettingsFile().setValue("ECRAN9900/SPLITTER9", "-5;zut;");
    restart();
    EXPECT_NEAR(splitter()->sizes().first(), splitter()->sizes().last(), 2);
}

TEST_F(ScreenWindow, TheFrameIsTitledAfterTheMaximisedWindowInFrontOnly)
{
    user.defineScreen(9001, "<Ecran Title='Un' Agrandi='1'><Champ Label='Nom'/></Ecran>");
    user.defineScreen(9002, "<Ecran Title='Deux' Agrandi='1'><Champ Label='Nom'/></Ecran>");
    const auto open = [&](int numero) {
        user.open(numero, std::make_shared<ContexteEcran>(), {.workspace = true});
    };
    user.frame().menuBar()->addMenu("Aide");
    user.defineScreen(9003, "<Ecran Title='Trois' Agrandi='1'><Champ Label='Nom'/></Ecran>");
    open(9001);
    for (const int numero : {9002, 9001})
        open(numero);
    user.press(Qt::Key_Escape);
    user.press(Qt::Key_Escape);
    open(9002);
    EXPECT_EQ(user.frame().windowTitle(), "Ravo - [Deux]");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.frame().windowTitle(), "Ravo - [Un]");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.frame().windowTitle(), "Ravo");

    // A command that closes them all first gives the frame its title again while it runs.
    for (const int numero : {9001, 9002, 9003})
        open(numero);
    user.run([&] {
        user.frame().FermeEnfants();
        user.frame().setWindowTitle("Ravo, février");
    });
    EXPECT_EQ(user.frame().windowTitle(), "Ravo, février");
}

// It has no title bar then.
TEST_F(ScreenWindow, AWindowThatFillsTheWorkspaceNamesItselfUnlessItHasATitle)
{
    const auto heading = [&](const QByteArray& attribute, const QByteArray& content) {
        user.defineScreen(essai, "<Ecran Title='Prêts' " + attribute + ">" + content + "</Ecran>");
        const auto contexte = std::make_shared<ContexteEcran>();
        user.open(essai, contexte, {.workspace = true});
        user.run([&] { user.screen().setTitle("Prêts - 0001 AUBRY"); });
        const auto* label = user.screen().findChild<ScreenHeading*>();
        const QString shown = label->isVisible() ? label->text() : QString();
        user.press(Qt::Key_Escape);
        return shown;
    };
    EXPECT_EQ(heading("Agrandi='1'", "<Champ Label='Nom'/>"), "Prêts - 0001 AUBRY");
    EXPECT_EQ(heading("Agrandi='1'", "<Bloc><Texte Style='titre'>Un</Texte></Bloc>"), "");
    EXPECT_EQ(heading("", "<Champ Label='Nom'/>"), "");
}

TEST_F(ScreenWindow, ABoxPartsTheLinesThatWrap)
{
    const QString longLine(100, u'X');
    user.run([&] { MAIN_AfficheBoite(Boite::Information, "Un", "Deux", longLine); });
    EXPECT_EQ(user.boxText(), "Un\nDeux\n\n" + longLine);
    user.press(Qt::Key_Return);
    user.run([&] { MAIN_AfficheBoite(Boite::Information, "Il porte sur un mois", "de paie."); });
    EXPECT_EQ(user.boxText(), "Il porte sur un mois de paie.");
}

} // namespace
} // namespace ravo::test
