#include "core/forms/lists/tree_nodes.h"
#include "core/forms/marks/shared_selection.h"
#include "core/forms/user_settings.h"
#include "core/runtime/amounts.h"
#include "core/runtime/texts.h"
#include "support/database/staff.h"
#include "support/ui/scenario.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/lists/list_model.h"
#include "toolkit/fields/lists/list_view.h"
#include "toolkit/fields/lists/tree_field.h"

#include <QApplication>
#include <QClipboard>
#include <QDir>
#include <QHeaderView>
#include <QHelpEvent>
#include <QLineEdit>
#include <QScrollBar>
#include <QToolTip>
#include <QTreeWidget>

namespace ravo::test {
namespace {

using testing::ElementsAre;

constexpr int ecran = 9501;

// Notes each command of its list with the record that was loaded for it.
struct Agents : ContexteEcran {
    explicit Agents(const File<F_AGENT>& file) : file(file)
    {
        bind(5, 1, file->Code);
        bind(5, 2, file->Nom);
        bind(5, 3, file->Entree);
        bind(5, 4, file->Salaire);
        onValidate(10, [this](FieldCall& call) {
            if (call.command == 0)
                return Answer::Yes;
            if (GBITMAP_ValeurCourante(*this) < 2)
                note(call.command);
            while (GBITMAP_TraiteSuivant(*this))
                note(call.command);
            return Answer::No;
        });
    }

    void init() override
    {
        SAISVARS_DeclareListe({.fichier = file, .procLigne = [this](RowRequest request) {
                                   if (request == RowRequest::Selected)
                                       selected = file->Code;
                                   return acceptIf(file->Service != "SIEGE");
                               }});
    }

    void note(int command) { commands << QString("%1 %2").arg(command).arg(file->Code.text()); }

    File<F_AGENT> file;
    QStringList commands;
    QString selected;
};

struct ListField : testing::Test {
    Staff staff;
    std::shared_ptr<Agents> agents = std::make_shared<Agents>(staff.file);
    Scenario user;

    void hireFive()
    {
        char code = 'A';
        for (const char* name : {"Petit", "Émile", "Blanc", "Durand", "Dupont"})
            staff.hire({.Code = QString(code++), .Nom = name, .Salaire = 1000.004});
    }

    void open(const QByteArray& attributes = {})
    {
        user.defineScreen(ecran, R"(<Ecran Title="Agents" W="700" H="400">
            <Liste NoFonction="10" Multiple="1" )" +
                                     attributes + R"(>
              <Colonne Label="Code" CodeFile="5" CodeChamp="1"/>
              <Colonne Label="Nom" CodeFile="5" CodeChamp="2"/>
              <Colonne Label="Entrée" TypeChamp="date" CodeFile="5" CodeChamp="3"/>
              <Colonne Label="Salaire" TypeChamp="reel" Millier="1" CodeFile="5" CodeChamp="4"/>
            </Liste></Ecran>)");
        user.open(ecran, agents);
    }

    TList2& list() { return *user.screen().find<TList2>(); }
    QHeaderView& header() { return *list().view().horizontalHeader(); }

    void clickTitle(int column)
    {
        user.click(*header().viewport(), {header().sectionViewportPosition(column) + 20, 10});
    }

    QString codes()
    {
        QString all;
        for (int row = 0; row < list().rowCount(); ++row)
            all += list().text(row, 0);
        return all;
    }

