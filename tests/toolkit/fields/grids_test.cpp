#include "core/runtime/dates.h"
#include "toolkit/fields/field_screen.h"
#include "toolkit/fields/grids/fixed_grid.h"
#include "toolkit/fields/grids/list_grid.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QScrollBar>
#include <QToolButton>

namespace ravo::test {
namespace {

constexpr int requeteLigne = 211;
constexpr int commandeCreer = 113;
constexpr int commandeModifier = 114;

// Payslip lines edited through a buffer, which the row request saves.
class LineGrid : public FieldScreen {
protected:
    struct Line {
        ShortString<4> code;
        ShortString<30> label;
        Real count, rate, amount;
        Day day;
        bool taxable = false;
        Byte period = 0;
    };

    LineGrid()
    {
        bind({edit.code, edit.label, edit.count, edit.rate, edit.amount, edit.day, edit.taxable,
              edit.period, total});
        list->nbLignes = int(lines.size());
        list->procLigne = [this](RowRequest request) {
            if (request == RowRequest::Load)
                edit = lines.at(LigneCouranteMemoire - 1);
            refills += request == RowRequest::Current;
            return RowAnswer::Accept;
        };
        context->handlers().addList(1, list);
        context->onValidate(1, [this](FieldCall& call) { return validateCode(call); });
        context->onField(2, [this](FieldCall& call) { return handleFactor(call); });
        context->onField(3, [this](FieldCall& call) { return handleGrid(call); });
        context->onRequest(1, [this](ScreenCall& call) {
            if (call.request != requeteLigne)
                return ScreenAnswer::Close;
            lines.at(LigneCouranteMemoire - 1) = edit;
            return ScreenAnswer::Nothing;
        });
    }

    Answer validateCode(FieldCall& call)
    {
        if (call.zoom())
            call.value.setText(u"ZOOM");
        return Answer::Yes;
    }

    // A line with code "T" is a total, and "V" is locked.
    Answer handleFactor(FieldCall& call)
    {
        if (call.displaying())
            return edit.code == "T" ? Answer::Totalled : Answer::Yes;
        if (call.entering())
            return edit.code == "V" ? Answer::LockCell : Answer::Yes;
        if (!call.validating() || !call.changed())
            return Answer::Yes;
        if (call.field.donnee.number() > 200)
            return Answer::No;
        total += edit.count * edit.rate - edit.amount;
        edit.amount = edit.count * edit.rate;
        return Answer::YesRedisplay;
    }

    Answer handleGrid(FieldCall& call)
    {
        if (call.event == FieldEvent::GridLeaveRow)
            return yesIf(!edit.code.isEmpty());
        if (!call.validating() || call.command == 0)
            return Answer::Yes;
        commands.push_back({call.command, edit.code});
        if (call.command != commandeCreer)
            return Answer::Yes;
        lines.push_back({"N"});
        LigneCouranteMemoire = ++list->nbLignes;
        return Answer::YesRedisplay;
    }

    TTableurL& openGrid(Scenario& user, const QByteArray& attributes = {})
    {
        open(user, "<Grille NoFonction='3' RequeteLigne='211' " + attributes + R"(>
            <Colonne Label='Code' LG='4' Zoom='1' NoFonction='1' n='1'/>
            <Colonne Label='Intitulé' Lecture='1' n='2'/>
            <Colonne Label='Nombre' TypeChamp='reel' NoFonction='2' n='3'/>
            <Colonne Label='Taux' TypeChamp='reel' NoFonction='2' n='4'/>
            <Colonne Label='Montant' TypeChamp='reel' Millier='1' Lecture='1' n='5'/>
            <Colonne Label='Date' TypeChamp='date' n='6'/>
            <Colonne Label='Imposable' TypeChamp='case' n='7'/>
            <Colonne Label='Période' TypeChamp='choix' CodeMulti='9901' n='8'/>
          </Grille><Champ Label='Total' TypeChamp='reel' Lecture='1' n='9'/><Champ Label='Suite'/>)");
        return *user.screen().find<TTableurL>();
    }

