#include "core/database/own-format/own_files.h"
#include "core/forms/lists/column_definitions.h"
#include "core/forms/lists/list_properties.h"
#include "core/forms/lists/list_walk.h"
#include "core/forms/lists/navigation.h"
#include "core/forms/lists/search_criteria.h"
#include "core/forms/lists/xml_list_document.h"
#include "core/forms/lists/xml_resources.h"
#include "core/forms/marks/shared_selection.h"
#include "core/forms/screen_context.h"
#include "core/runtime/exceptions.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/staff.h"

#include <QDir>
#include <QScopedValueRollback>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using testing::ElementsAre;

struct FileWalk : testing::Test {
    Staff staff{{"Arnaud", "Blanc", "Colin", "Durand", "Émile"}};
    DescripteurListe liste{.fichier = staff.file};

    QString code() const { return staff.file->Code; }

    QString rows()
    {
        QString codes;
        ListWalk(liste).fill([&](RowPosition, ListWalk::Side side) {
            codes.insert(side == ListWalk::Side::After ? codes.size() : 0, code());
        });
        return codes;
    }

    MoveResult move(ListOperation operation, int slot)
    {
        AppelNavigation appel{operation, slot};
        return navigate(liste, appel);
    }
};

TEST_F(FileWalk, ShowsEveryAcceptedRecordAndEndsOnTheNearestToTheStart)
{
    struct Case {
        QString start, accepted, ends;
    };
    for (const ProcNavigation navigation :
         {GACHAMPS2_NavigationFichier, SCROLL5_NavigationFichier}) {
        for (const auto& [start, accepted, ends] : {Case{"C", "ABCDE", "C"},
                                                    {"A", "ABCDE", "A"},
                                                    {"E", "ABCDE", "E"},
                                                    {"B", "ADE", "D"},
                                                    {"D", "AB", "B"},
                                                    {"C", "", "C"}}) {
            liste.navigation = navigation;
            liste.procLigne = [&](RowRequest request) {
                return acceptIf(request == RowRequest::Filter && accepted.contains(code()));
            };
            staff.goTo(start);
            EXPECT_EQ(rows(), accepted);
            EXPECT_EQ(code(), ends);
            EXPECT_EQ(liste.nbLignes, accepted.size());
            EXPECT_EQ(liste.blocages, 0);
        }
    }
}

TEST_F(FileWalk, ARangeIsSoughtAndNotReadBeyond)
{
    QString key = "B";
    QString range = "BC";
    QString seen;
    liste.procLigne = [&](RowRequest request) {
        if (request == RowRequest::Current) {
            staff.file->Code = key;
            return RowAnswer::Seek;
        }
        if (request != RowRequest::Filter)
            return RowAnswer::Reject;
        seen += code();
        return range.contains(code()) ? RowAnswer::Accept : RowAnswer::Stop;
    };
    staff.goTo("E");
    EXPECT_EQ(rows(), "BC");
    EXPECT_EQ(seen, "BCDA");

    key = "Z"; // past the end: the walk goes on from the last record
    range = "E";
    EXPECT_EQ(rows(), "E");
}

TEST_F(FileWalk, AProcedureThatAlwaysSeeksOrThrowsLeavesNothingHeld)
{
    liste.procLigne = [](RowRequest) { return RowAnswer::Seek; };
    EXPECT_EQ(rows(), "");
    liste.procLigne = [](RowRequest request) {
        return request == RowRequest::Next ? throw Error("fault") : RowAnswer::Accept;
    };
    EXPECT_THROW(rows(), EQNFonctionExterne);
    EXPECT_EQ(liste.blocages, 0);
}

TEST_F(FileWalk, ADeletedRowIsNotLoadedAndTheListStartsOver)
{
    std::vector<RowRequest> requests;
    liste.procLigne = [&](RowRequest request) {
        requests.push_back(request);
        return RowAnswer::Accept;
    };
    const RowPosition gone = staff.numberOf("C");
    staff.goTo("C");
    staff.dismiss("C");
    EXPECT_EQ(rows(), "ABDE");
    EXPECT_EQ(code(), "A");

    requests.clear();
    EXPECT_FALSE(ListWalk(liste).reload(gone));
    EXPECT_TRUE(ListWalk(liste).reload(staff.numberOf("D")));
    EXPECT_THAT(requests, ElementsAre(RowRequest::BeforeMove, RowRequest::Load));
}

TEST_F(FileWalk, TheWindowFollowsTheArrowKeys)
{
    using enum ListOperation;
    move(Home, 1);
    move(Next, 2);
    move(Next, 3);
    EXPECT_EQ(move(Up, 3), MoveResult::MovedInWindow);
    move(PageDown, 3);
    EXPECT_EQ(move(Down, 3), MoveResult::Moved);
    staff.dismiss("B");
    move(PageUp, 1);
    EXPECT_EQ(code(), "C") << "the window was B, C, D";
    move(End, 3);
    EXPECT_EQ(move(Down, 3), MoveResult::None);
    EXPECT_EQ(code(), "E");
}

