#include "core/database/lines_edit.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_RENSSAL.h"

#include <gmock/gmock.h>

using namespace testing;

namespace ravo::test {
namespace {

// Merges what `mine` and `theirs` make of one record; takes theirs where both changed if asked.
template <DictionaryRecord R>
struct Merged {
    Merged(const R& read, const std::function<void(R&)>& mine,
           const std::function<void(R&)>& theirs, bool takeTheirs = false)
    {
        installStandardBinder();
        R stored = read;
        edit.load(recordBytes(stored));
        mine(record);
        theirs(stored);
        EXPECT_FALSE(edit.isAsRead(recordBytes(stored)));
        clashes = edit.merge(recordBytes(stored));
        EXPECT_TRUE(edit.isAsRead(recordBytes(stored)));
        for (const Clash& clash : clashes) {
            if (takeTheirs)
                clash.takeTheirs();
        }
    }

    R record{};
    RecordEdit edit{&R::table(), recordBytes(record)};
    Clashes clashes;
};

F_RENSSAL employee()
{
    F_RENSSAL fiche;
    fiche.FP_Identite_.Nom = "ROUX";
    fiche.FP_Adr_.Rue1 = "1 rue Haute";
    fiche.FP_Adr_.Commune = "LYON";
    fiche.FP_Adr_.Telephone1 = "0102";
    fiche.FP_MatriculeSuperieurHie = "0007";
    return fiche;
}

TEST(RecordEdit, KeepsTheChangesOfBothSides)
{
    const Merged<F_RENSSAL> both(
        employee(),
        [](F_RENSSAL& fiche) {
            fiche.FP_Adr_.Telephone1 = "0304";
            fiche.FP_Identite_.Nom.clear();
        },
        [](F_RENSSAL& fiche) {
            fiche.FP_MatriculeSuperieurHie = "0009";
            fiche.FP_Adr_.Rue1 = "2 rue Basse";
        });
    EXPECT_THAT(both.clashes, IsEmpty());
    EXPECT_EQ(both.record.FP_Adr_.Telephone1, "0304");
    EXPECT_EQ(both.record.FP_Identite_.Nom, "") << "an emptied field is a change";
    EXPECT_EQ(both.record.FP_MatriculeSuperieurHie, "0009");
    EXPECT_EQ(both.record.FP_Adr_.Rue1, "2 rue Basse");
    EXPECT_EQ(recordBefore<F_RENSSAL>(both.edit).FP_Adr_.Rue1, "2 rue Basse");
    EXPECT_TRUE(both.edit.modified());
}

TEST(RecordEdit, AValueThatBothChangedIsTakenWholeFromOneOfThem)
{
    for (const bool takeTheirs : {false, true}) {
        SCOPED_TRACE(takeTheirs);
        const Merged<F_RENSSAL> both(
            employee(), [](F_RENSSAL& fiche) { fiche.FP_Adr_.Rue1 = "2 rue Basse"; },
            [](F_RENSSAL& fiche) {
                fiche.FP_Adr_.Rue1 = "3 quai Nord";
                fiche.FP_Adr_.Commune = "PARIS";
                fiche.FP_CodeInseeCommune = "75056";
            },
            takeTheirs);
        ASSERT_EQ(both.clashes.size(), 1u);
        EXPECT_EQ(both.clashes[0].title, "Adresse");
        EXPECT_EQ(both.clashes[0].mine, "2 rue Basse, LYON");
        EXPECT_EQ(both.clashes[0].theirs, "3 quai Nord, PARIS, 75056");
        EXPECT_EQ(both.record.FP_Adr_.Rue1, takeTheirs ? "3 quai Nord" : "2 rue Basse");
        EXPECT_EQ(both.record.FP_Adr_.Commune, takeTheirs ? "PARIS" : "LYON");
        EXPECT_EQ(both.record.FP_CodeInseeCommune, takeTheirs ? "75056" : "");
        EXPECT_EQ(both.edit.modified(), !takeTheirs);
    }
}

TEST(RecordEdit, RowsThatMayMoveAreOneValueAndTheSameChangeIsNone)
{
    const auto arret = [](int rang) {
        return [rang](F_RENSSAL& fiche) { fiche.FP_Arret[rang].Type = "MAL"; };
    };
    EXPECT_EQ(Merged<F_RENSSAL>(employee(), arret(0), arret(1)).clashes.size(), 1u);
    EXPECT_THAT(Merged<F_RENSSAL>(employee(), arret(1), arret(1)).clashes, IsEmpty());
}

TEST(LinesEdit, MergesByKey)
{
    const auto line = [](const char* code, const char* name) {
        F_ETA site;
        site.ET_Code = code;
        site.ET_Intitule = name;
        return site;
    };
    std::vector<F_ETA> stored{line("A", "a"), line("B", "b"), line("C", "c"), line("D", "d")};
    LinesEdit<F_ETA> lines(
        {.read = [&] { return stored; },
         .same = [](const F_ETA& a, const F_ETA& b) { return a.ET_Code == b.ET_Code; },
         .name = [](const F_ETA& site) { return site.ET_Code.text(); }});
    lines.load();
    lines.rows[0].ET_Intitule = "mine";
    lines.rows[1].ET_Adr.Telephone1 = "01";
    lines.rows.erase(lines.rows.begin() + 2);
    lines.rows.push_back(line("M", "added here"));
    // They wrote all the lines again.
    stored = {line("A", "theirs"), line("B", "b2"), line("C", "c"), line("T", "added there")};
    for (F_ETA& each : stored)
        each.NoEnreg = 9;

    EXPECT_FALSE(lines.isAsRead());
    const Clashes clashes = lines.merge();
    ASSERT_EQ(clashes.size(), 1u);
    EXPECT_EQ(clashes[0].title, "A");
    clashes[0].takeTheirs();
    std::map<QString, QString> names;
    for (const F_ETA& each : lines.rows)
        names[each.ET_Code] = each.ET_Intitule.text() + each.ET_Adr.Telephone1.text();
    EXPECT_THAT(names, ElementsAre(Pair("A", "theirs"), Pair("B", "b201"), Pair("M", "added here"),
                                   Pair("T", "added there")));
}

} // namespace
} // namespace ravo::test