    std::vector<Line> lines{{"10", "Salaire de base", 100, 12, 1200},
                            {"V", "Prime d'ancienneté", 1, 50, 50},
                            {"T", "Total brut"}};
    Line edit;
    Real total = 1250;
    std::shared_ptr<DescripteurListe> list = std::make_shared<DescripteurListe>();
    std::vector<std::pair<int, QString>> commands;
    int refills = 0;
};

TEST_F(LineGrid, AnAcceptedCellUpdatesItsRowAndTheScreenWithoutARefill)
{
    Scenario user;
    TTableurL& grid = openGrid(user);
    const int fills = refills;

    user.press(Qt::Key_Return);
    EXPECT_EQ(grid.CelluleActive(), (Cellule{1, 3})) << "past the column that is only read";
    user.type("150.5");
    user.press(Qt::Key_Tab);
    EXPECT_EQ(grid.cellule({1, 5}).text, "1 806,00");
    EXPECT_EQ(user.text("Total"), "1 856,00");
    EXPECT_EQ(refills, fills);
    EXPECT_EQ(lines[0].count, 100) << "the row is saved when it is left";

    user.type("10");
    user.press(Qt::Key_Down);
    EXPECT_EQ(lines[0].amount, 1505);
    EXPECT_EQ(grid.CelluleActive(), (Cellule{2, 4}));
    EXPECT_EQ(edit.code.text(), "V");
    EXPECT_EQ(grid.cellule({3, 3}).text, "(Totalisé)");
}

TEST_F(LineGrid, ARefusedCellOrRowStaysCurrent)
{
    Scenario user;
    TTableurL& grid = openGrid(user);
    const auto clickCell = [&](Cellule place) {
        user.click(*grid.view().viewport(), grid.view().cellRect(place).center());
    };
    const std::function<void()> waysOut[] = {[&] { user.press(Qt::Key_Tab); },
                                             [&] { user.press(Qt::Key_Down); },
                                             [&] {
                                                 clickCell({2, 1});
                                             },
                                             [&] { user.click("Suite"); }};

    clickCell({1, 3});
    for (const auto& leave : waysOut) {
        user.type("999");
        leave();
        EXPECT_EQ(grid.CelluleActive(), (Cellule{1, 3}));
        EXPECT_EQ(user.screen().focusedField(), &grid);
        EXPECT_EQ(edit.count, 100);
        EXPECT_EQ(grid.cellule({1, 3}).text, "100,00");
    }
    user.type("7");
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.screenNumber(), screenNumber) << "Esc only drops the typing";

