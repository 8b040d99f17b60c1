#include "core/database/audit/audit_trail.h"

#include "core/runtime/stored_types.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/audit_rows.h"

namespace ravo {
namespace {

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

    EXPECT_EQ(test::auditRows({"societe", "utilisateur", "length(date)", "length(heure)", "nature",
                               "cle", "element", "libelle", "ancienne", "nouvelle"}),
              QStringList({"001||10|8|Salarié|0042|F11C0001|Nom de famille|O'Neil|O'Neill",
                           "001||10|8|Salarié|0042|F11C0002|Date||31/01/2026"}));
}

TEST(Audit, RowsThatCannotBeWrittenWaitForTheNextOnesAndTheUserIsTold)
{
    test::RecordedInteraction user;
    ASSERT_TRUE(SUIVI_OuvreSuivi());
    sqlite::Connection other;
    ASSERT_EQ(other.open(nomFichierSuivi(), sqlite::Connection::ReadWrite), 0);
    // An index whose expression overflows on that row.
    const auto refuse = [&other](const std::string& cle) {
        return other.execute("CREATE INDEX refuse ON vrdsm(abs(CASE cle WHEN '" + cle +
                             "' THEN -9223372036854775807 - 1 END))");
    };
    ASSERT_EQ(refuse("B"), 0);
    for (const char* cle : {"A", "B", "C"})
        SUIVI_Evenement({.cle = cle});
    ASSERT_EQ(other.execute("DROP INDEX refuse; BEGIN IMMEDIATE"), 0);
    SUIVI_Evenement({.cle = "D"});
    EXPECT_EQ(user.errors.size(), 1);

    ASSERT_EQ(other.execute("COMMIT"), 0);
    SUIVI_Evenement({.cle = "E"});
    EXPECT_EQ(test::auditRows({"cle"}), QStringList({"A", "B", "C", "D", "E"}));

    ASSERT_EQ(refuse("F"), 0);
    SUIVI_Evenement({.cle = "F"});
    SUIVI_FermeSuivi();
    EXPECT_TRUE(user.errors.value(2).contains("perdues"));
}

} // namespace
} // namespace ravo