    template <class Key>
    bool sortedBy(Key key)
    {
        std::vector<double> keys;
        const auto& model = static_cast<ListModel&>(*list().view().model());
        for (int row = 0; row < model.rowCount(); ++row) {
            readRecord(staff.file, model.row(row).position);
            keys.push_back(key(*staff.file));
        }
        return keys.front() < keys.back() && std::ranges::is_sorted(keys);
    }
};

TEST_F(ListField, ALongFilteredListOpensOnTheCurrentRecordAndSortsByValue)
{
    staff.hireMany(50'000);
    staff.goTo("033333");
    open();
    EXPECT_EQ(list().rowCount(), 40'000);
    EXPECT_THAT(user.currentRow(), Says("033333|Agent 33333"));
    EXPECT_TRUE(list().view().viewport()->rect().intersects(
        list().view().visualRect(list().view().currentIndex())));

    staff.file->Nom = "not written";
    const F_AGENT buffer = *staff.file;
    user.run([&] { list().view().verticalScrollBar()->setValue(400); });
    list().grab();
    EXPECT_EQ(list().view().model()->index(400, 0).data().toString(), "000501");
    EXPECT_TRUE(*staff.file == buffer);

    clickTitle(2);
    EXPECT_TRUE(sortedBy([](const F_AGENT& agent) { return agent.Entree.get(); }));
    clickTitle(3);
    clickTitle(3);
    EXPECT_TRUE(sortedBy([](const F_AGENT& agent) { return -agent.Salaire; }));

    user.press(Qt::Key_Return);
    EXPECT_THAT(agents->commands, ElementsAre("114 033333"));
}

TEST_F(ListField, ACommandRunsOnceOnEachSelectedRowThatStillExists)
{
    hireFive();
    open();
    user.selectRow("A");
    user.selectRow("C", Qt::ControlModifier);
    user.selectRow("D", Qt::ControlModifier);
    staff.dismiss("D");
    user.command(Command{Command::Field, 115});
    EXPECT_THAT(agents->commands, ElementsAre("115 A", "115 C"));
    EXPECT_EQ(codes(), "ABCE");
}

TEST_F(ListField, ACommandOnARowDeletedElsewhereFallsOnNoOtherRecord)
{
    hireFive();
    open();
    user.selectRow("C");
    EXPECT_EQ(agents->selected, "C");
    staff.dismiss("C");
    user.press(Qt::Key_Return);
    EXPECT_TRUE(agents->commands.isEmpty());
    EXPECT_EQ(user.beeps(), 1);
    EXPECT_EQ(codes(), "ABDE");
    EXPECT_EQ(agents->selected, "D");
}

TEST_F(ListField, TypingJumpsAndTheSearchBoxNarrowsRowsAndTotals)
{
    hireFive();
    open(R"(Recherche="1" Totaux="1")");
    EXPECT_EQ(list().view().totals()->text(3), formatAmount(5000)) << "rounded as shown";
    clickTitle(1);
    EXPECT_EQ(codes(), "CEDBA");
    user.type("dur");
    EXPECT_EQ(agents->selected, "D");

    user.click(*list().findChild<QLineEdit*>());
    user.type("du");
    EXPECT_EQ(codes(), "ED");
    EXPECT_EQ(list().view().totals()->text(3), formatAmount(2000));
    user.type("x");
    user.press(Qt::Key_Return);
    EXPECT_TRUE(agents->commands.isEmpty());
    user.press(Qt::Key_Escape);
    EXPECT_EQ(codes(), "CEDBA");

    clickTitle(3);
    user.click(*list().findChild<QLineEdit*>());
    user.type("1000"); // shown as 1 000,00
    EXPECT_EQ(codes().size(), 5);
}

// Whoever types a name and Return at once must not get somebody else.
TEST_F(ListField, ATypedNameFindsItsOwnRowOrNone)
{
    struct Case {
        const char *typed, *selected;
    };
    char code = '1';
    for (const char* name : {"Hascoët", "Le Bihan", "D'Août", "Cariou", "Saint-Marc", "Zed"})
        staff.hire({.Code = QString("00") + code++, .Nom = name});
    open(R"(Ensemble="Code;Nom" Recherche="1")");
    for (const auto& [typed, selected] : {Case{"lebihan", "002"},
                                          {"le bihan", "002"},
                                          {"daout", "003"},
                                          {"d'ao", "003"},
                                          {"SAINT M", "005"},
                                          {"hascoet", "001"},
                                          {"004", "004"},
                                          {"004 car", "004"}}) {
        user.selectRow("006");
        user.run([&] { list().view().onTyped(typed); });
        EXPECT_EQ(agents->selected, selected) << typed;
    }
    for (const char* unknown : {"lebihen", "carz", "zz", "9", "bihan", "-"}) {
        user.selectRow("004");
        agents->commands.clear();
        user.run([&] { list().view().onTyped(unknown); });
        user.press(Qt::Key_Return);
        EXPECT_TRUE(agents->commands.isEmpty()) << unknown;
        EXPECT_EQ(agents->selected, "004") << unknown;
        user.press(Qt::Key_Return); // he has read that there is none
        EXPECT_THAT(agents->commands, ElementsAre("114 004")) << unknown;
    }
    user.type("carz");
    user.press(Qt::Key_Return);
    user.type("le b"); // at once
    EXPECT_EQ(agents->selected, "002");
    user.click(*list().findChild<QLineEdit*>());
    user.type("lebihan");
    EXPECT_EQ(codes(), "002");
}

TEST_F(ListField, ATextThatItsColumnCutsIsWholeInItsTip)
{
    hireFive();
    open();
    const auto tip = [&view = list().view()] {
        const QPoint at = view.visualRect(view.model()->index(0, 1)).center();
        QHelpEvent event(QEvent::ToolTip, at, view.viewport()->mapToGlobal(at));
        QApplication::sendEvent(view.viewport(), &event);
        return QToolTip::text();
    };
    EXPECT_EQ(tip(), "");
    list().view().setColumnWidth(1, 30);
    EXPECT_EQ(tip(), "<p>" + list().text(0, 1) + "</p>");
}

TEST_F(ListField, AListThatIsALittleTooWideGivesUpTheRoomOfItsArrowsAndNeedsNoScrollBar)
{
    hireFive();
    open();
    ListView& view = list().view();
    const int needed = view.sizeHint().width() - view.verticalScrollBar()->sizeHint().width();
    const auto scrolls = [&](int width) {
        view.setFixedWidth(width);
        QApplication::processEvents();
        return view.horizontalScrollBar()->maximum() > 0;
    };
    EXPECT_FALSE(scrolls(needed - 10));
    EXPECT_TRUE(scrolls(needed / 2));
}

TEST_F(ListField, WhereRoomIsLackingTheLongestTextsAreCutAndPeriodsStayWhole)
{
    std::array texts{QString("1er trimestre 2026"), QString("Siège, entrepôt et atelier"),
                     QString("AGIRC-ARRCO")};
    const auto screen = std::make_shared<ContexteEcran>();
    for (int number = 0; number < 3; ++number)
        screen->bind(202, number + 1, texts[number]);
    user.defineScreen(ecran, R"(<Ecran Title="Caisses"><Liste>
        <Colonne Label="Période" Entiere="1" CodeFile="202" CodeChamp="1"/>
        <Colonne Label="Lieu" CodeFile="202" CodeChamp="2"/>
        <Colonne Label="Caisse" CodeFile="202" CodeChamp="3"/></Liste></Ecran>)");
    user.open(ecran, screen, {.init = [] {
                  SAISVARS_DeclareListe(
                      {.nbLignes = 1, .procLigne = [](RowRequest) { return RowAnswer::Accept; }});
              }});
    ListView& view = list().view();
    const auto lacks = [&](int column) {
        return view.fontMetrics().horizontalAdvance(texts[column]) > view.columnWidth(column);
    };
    view.setFixedWidth(view.sizeHint().width() - 40);
    QApplication::processEvents();
    EXPECT_FALSE(lacks(0));
    EXPECT_TRUE(lacks(1));
    EXPECT_FALSE(lacks(2));
    user.press(Qt::Key_Escape);
}

TEST_F(ListField, CopyingFromAnEmptyListCopiesNothing)
{
    open("");
    QApplication::clipboard()->setText("avant");
    user.press(Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QApplication::clipboard()->text(), "avant");
}

TEST_F(ListField, TheColumnLayoutSurvivesARestartUnlessItIsDamaged)
{
    const auto restart = [&] {
        EcritConfiguration();
        LitConfiguration("user.ini", "screens.ini");
        open();
    };
    restart();
    header().moveSection(1, 0);
    header().resizeSection(1, 222);
    user.press(Qt::Key_Escape);

    restart();
    EXPECT_EQ(header().logicalIndex(0), 1);
    EXPECT_EQ(header().sectionSize(1), 222);
    user.press(Qt::Key_Escape);

    const QString key = "ECRAN_9501LISTE1/Col2";
    EXPECT_EQ(configurationFile().value(key).toString(), "1;222;-1;");
    for (const char* damaged : {"2;222;-1;", "9;222;-1;", "1;-5;-1;", "?", ""}) {
        configurationFile().setValue(key, damaged);
        restart();
        EXPECT_EQ(header().logicalIndex(0), 0) << damaged;
        user.press(Qt::Key_Escape);
    }
    EcritConfiguration();
}

TEST_F(ListField, TheUserChoosesOptionalColumnsAndFindsThemAgain)
{
    QDir().mkpath("RSC/XML/LISTES");
    writeFile("RSC/XML/LISTES/T_AGENT.XML", R"(<L>
        <FIELD RURName="c" LongName="Code" Type="PSTRING"><PARAMLIST Obligatoire="true" CFile="5" CChamp="1"/></FIELD>
        <FIELD RURName="e" LongName="Entrée" Type="DATE"><PARAMLIST CFile="5" CChamp="3"/></FIELD>
        <FIELD RURName="n" LongName="Nom" Type="PSTRING"><PARAMLIST CFile="5" CChamp="2"/></FIELD></L>)");
    hireFive();
    open(R"(Parametrage="T_AGENT")");
    user.run([&] { list().ChoisitParametrage(); });
    ASSERT_EQ(user.screenNumber(), 1601);
    user.click("Retirer");
    EXPECT_EQ(user.beeps(), 1);
    user.selectRow("Nom");
    user.press(Qt::Key_Return);
    user.click("Monter");
    user.click("OK");
    EXPECT_EQ(user.currentRow(), "Petit|A");

    user.press(Qt::Key_Escape);
    open(R"(Parametrage="T_AGENT")");
    EXPECT_EQ(user.currentRow(), "Petit|A");
}

TEST_F(ListField, MemoryListsKeepTheirOrderAndEachItsOwnRow)
{
    const QStringList names{"Zoé", "Anne", "Marc"};
    QString name;
    const auto screen = std::make_shared<ContexteEcran>();
    screen->bind(202, 1, name);
    screen->onField(3, [&](FieldCall&) { return name == "Marc" ? Answer::Dashes : Answer::Yes; });
    user.defineScreen(ecran, R"(<Ecran Title="Noms">
        <Liste><Colonne Label="Nom" LG="3" NoFonction="3" CodeFile="202" CodeChamp="1"/></Liste>
        <Liste NoListe="2"><Colonne Label="Nom" CodeFile="202" CodeChamp="1"/></Liste></Ecran>)");
    const auto load = [&](RowRequest) {
        name = names.value(LigneCouranteMemoire - 1);
        return RowAnswer::Accept;
    };
    user.open(ecran, screen, {.init = [&] {
                  for (const int numero : {1, 2})
                      SAISVARS_DeclareListe({.numero = numero, .nbLignes = 3, .procLigne = load});
              }});
    clickTitle(0);
    user.selectRow("Anne");
    user.run([&] { user.screen().Reaffiche(); });
    EXPECT_THAT(user.rows(), ElementsAre("Zoé", "Anne", "---"));
    EXPECT_EQ(user.currentRow(), "Anne");
    EXPECT_EQ(TList2::find(2)->currentRow(), 0);
    user.press(Qt::Key_Escape);
}

// A root whose children are the agents, and beside it a node that contains itself.
struct Organisation : ContexteEcran {
    enum Level { Root, People, Endless };

    explicit Organisation(const File<F_AGENT>& file) : file(file)
    {
        onField(14, [this](FieldCall& call) {
            if (call.event == noeudChoisi)
                chosen << CTLTREEV_NoeudCourant()->libelle + '/' + this->file->Code;
            return Answer::YesRedisplay;
        });
    }

    static ProcLigne describing(std::function<DescriptionNoeud()> describe)
    {
        return [describe](RowRequest request) {
            if (request == RowRequest::Load)
                CTLTREEV_DecritNoeud(describe());
            return RowAnswer::Accept;
        };
    }

    void init() override
    {
        const DescriptionNoeud people{.libelle = "Agents", .cleEnfants = People};
        const DescriptionNoeud endless{
            .libelle = "Boucle", .cleEnfants = Endless, .nbEnfants = 1, .developpe = true};
        const auto root = [=] { return LigneCouranteMemoire == 1 ? endless : people; };
        const auto agent = [this] { return DescriptionNoeud{.libelle = file->Nom}; };
        SAISVARS_DeclareListe(
            {.niveaux = {{.nbLignes = 2, .procLigne = describing(root)},
                         {.fichier = file, .procLigne = describing(agent), .cle = People},
                         {.procLigne = describing([=] { return endless; }), .cle = Endless}}});
    }

    File<F_AGENT> file;
    QStringList chosen;
};

TEST_F(ListField, ATreeReadsChildrenWhenOpenedAndKeepsItsPlaceOverARedisplay)
{
    hireFive();
    const auto organisation = std::make_shared<Organisation>(staff.file);
    user.defineScreen(ecran, R"(<Ecran Title="Arbre"><Arbre NoFonction="14"/></Ecran>)");
    user.open(ecran, organisation);
    QTreeWidget& tree = user.screen().find<TTreeVChamp>()->view();
    ASSERT_EQ(tree.topLevelItemCount(), 2);
    EXPECT_EQ(tree.topLevelItem(0)->childCount(), 1);
    EXPECT_EQ(tree.topLevelItem(1)->childCount(), 0);

    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Right, Qt::Key_Left})
        user.press(key);
    staff.dismiss("A");
    for (const Qt::Key key : {Qt::Key_Right, Qt::Key_Down, Qt::Key_Down})
        user.press(key);
    EXPECT_EQ(organisation->chosen.last(), "Blanc/C");

    const qsizetype calls = organisation->chosen.size();
    user.run([&] { user.screen().Reaffiche(); });
    EXPECT_EQ(tree.topLevelItem(1)->childCount(), 4);
    EXPECT_EQ(user.screen().find<TTreeVChamp>()->NoeudChoisi()->libelle, "Blanc");
    EXPECT_EQ(organisation->chosen.size(), calls);
}

TEST_F(ListField, ATreeOfTextsSendsTheCommandOfItsNode)
{
    const KeyedTexts shipped = programTexts();
    KeyedTexts texts = shipped;
    texts.insert(
        {{"D9501 ", "Titre"}, {"D9501A", "^Un;M41;"}, {"D9501B", "Ä"}, {"D9501C", "Deux;M42;"}});
    installProgramTexts(texts);
    user.defineScreen(ecran,
                      R"(<Ecran Title="Menu"><Arbre TypeDeListe="13" NoListe="9501"/></Ecran>)");
    user.open(ecran, std::make_shared<ContexteEcran>());
    EXPECT_THAT(user.rows(), ElementsAre("Un", "Deux"));
    user.selectRow("Deux");
    EXPECT_EQ(user.result(), 42);
    installProgramTexts(shipped);
}

} // namespace
} // namespace ravo::test
