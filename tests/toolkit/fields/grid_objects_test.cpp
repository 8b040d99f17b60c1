#include "core/database/engine/sqlite.h"
#include "core/database/file_set.h"
#include "support/core/recorded_interaction.h"
#include "support/database/test_dictionary.h"
#include "support/database/write_faults.h"
#include "toolkit/fields/field_screen.h"
#include "toolkit/fields/grids/grid_objects.h"
#include "toolkit/fields/grids/list_grid.h"

namespace ravo::test {
namespace {

constexpr int employee = 7;
constexpr int requeteLigne = 30;
constexpr int lockedItem = 2;

using Amounts = std::map<int, double>; // by item

class LinesGrid : public TGrilleDB {
public:
    LinesGrid(ContexteEcran& context, File<TestLine> lines);

    File<TestLine> file;

protected:
    RecordFile Fichier() const override { return file; }
    void PrepareCle() override { file->Salarie = employee; }
    bool AccepteEnregistrement() const override { return file->Salarie == employee; }
};

struct AmountRow : TGrilleLigneDB {
    using TGrilleLigneDB::TGrilleLigneDB;

    void CopieVers(TCustomGrilleLigne& other) const override
    {
        static_cast<AmountRow&>(other).line = line;
    }
    bool Differe(const TCustomGrilleLigne& other) const override
    {
        const TestLine& theirs = static_cast<const AmountRow&>(other).line;
        return line.Rubrique != theirs.Rubrique || line.Montant != theirs.Montant;
    }
    bool EstVide() const override { return line.Rubrique == 0; }
    void Efface() override { line = {}; }
    ValueRef DonneAdresseColonne(int column) override
    {
        return column == 1 ? ValueRef(line.Rubrique) : ValueRef(line.Montant);
    }
    Answer TraiteChamp(FieldCall& call) override
    {
        if (call.validating())
            return yesIf(line.Montant >= 0);
        return line.Rubrique == lockedItem ? StyleCellule::GrisVerrouille : StyleCellule::Blanc;
    }
    void LitEnregistrement() override { line = *file(); }
    void EcritEnregistrement() const override
    {
        *file() = {.Salarie = employee, .Rubrique = line.Rubrique, .Montant = line.Montant};
    }
    const File<TestLine>& file() const { return static_cast<LinesGrid&>(Grille()).file; }

    TestLine line;
};

LinesGrid::LinesGrid(ContexteEcran& context, File<TestLine> lines)
    : TGrilleDB(context, requeteLigne, fileLigne<AmountRow>(), 1), file(lines)
{
}

class FileGrid : public FieldScreen {
protected:
    FileGrid()
    {
        for (const int owner : {employee - 1, employee, employee + 1}) {
            for (int item = 1; item <= 45; ++item) {
                *file = {.Salarie = owner, .Rubrique = item, .Montant = item};
                EXPECT_TRUE(written(SCREER(file)));
            }
        }
        grids.ReinitialiseTout();
        grids.FinEditionTout();
        context->bindGroup(1, [this](int n) { return grid.LigneEdition().DonneAdresseColonne(n); });
        context->onField(1, [this](FieldCall& call) { return grids.TraiteCellule(call); });
        context->onField(2, [this](FieldCall& call) { return grids.TraiteEvenement(call); });
        context->onRequest(1, [this](ScreenCall& call) {
            return grids.ValideLigne(call.request).value_or(ScreenAnswer::Close);
        });
    }

    TTableurL& openGrid(Scenario& user)
    {
        open(user, "<Grille NoFonction='2'>"
                   "<Colonne Label='Rubrique' TypeChamp='mot' NoFonction='1' n='1'/>"
                   "<Colonne Label='Montant' TypeChamp='reel' Signe='1' NoFonction='1' n='2'/>"
                   "</Grille>");
        return *grid.Controle();
    }

    Amounts stored(int owner = employee) const
    {
        Amounts amounts;
        for (const TestLine& line : records(file, 1)) {
            if (line.Salarie == owner)
                amounts[line.Rubrique] = line.Montant;
        }
        return amounts;
    }

    Amounts held() const
    {
        Amounts amounts;
        for (int row = 1; row <= grid.NbLignes(); ++row) {
            if (const auto& shown = static_cast<AmountRow&>(*grid.Ligne(row)); !shown.EstVide())
                amounts[shown.line.Rubrique] += shown.line.Montant;
        }
        return amounts;
    }

