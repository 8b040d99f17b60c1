#include "database/audit/audit_trail.h"

#include "runtime/stored_types.h"
#include "support/core/sandbox.h"

#include <sqlite3.h>

namespace ravo {
namespace {

std::vector<QStringList> auditRows()
{
    std::vector<QStringList> rows;
    sqlite3* base = nullptr;
    sqlite3_open(nomFichierSuivi().toUtf8(), &base);
    const auto collect = [](void* target, int count, char** values, char**) {
        static_cast<std::vector<QStringList>*>(target)->emplace_back(values, values + count);
        return 0;
    };
    sqlite3_exec(base, "SELECT * FROM vrdsm", collect, &rows, nullptr);
    sqlite3_close(base);
    return rows;
}

TEST(Audit, EachChangedFieldGivesOneRowOfTenFields)
{
    struct Record {
        RecordPosition position;
        ShortString<9> name;
        Day date;
        Real amount;
    };
    static constexpr FieldDescription fields[] = {{"Nom", FieldType::String, 4, 10},
                                                  {"Date", FieldType::Date, 14, 2},
                                                  {"Montant", FieldType::Real, 16, 8}};
    static constexpr TableDescription table = {.fileNumber = 11, .fields = fields};
    static constexpr std::string_view titles[] = {"Nom de famille", "", "Montant"};
    const auto bytes = [](const Record& record) {
        return std::span(reinterpret_cast<const std::uint8_t*>(&record), sizeof record);
    };
    SUIVI_Evenement({.code = EvenementSuivi::SalarieCree}); // the trail is still off
    ASSERT_TRUE(SUIVI_OuvreSuivi());
    SUIVI_FixeSociete("001");
    SUIVI_CompareFiches({.table = table, .fieldTitles = titles}, "0042",
                        bytes({{}, "O'Neil", 0, 1.5}), bytes({{}, "O'Neill", 16833, 1.5}));
    SUIVI_FermeSuivi();

    const std::vector<QStringList> rows = auditRows();
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0].mid(0, 2), (QStringList{"001", "   "}));
    EXPECT_EQ(rows[0].mid(4),
              (QStringList{"Salarié", "0042", "F11C0001", "Nom de famille", "O'Neil", "O'Neill"}));
    EXPECT_EQ(rows[1].mid(7), (QStringList{"Date", "", "31/01/2026"}));
}

} // namespace
} // namespace ravo