    user.press(Qt::Key_Home);
    user.press(Qt::Key_Delete);
    user.press(Qt::Key_Down);
    EXPECT_EQ(grid.CelluleActive(), (Cellule{1, 1})) << "a row needs a code";
    EXPECT_EQ(lines[0].code.text(), "10");
}

TEST_F(LineGrid, EachTypeOfCellIsEditedInItsOwnWay)
{
    Scenario user;
    TTableurL& grid = openGrid(user);

    user.click(*grid.findChild<QToolButton*>());
    EXPECT_EQ(grid.cellule({1, 1}).text, "ZOOM");

    grid.AtteintCellule({1, 6});
    for (const char* wrong : {"31/02/2026", "01/01/2070"}) {
        user.type(wrong);
        user.press(Qt::Key_Return);
        EXPECT_EQ(grid.CelluleActive(), (Cellule{1, 6}));
    }
    user.type("15/03/1962");
    user.press(Qt::Key_Return);
    EXPECT_EQ(edit.day, JourDepuisDate(15, 3, 1962));
    user.press(Qt::Key_Left);
    user.type("15/01/26");
    user.press(Qt::Key_Return);
    EXPECT_EQ(grid.cellule({1, 6}).text, "15/01/2026");

    user.press(Qt::Key_Space);
    user.press(Qt::Key_Return);
    user.type("t");
    EXPECT_EQ(edit.period, 1);
    user.press(Qt::Key_Space);
    user.type("m");
    EXPECT_EQ(edit.period, 0) << "a letter also chooses in the menu";
    user.type("t");
    user.press(Qt::Key_Space);
    user.press(Qt::Key_Down);
    user.press(Qt::Key_Return);

    user.press(Qt::Key_Tab, Qt::ControlModifier);
    EXPECT_EQ(user.focusedLabel(), "Suite");
    EXPECT_EQ(lines[0].code.text(), "ZOOM");
    EXPECT_TRUE(lines[0].taxable);
    EXPECT_EQ(lines[0].period, 3) << "the table has no code C";
}

TEST_F(LineGrid, PastingReplacesACellButNeverJoinsTwoNumbers)
{
    Scenario user;
    TTableurL& grid = openGrid(user);
    grid.AtteintCellule({1, 3});
    for (const char* copied : {"150,5\n", "12\t13"}) {
        QGuiApplication::clipboard()->setText(copied);
        user.press(Qt::Key_V, Qt::ControlModifier);
        user.press(Qt::Key_Return);
        grid.AtteintCellule({1, 3});
    }
    EXPECT_EQ(grid.CelluleActive(), (Cellule{1, 3}));
    EXPECT_EQ(edit.count, 150.5);
    EXPECT_EQ(user.beeps(), 1);
}

TEST_F(LineGrid, TabStopsOnlyWhereSomethingCanBeTyped)
{
    Scenario user;
    TTableurL& grid = openGrid(user);
    grid.AtteintCellule({2, 1});

    user.press(Qt::Key_Tab);
    EXPECT_EQ(grid.CelluleActive(), (Cellule{2, 6}));
    user.press(Qt::Key_Left);
    user.type("5");
    EXPECT_EQ(grid.CelluleActive(), (Cellule{2, 4})) << "arrows reach a locked cell";
    EXPECT_EQ(user.beeps(), 1);

    user.press(Qt::Key_Down);
    EXPECT_EQ(grid.CelluleActive(), (Cellule{3, 6}));
    user.press(Qt::Key_Home, Qt::ControlModifier);
    EXPECT_EQ(grid.CelluleActive(), (Cellule{1, 4})) << "the column is remembered";

    user.press(Qt::Key_PageDown);
    user.press(Qt::Key_End);
    user.press(Qt::Key_Tab);
    EXPECT_EQ(user.focusedLabel(), "Suite");
}

TEST_F(LineGrid, ACommandSeesTheSavedRowAndMayChooseAnother)
{
    Scenario user;
    TTableurL& grid = openGrid(user);
    user.type("20");
    user.command(Command{Command::Field, commandeCreer});

    EXPECT_EQ(commands, (decltype(commands){{commandeCreer, "20"}}));
    EXPECT_EQ(lines[0].code.text(), "20");
    EXPECT_EQ(grid.CelluleActive().ligne, 4);

    // Another list has moved the row number that they share.
    user.type("30");
    user.press(Qt::Key_Tab);
    user.type("2");
    user.run([&] {
        LigneCouranteMemoire = 2;
        user.screen().Reaffiche();
    });
    user.press(Qt::Key_Up);
    EXPECT_EQ(lines[3].code.text(), "30");
    EXPECT_EQ(lines[3].count, 2) << "a redisplay loses nothing that was typed";
    EXPECT_EQ(lines[1].code.text(), "V");
}

TEST_F(LineGrid, OpensOnItsFirstRowAndLeavesTheCallerOnItsOwn)
{
    Scenario user;
    LigneCouranteMemoire = 3;
    EXPECT_EQ(openGrid(user).CelluleActive().ligne, 1);
    user.press(Qt::Key_Down);
    user.press(Qt::Key_Escape);
    EXPECT_EQ(LigneCouranteMemoire, 3);
}

TEST_F(LineGrid, AGridOfKindSixShowsWhatACellChangedInOtherRows)
{
    context->onValidate(2, [this](FieldCall& call) {
        lines[2].amount = call.value.number();
        return Answer::YesRedisplay;
    });
    Scenario user;
    TTableurL& grid = openGrid(user, "TypeDeListe='6'");

    user.press(Qt::Key_Tab);
    user.type("7");
    user.press(Qt::Key_Tab);
    EXPECT_EQ(grid.cellule({3, 5}).text, "7,00");
    EXPECT_EQ(grid.cellule({1, 3}).text, "7,00");
    EXPECT_EQ(grid.CelluleActive(), (Cellule{1, 4}));
}

TEST_F(LineGrid, InRowModeReturnEditsTheRowOrElseActivatesIt)
{
    Scenario user;
    TTableurL& grid = openGrid(user, "ParLigne='1'");

    user.type("9");
    user.press(Qt::Key_Return);
    user.type("11");
    user.press(Qt::Key_Return);
    user.type("3");
    user.press(Qt::Key_Down);
    EXPECT_EQ(lines[0].code.text(), "11");
    EXPECT_EQ(lines[0].amount, 36);

    grid.VerrouilleLigne(2);
    user.press(Qt::Key_Return);
    EXPECT_EQ(commands, (decltype(commands){{commandeModifier, "V"}}));
    user.press(Qt::Key_Tab);
    EXPECT_EQ(user.focusedLabel(), "Suite");
}

TEST_F(LineGrid, FrozenColumnsStayInViewAndACellMayDifferFromItsColumn)
{
    Scenario user;
    TTableurL& grid = openGrid(user, "Figees='1'");
    DescripteurChamp asDate{.LG = 10, .TypeChamp = FieldKind::Date, .CodeFile = 1, .CodeChamp = 6};
    lines[1].day = Day(JourDepuisDate(2, 1, 2026));
    grid.SurchargeCellule({2, 3}, asDate);
    grid.AjouteColonne(asDate, "Rappel");
    grid.setFixedWidth(400);
    user.run([&] { user.screen().Reaffiche(); });
    EXPECT_EQ(grid.cellule({2, 3}).text, "02/01/2026");
    EXPECT_EQ(grid.cellule({1, 3}).text, "100,00");

    user.press(Qt::Key_End);
    const QRect inView = grid.view().viewport()->rect();
    EXPECT_TRUE(inView.contains(grid.view().cellRect({1, 1})));
    EXPECT_TRUE(inView.contains(grid.view().cellRect({1, 9})));
    EXPECT_FALSE(grid.view().columnBar()->visibleRegion().isEmpty());
}

using FixedGrid = FieldScreen;

TEST_F(FixedGrid, TakesItsShapeFromItsDescriptionAndAsksBeforeEachCell)
{
    const FormeGrille year = FormeGrille::read("C=31;TJ;L=12;TM;");
    EXPECT_EQ(year.colonnes.titres->join(""), "1234567890123456789012345678901");
    EXPECT_EQ(year.lignes.titres->join(""), "JFMAMJJASOND");
    EXPECT_EQ(FormeGrille::read("L=4;N;").lignes.titres, QStringList());
    EXPECT_FALSE(FormeGrille::read("L=4;").lignes.titres);

    context->onField(1, [](FieldCall& call) {
        const auto& grid = static_cast<TTableur2&>(*call.field.controle);
        if (call.entering())
            return yesIf(grid.CelluleDemandee().colonne != 2);
        return yesIf(call.value.text() != "?");
    });
    Scenario user;
    open(user, "<Champ TypeChamp='tableur' LG='2' Cellules='C=3;A;B;C;L=2;X;Y;' NoFonction='1'/>");
    auto& grid = *user.screen().find<TTableur2>();
    for (const char* text : {"a", "?", "c", "d"}) {
        user.type(text);
        user.press(Qt::Key_Return);
    }
    EXPECT_EQ(user.rows(), (QStringList{"a||c", "d||"}));
    EXPECT_EQ(grid.AjouteLigne(0), 1);
    EXPECT_EQ(grid.cellule({2, 1}).text, "a");
}

} // namespace
} // namespace ravo::test