    TestCompany company;
    FileOwner owner{nullptr};
    TBaseF files{owner};
    File<TestLine> file = files.add<TestLine>();
    TGestionGrilles grids;
    LinesGrid& grid = grids.AjouteGrille(std::make_unique<LinesGrid>(*context, file));
};

TEST_F(FileGrid, FortyFiveRowsAreEditedSavedAndReloaded)
{
    Scenario user;
    TTableurL& control = openGrid(user);
    const Amounts original = stored();
    Amounts expected = original;
    const auto retype = [&](Cellule place, const QString& text) {
        control.AtteintCellule(place);
        user.type(text);
        user.press(Qt::Key_Return);
    };

    retype({lockedItem, 2}, "5");
    retype({3, 2}, "-1");
    EXPECT_FALSE(grid.Modifiee()) << "one cell is locked, the other value refused";

    for (const int row : {1, 21, 45}) {
        retype({row, 2}, QString::number(row) + ",25");
        expected[row] += 0.25;
    }
    retype({30, 1}, "0");
    expected.erase(30);
    retype({46, 1}, "99");
    retype({46, 2}, "8");
    expected[99] = 8;
    retype({47, 2}, "4"); // no item: dropped

    ASSERT_TRUE(grids.SauvegardeTout(false));
    EXPECT_FALSE(grid.Modifiee());
    for (int reload = 0; reload < 2; ++reload) {
        user.run([&] {
            grids.ReinitialiseTout();
            user.screen().Reaffiche();
        });
        EXPECT_EQ(held(), expected);
        EXPECT_EQ(control.NbLignes(), 50);
    }
    EXPECT_EQ(control.cellule({45, 2}).text, "8,00");
    EXPECT_EQ(stored(), expected);
    EXPECT_EQ(stored(employee + 1), original);
    EXPECT_EQ(grids.Grille(2), nullptr);
}

TEST_F(FileGrid, FillingInTheLastRowAddsRows)
{
    grid.FixePas(5);
    Scenario user;
    TTableurL& control = openGrid(user);
    user.press(Qt::Key_End, Qt::ControlModifier);
    user.type("80");
    user.press(Qt::Key_Down);
    EXPECT_EQ(control.NbLignes(), 55);
    EXPECT_EQ(control.CelluleActive().ligne, 51);
}

TEST_F(FileGrid, AGridOverTheFileItselfKeepsEveryCellOfTheRowUntilItIsWritten)
{
    const auto onlyHis = [this](RowRequest) { return acceptIf(file->Salarie == employee); };
    context->handlers().addList(2, std::make_shared<DescripteurListe>(DescripteurListe{
                                       .numero = 2, .fichier = file, .procLigne = onlyHis}));
    context->bind(2, 1, file->Rubrique);
    context->bind(2, 2, file->Montant);
    context->onValidate(3, [](FieldCall&) { return Answer::YesRedisplay; });
    context->onRequest(1, [this](ScreenCall&) {
        EXPECT_TRUE(written(SMODIFIER(file)));
        return ScreenAnswer::Redisplay;
    });
    *file = {.Salarie = employee, .Rubrique = 3};
    SCHERCHER(file, 1);

    Scenario user;
    open(user, "<Grille NoListe='2' RequeteLigne='30'>"
               "<Colonne TypeChamp='mot' NoFonction='3' CodeFile='2' CodeChamp='1'/>"
               "<Colonne TypeChamp='reel' NoFonction='3' CodeFile='2' CodeChamp='2'/></Grille>");
    EXPECT_EQ(user.currentRow(), "3|3,00");
    user.type("70");
    user.press(Qt::Key_Tab);
    user.type("7");
    user.press(Qt::Key_Down);

    EXPECT_EQ(user.rows().size(), 45);
    EXPECT_EQ(user.rows().last(), "70|7,00");
    EXPECT_EQ(stored()[70], 7);
    EXPECT_FALSE(stored().contains(3));
}

TEST_F(FileGrid, AFailedSaveChangesNothingAndCanBeTriedAgain)
{
    const RecordedInteraction user;
    const Amounts original = stored();
    static_cast<AmountRow&>(*grid.Ligne(4)).line.Montant = 400;
    grid.FixeModifiee();

    failEachWrite([&] { return grids.SauvegardeTout(false); },
                  [&] {
                      EXPECT_EQ(stored(), original);
                      EXPECT_TRUE(grid.Modifiee());
                  });
    EXPECT_EQ(stored()[4], 400);
}

TEST_F(FileGrid, RowsThatCouldNotBeReadAreNotSavedAway)
{
    const RecordedInteraction user;
    const Amounts original = stored();
    const std::string table = "t" + std::to_string(TestLine::table().structure);
    sqlite::Connection vandal;
    ASSERT_EQ(vandal.open(TestCompany::path, sqlite::Connection::ReadWrite), 0);
    ASSERT_EQ(vandal.execute(("ALTER TABLE " + table + " RENAME TO aside").c_str()), 0);
    grids.ReinitialiseTout();
    ASSERT_EQ(vandal.execute(("ALTER TABLE aside RENAME TO " + table).c_str()), 0);

    grid.FixeModifiee();
    EXPECT_FALSE(grids.SauvegardeTout(false));
    EXPECT_EQ(stored(), original);

    grids.ReinitialiseTout();
    grid.FixeModifiee();
    EXPECT_TRUE(grids.SauvegardeTout(false));
    EXPECT_EQ(stored(), original);
}

} // namespace
} // namespace ravo::test
