#include "support/sample/old_base.h"

#include "core/database/company/bases.h"
#include "core/database/engine/engine_database.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_KES.h"
#include "core/datamodel/records/F_PSC.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_RIB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/dictionary.h"

#include <gtest/gtest.h>

namespace ravo::test {
namespace {

struct OldTable {
    TableDescription description;
    std::vector<FieldDescription> fields;

    explicit OldTable(const TableDescription& today)
        : description(today), fields(today.fields.begin(), today.fields.end())
    {
        close();
    }
    void close()
    {
        std::uint16_t offset = sizeof(RecordPosition);
        for (FieldDescription& field : fields)
            offset = std::uint16_t((field.offset = offset) + field.size);
        description.fields = fields;
        description.bufferSize = offset;
    }
    FieldDescription& at(std::string_view name)
    {
        const auto field = std::ranges::find(fields, name, &FieldDescription::name);
        EXPECT_NE(field, fields.end()) << name;
        return *field;
    }
    void resize(std::string_view name, int size)
    {
        at(name).size = std::uint16_t(size);
        close();
    }
    // The offset in the record, as documents give it.
    int offsetOf(std::string_view name) { return at(name).offset - int(sizeof(RecordPosition)); }
};

void giveOldBankBlock(OldTable& table, const std::string& prefix)
{
    const auto name = [&](const char* field) { return prefix + field; };
    const int start = table.offsetOf(name("Code_Banque"));
    table.resize(name("Code_Banque"), 6);
    table.resize(name("Code_Guichet"), 6);
    for (const char* later : {"Format", "CodePays", "Bic"}) {
        std::erase_if(table.fields,
                      [&](const FieldDescription& field) { return field.name == name(later); });
    }
    table.close();
    EXPECT_EQ(table.offsetOf(name("NoCompte")), start + 12);
    EXPECT_EQ(table.offsetOf(name("Cle")), start + 24);
}

OldTable oldTable(const TableDescription& today)
{
    OldTable table(today);
    if (&today == &F_SAL::table()) {
        // The name filled what four later fields share.
        std::erase_if(table.fields, [](const FieldDescription& field) {
            return field.name == "SA_MatriculeSuperieurHie" || field.name == "SA_FillerNom" ||
                   field.name == "SA_NiveauHierarchique";
        });
        FieldDescription name = table.at("SA_Nom");
        std::erase_if(table.fields, [](const auto& field) { return field.name == "SA_Nom"; });
        name.size = 31;
        table.at("SA_EtatPaieComplementaire") = name;
        table.description.indexes = table.description.indexes.first(1);
        table.at("SA_Memo").type = FieldType::Bytes;
        table.close();
        EXPECT_EQ(table.offsetOf("SA_Nom"), 12);
        EXPECT_EQ(table.offsetOf("SA_Prenom"), 43);
    } else if (&today == &F_RENSSAL::table()) {
        table.resize("FP_Identite_Nom", 31);
        table.resize("FP_Identite_NomJeuneFille", 31);
        EXPECT_EQ(table.offsetOf("FP_Identite_Prenom"), 76);
    } else if (&today == &F_CST::table()) {
        for (const char* code :
             {"CT_CodeOperateur", "CT_Operande1", "CT_Operande2", "CT_Operande3"})
            table.resize(code, 1);
        EXPECT_EQ(table.offsetOf("CT_Constante1"), 15);
    } else if (&today == &F_KES::table()) {
        giveOldBankBlock(table, "KE_RIB_");
    } else if (&today == &F_RIB::table()) {
        giveOldBankBlock(table, "RI_");
    }
    return table;
}

// Texts are cut, numbers lose their high bytes.
void fill(const OldTable& old, RecordBytes to, const TableDescription& today, RecordBytes from)
{
    std::ranges::copy(from.first(sizeof(RecordPosition)), to.begin());
    for (const FieldDescription& field : old.fields) {
        const FieldDescription* source = today.field(field.name);
        const std::size_t size = std::min(field.size, source->size);
        std::copy_n(&from[source->offset], size, &to[field.offset]);
        if (isShortString(field.type))
            to[field.offset] = std::min<std::uint8_t>(to[field.offset], std::uint8_t(size - 1));
    }
}

struct OldDictionary {
    explicit OldDictionary(OldVersion version)
    {
        // Skills came after 1.70; the details of trainings, of funds and of constants after 1.88.
        const int lastStructure = version == OldVersion::V170 ? 122 : 151;
        for (const TableDescription* today : companyDictionary().tables) {
            if (today->structure <= lastStructure)
                tables.push_back(oldTable(*today));
        }
        for (OldTable& table : tables) {
            table.close(); // they have moved
            list_.push_back(&table.description);
        }
        dictionary.tables = list_;
    }

    std::vector<OldTable> tables;
    Dictionary dictionary{"VRD1", 1024, fileVersion(2, 2), {}, companyDictionary().configuration};

private:
    std::vector<const TableDescription*> list_;
};

// Constants that sum others were coded in another way; the standard plan brings them back.
bool existedThen(const RecordFile& file)
{
    if (file.table().structure != F_CST::table().structure)
        return true;
    const F_CST& constant = *file.as<F_CST>();
    return (constant.CT_TypeCst != 8 && constant.CT_TypeCst != 9) ||
           !constant.CT_Constante2.isCode();
}

void copyTable(const OldTable& old, const TableDescription& today, EngineDatabase& base,
               const char* version)
{
    const RecordFile source, target;
    ASSERT_TRUE(opened(SOUVRIRSTRUCTURE(source, today, *databaseOf()))) << today.name;
    ASSERT_TRUE(opened(SOUVRIRSTRUCTURE(target, today.structure, base))) << today.name;
    for (SPREMIERE(source, 0); hasRecord(source.status()); SAVANCER(source, 0)) {
        if (!existedThen(source))
            continue;
        if (&today == &F_PSC::table())
            source.as<F_PSC>()->PS_NoVersion = version;
        std::ranges::fill(target.buffer(), std::uint8_t(0));
        fill(old, target.buffer(), today, source.buffer());
        ASSERT_TRUE(written(SCREER(target))) << today.name;
    }
}

void moveToServer(EngineDatabase& base, const QString& path)
{
    const Dictionary& old = base.dictionary();
    GSOC_Initialise(old);
    ASSERT_TRUE(createBases(nullptr, path) && openBases(nullptr, path));
    Transaction transaction;
    for (const TableDescription* table : old.tables)
        EXPECT_TRUE(GSOC_CopieStructure(base, *databaseOf(), table->structure)) << table->name;
    EXPECT_TRUE(transaction.commit());
    initialiseDatamodel();
}

} // namespace

void writeOldBase(const QString& path, OldVersion version)
{
    const OldDictionary old(version);
    const bool served = GSOC_ModeSQL();
    const QString file = served ? path + ".copie" : path;
    std::shared_ptr<EngineDatabase> base;
    ASSERT_EQ(EngineDatabase::create(file, old.dictionary), 0);
    ASSERT_EQ(EngineDatabase::open(file, old.dictionary, base), 0);
    {
        Transaction transaction(*base);
        for (const OldTable& table : old.tables)
            copyTable(table, *companyDictionary().byStructure(table.description.structure), *base,
                      version == OldVersion::V170 ? "1.70  " : "1.88  ");
        EXPECT_TRUE(transaction.commit());
    }
    closeCompany();
    if (served)
        moveToServer(*base, path);
    base->close();
    if (served)
        EngineDatabase::remove(file);
}

} // namespace ravo::test