TEST(MemoryWalk, StartsWhereTheProcedureSaysAndNeverLoadsAMissingRow)
{
    int start = 3;
    std::vector<int> moved;
    DescripteurListe liste{.nbLignes = 4, .navigation = SCROLL5_NavigationMemoireNotifiee};
    liste.procLigne = [&](RowRequest request) {
        if (request == RowRequest::Current)
            LigneCouranteMemoire = start;
        if (request == RowRequest::Moved)
            moved.push_back(LigneCouranteMemoire);
        EXPECT_TRUE(request != RowRequest::Load || LigneCouranteMemoire <= liste.nbLignes);
        return RowAnswer::Accept;
    };
    const auto fill = [&] { return ListWalk(liste).fill([](auto...) {}); };

    EXPECT_EQ(fill(), 4);
    EXPECT_THAT(moved, ElementsAre(3, 4, 2, 1));
    EXPECT_EQ(LigneCouranteMemoire, 3);

    liste.nbLignes = start = 40'000;
    EXPECT_EQ(fill(), 40'000);
    liste.nbLignes = 2;
    EXPECT_EQ(fill(), 2);
    EXPECT_EQ(LigneCouranteMemoire, 2);
    liste.nbLignes = 0;
    EXPECT_EQ(fill(), 0);
}

TEST_F(FileWalk, MarksAreReadInTheirOrderAndSkipDeletedRecords)
{
    EnsembleMarques marques;
    for (const char* marked : {"D", "A", "C", "A", "E"})
        SELECT_AjouteMarque(&marques, staff.numberOf(marked));
    staff.dismiss("C");

    QString read;
    for (int pass = 0; pass < 2; ++pass) {
        for (PositionMarque at = 0; SELECT_LitSuivant(at, staff.file, &marques);)
            read += code();
    }
    EXPECT_EQ(read, "DAEDAE");

    EnsembleMarques copy;
    marques.compteurLecture = 3;
    SELECT_TransfereTout(&marques, &copy, false);
    EXPECT_THAT(copy.positions(), ElementsAre(staff.numberOf("E")));
    SELECT_TransfereTout(&marques, &copy, true);
    EXPECT_EQ(copy.count(), 4);
    EXPECT_TRUE(marques.isEmpty());

    PositionMarque at = 0;
    EXPECT_TRUE(SELECT_LitMarque(at, staff.file, nullptr));
    EXPECT_TRUE(SELECT_PositionSuivante(at, nullptr));
    EXPECT_FALSE(SELECT_LitSuivant(at, staff.file, nullptr));
}

TEST_F(FileWalk, ASharedSelectionIsTakenOnceAndBelongsToItsScreen)
{
    ContexteEcran list, child, other;
    child.setParentOwner(&list);
    QString taken;
    GBITMAP_DeclareSelection(list, {staff.file, 3, [&] { taken += code(); }, {115}});
    for (const char* selected : {"B", "D", "E"})
        GBITMAP_SelectionCourante(list)->add(staff.numberOf(selected));
    GBITMAP_DeclareSelection(child, {staff.file, 7});
    GBITMAP_DeclareSelection(other, {staff.file, 9});

    EXPECT_TRUE(GBITMAP_AccepteCommande(115, list));
    EXPECT_FALSE(GBITMAP_AccepteCommande(114, list));
    EXPECT_TRUE(GBITMAP_TraiteSuivant(list) && GBITMAP_PremierTraite(list));
    EXPECT_TRUE(GBITMAP_TraiteSuivant(list) && !GBITMAP_PremierTraite(list));
    while (GBITMAP_TraiteSuivant(list)) {
    }
    EXPECT_EQ(taken, "BDE");
    EXPECT_EQ(GBITMAP_ValeurCourante(child), 0);
    EXPECT_EQ(GBITMAP_ValeurCourante(other), 9);
    GBITMAP_LibereContexte(other);
}

TEST(SearchPattern, ContainsBeginsOrEquals)
{
    struct Case {
        QString text, pattern;
        bool matches;
    };
    for (const auto& [text, pattern, matches] : {Case{"SOUSRUBRIQUE", "*rub", true},
                                                 {"RUBRIQUE", "rub*", true},
                                                 {"SOUSRUBRIQUE", "RUB*", false},
                                                 {"RUBRIQUE", "RUB", false},
                                                 {" Élève ", "eleve ", true},
                                                 {"RUB", "*", false},
                                                 {"", "*", false}})
        EXPECT_EQ(matchesPattern(text, pattern), matches) << qPrintable(text + '/' + pattern);
}

TEST(XmlList, ReadsColumnsAndRowsByTheirPlace)
{
    writeFile("list.xml", R"(<?xml version="1.0"?><a><b>
        <c Selected="TRUE"><Caption>Code</Caption><Length>2</Length></c>
        <c Visible="false"/><c Selected="true"><Caption>Clé</Caption></c></b>
        <d><e><f>1</f><f>x</f><f>K</f></e> <e><f>2</f><f>drop</f><f>L</f></e> <e><f>short</f></e>
           <e><f>3</f><f/><f>K</f></e></d></a>)");
    const TGenXmlDoc document("list.xml", [](const auto& row) { return row[1] != "drop"; });
    ASSERT_FALSE(document.Erreur());
    EXPECT_EQ(document.Colonnes()[1].Caption, "Code");
    EXPECT_EQ(document.Colonnes()[2].Length, 2);
    EXPECT_EQ(document.ColonneCle(), 2);
    EXPECT_EQ(document.LigneCle("K"), 2);
    EXPECT_EQ(document.LigneCle("L"), 1);
    EXPECT_THAT(document.ValeursSelectionnees(2), ElementsAre("3", "K"));
    EXPECT_TRUE(document.ValeursSelectionnees(3).isEmpty());

    for (const char* bad : {"<a><b><c/></b><d><e><f>1</f></e>", "",
                            "<a><b><c><Length>two</Length></c></b><d/></a>"}) {
        writeFile("list.xml", bad);
        EXPECT_TRUE(TGenXmlDoc("list.xml").Erreur()) << bad;
    }
    EXPECT_EQ(xmlResource("..\\..\\list.xml"), "");
}

TEST(OptionalColumns, KeepMandatoryOnesAndStopAtAHundred)
{
    QByteArray fields;
    for (int rank = 0; rank < 102; ++rank) {
        fields += QString(R"(<FIELD RURName="F%1" Type="Date"><PARAMLIST Obligatoire="%2"
                             Defaut="%3"/></FIELD>)")
                      .arg(rank)
                      .arg(rank == 1)
                      .arg(rank == 3)
                      .toUtf8();
    }
    QDir().mkpath("RSC/XML/LISTES");
    writeFile("RSC/XML/LISTES/T_TEST.XML", "<L>" + fields + "</L>");
    ChoixColonnes choix(readListProperties({"ABSENT", "T_TEST"}));
    const auto chosen = [&] {
        QString names;
        for (const TProperty& property : choix.chosen())
            names += property.name;
        return names;
    };
    EXPECT_EQ(chosen(), "F1F3");
    EXPECT_FALSE(choix.remove(0));
    choix.addAll();
    EXPECT_EQ(choix.chosen().size(), 100u);
    EXPECT_FALSE(choix.add(0));
    choix.removeAll();
    EXPECT_EQ(chosen(), "F1");
    EXPECT_EQ(choix.available()[1].name, "F2");
    choix.restore({"F7", "GONE", "F1"});
    EXPECT_EQ(chosen(), "F7F1");
}

TEST(ColumnDefinition, OrdersTheTitledLinesOfItsRecordFile)
{
    static constexpr FieldDescription fields[] = {{"line", FieldType::Code, 4, 2},
                                                  {"rest", FieldType::Bytes, 6, 76}};
    static constexpr KeySegment byLine[] = {{0}};
    static constexpr IndexDescription indexes[] = {{byLine}};
    const RecordedInteraction user;
    const QScopedValueRollback dictionary(fieldDictionary());
    fieldDictionary().byNumber = [](int, int codeChamp) {
        DefinedColumn column;
        column.champ.CodeChamp = codeChamp;
        return column;
    };
    EXPECT_FALSE(ChargeParametrage(7));

    QDir().mkpath("GA");
    const RecordFile file;
    ASSERT_TRUE(opened(
        SCREERFICHIER({.name = "TGA", .bufferSize = 82, .fields = fields, .indexes = indexes},
                      "GA/SCR00007.TGA", 10)));
    ASSERT_TRUE(opened(SOUVRIR(file, "GA/SCR00007.TGA")));
    for (const auto& [line, width, titleLength] : {std::array{1, 90, 1}, {2, 0, 1}, {3, 90, 0}}) {
        const RecordBytes record = file.buffer();
        record[4] = record[24] = line;
        record[8] = 12;
        record[25] = width;
        record[31] = titleLength;
        record[32] = 'A' + line;
        ASSERT_TRUE(written(SCREER(file)));
    }
    SFERMER(file);
    EXPECT_TRUE(ChargeParametrage(7)->empty());

    writeFile("GA/SCR00007.TXT", QByteArray(48, ' ') + "    4" + QByteArray(10, ' ') +
                                     QByteArray::fromHex("0200 0900 0300 0100"));
    const std::vector<DefinedColumn> columns = *ChargeParametrage(7);
    QStringList read;
    for (const auto& [champ, title] : columns)
        read << QString("%1 %2 %3").arg(title).arg(champ.CodeChamp).arg(champ.colonne);
    EXPECT_THAT(read, ElementsAre("C 2 36", "B 1 30"));
    EXPECT_EQ(user.beeps, 1);
}

} // namespace
} // namespace ravo::test
