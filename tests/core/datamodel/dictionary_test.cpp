// The dictionary that the schema generates, and what a new company makes of it.
#include "core/database/company/catalogue.h"
#include "core/database/sql/mapping.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TAB.h"
#include "core/datamodel/records/dictionary.h"
#include "support/company/company_fixture.h"
#include "support/database/sql_server.h"

namespace ravo {
namespace {

// A server refuses a record of a type that has no table, or a personnel record of nobody.
class CompanyDictionary : public test::OnTheEngine, public test::CompanyTest {};

template <typename R>
std::span<const Byte> bytesOf(const R& record)
{
    return {reinterpret_cast<const Byte*>(&record), sizeof record};
}

template <typename R>
std::optional<QString> sqlTableOf(const R& record)
{
    return makeMapping(R::table())->TableDuEnregistrement(bytesOf(record), "any");
}

TEST_F(CompanyDictionary, EveryNumberedFileOpensAtItsStoredSize)
{
    // By file number, from 1; 0 where the number is not in use.
    constexpr std::size_t bufferSizes[] = {
        2408, 66,  1131, 1570, 482, 123,  240, 4100, 911,  263, 4006, 720,  73,  340, 122,
        191,  121, 102,  75,   240, 131,  84,  74,   1042, 267, 22,   60,   264, 0,   541,
        123,  86,  1970, 1010, 801, 1377, 81,  54,   135,  101, 96,   69,   75,  54,  110,
        30,   105, 552,  25,   0,   49,   282, 0,    0,    503, 190,  73,   39,  140, 35,
        73,   401, 282,  86,   35,  186,  55,  298,  205,  211, 150,  49,   93,  24,  68,
        31,   49,  65,   256,  0,   1219, 600, 1073, 550,  104, 213,  74,   771, 400, 42,
        125,  513, 547,  161,  214, 868,  292, 686,  782,  340, 561,  640,  293, 434, 342,
        241,  220, 276,  317,  32,  46,   53,  683,  75,   72,  0,    39,   511, 29,  216,
        35,   350, 227,  33,   84,  52,   116, 89,   94,   88,  63,   1097, 20,  521, 173,
        27,   18,  93,   14,   590, 71,   337, 29,   429,  257, 43,   23,   23,  587,
    };
    for (int number = 1; number <= std::ssize(bufferSizes); ++number) {
        SCOPED_TRACE(number);
        const std::size_t size = bufferSizes[number - 1];
        const RecordFile file;
        ASSERT_EQ(GSOC_InfoFichier(number) != nullptr, size != 0);
        if (size == 0)
            continue;
        ASSERT_TRUE(GSOC_OuvreFichierNumero(nullptr, file, number));
        EXPECT_EQ(file.buffer().size(), size);
    }
}

TEST_F(CompanyDictionary, EveryFileGivesBackAFullRecordByEachOfItsIndexes)
{
    for (const TableDescription* table : companyDictionary().tables) {
        SCOPED_TRACE(table->name);
        const RecordFile file;
        ASSERT_TRUE(openTable(nullptr, file, *table));
        std::size_t end = sizeof(RecordPosition);
        for (const FieldDescription& field : table->fields) {
            ASSERT_EQ(field.offset, end) << field.name;
            end += field.size;
            const ValueRef value = fieldValue(file.buffer(), field);
            if (!value.setText(QString(value.capacity(), u'X')) && !value.setNumber(100))
                std::ranges::fill(value.bytes(), 100);
        }
        ASSERT_EQ(end, table->bufferSize);
        ASSERT_TRUE(written(SCREER(file)));

        const std::vector<Byte> stored(file.buffer().begin(), file.buffer().end());
        for (int index = 1; index <= std::ssize(table->indexes); ++index) {
            file.setRecordNumber(0);
            EXPECT_TRUE(found(SCHERCHER(file, index)));
            EXPECT_TRUE(std::ranges::equal(file.buffer(), stored));
        }
    }
}

TEST(SchemaRecords, FieldsAreFlattenedWithTheirGroupsAndRepetitions)
{
    const FieldDescription* bic = F_RENSSAL::table().field("FP_Banque_Sal_02Bic");
    ASSERT_TRUE(bic);
    EXPECT_EQ(bic->offset, offsetof(F_RENSSAL, FP_Banque_.Sal_) + 68 + offsetof(TRib, Bic));
    EXPECT_EQ(bic->group, 2);
    EXPECT_EQ(F_RENSSAL::notes().titleOf(*bic), "BIC 2");
    EXPECT_EQ(F_RENSSAL::notes().titleOf(*F_RENSSAL::table().field("FP_Etab_AL_Commune")),
              "Lieu de travail : Commune");
    EXPECT_EQ(F_RENSSAL::table().field("FP_Salaire_Effectifs")->count, 12);
}

TEST(SchemaRecords, APlanningEventHasItsFieldsWhereARealOneHasThem)
{
    const auto actual = F_GHRSAL::table().fields;
    for (const FieldDescription& planned : F_EVTPOS::table().fields) {
        if (!planned.name.starts_with("PO_"))
            continue;
        const auto same = std::ranges::find(actual, planned.offset, &FieldDescription::offset);
        ASSERT_NE(same, actual.end()) << planned.name;
        EXPECT_EQ(std::tie(same->type, same->size), std::tie(planned.type, planned.size));
    }
}

TEST(SchemaRecords, AKeySetterClearsTheDataAndMayBeGivenTheRecordsOwnFields)
{
    F_RUB rubrique;
    rubrique.NoEnreg = 7;
    rubrique.RU_type = 2;
    rubrique.RU_Rubrique = 2100;
    rubrique.RU_Intitule = "Maladie";

    PrepareCleRubriqueType(rubrique, rubrique.RU_type, rubrique.RU_Rubrique);

    F_RUB expected;
    expected.NoEnreg = 7;
    expected.RU_type = 2;
    expected.RU_Rubrique = 2100;
    EXPECT_EQ(rubrique, expected);
}

TEST_F(CompanyDictionary, ARecordGoesToTheSqlTableOfItsType)
{
    EXPECT_EQ(sqlTableOf(F_TAB{.TA_TypeTable = 15}), "T_PAYS");
    EXPECT_EQ(sqlTableOf(F_TAB{.TA_TypeTable = 33}), "T_BASECONTRATSOCIAL");
    EXPECT_EQ(sqlTableOf(F_TAB{.TA_TypeTable = 5}), std::nullopt);
    EXPECT_EQ(sqlTableOf(F_GHRTAB{.GT_TypeAffectation = 12}), "T_GHRTAB_AFFECTATION");
    EXPECT_EQ(sqlTableOf(F_GHRTAB{.GT_TypeAffectation = 8}), std::nullopt);
    EXPECT_EQ(sqlTableOf(F_DESCOMP{.CCC_TypeFiche = 2, .CCC_TypeEntite = 1}), "T_PROFREQUIS_POSTE");
    EXPECT_EQ(sqlTableOf(F_DESCOMP{}), std::nullopt);
    EXPECT_EQ(makeMapping(F_GHRTAB::table())->ListeFichiersKQA(),
              (QStringList{"F_GHRTAB_AFFECTATION", "F_GHRTAB_GROUPE", "F_GHRTAB_PAM"}));
}

TEST_F(CompanyDictionary, HistoriesLoadOneEmployeeAtATime)
{
    EXPECT_EQ(makeMapping(F_HBNS::table())->selectionColumn(2)->name, "SA_No_Salarie");
    EXPECT_EQ(makeMapping(F_HCUM::table())->selectionColumn(2), nullptr);
}

} // namespace
} // namespace ravo
