#include "core/session/choosers.h"
#include "core/session/rights.h"

#include "core/database/file_set.h"
#include "core/forms/lists/typed_name.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"

namespace ravo {
namespace {

TEST(Choosers, AnUnknownCodeIsCreatedChosenOrRefused)
{
    constexpr int create = 11, list = 12;
    const struct {
        const char* typed;
        int answer;
        bool mayCreate;
        bool saves;
        IssueCode issue;
        const char* code;
    } cases[] = {
        {"", 0, true, true, IssueCode::Vide, ""},
        {"A", 0, true, true, IssueCode::Trouve, "A"},
        {"a", 0, true, true, IssueCode::Trouve, "A"},
        {"Atelier", 0, true, true, IssueCode::Choisi, "A"}, // as the list calls it
        {"B", Reponse::Non, true, true, IssueCode::Refuse, "B"},
        {"B", list, true, true, IssueCode::Choisi, "A"},
        {"B", create, true, true, IssueCode::Choisi, "B"},
        {"B", create, true, false, IssueCode::Vide, ""},
        {"B", create, false, true, IssueCode::Vide, ""},
    };
    for (const auto& each : cases) {
        QStringList file{"A"};
        registerChooser(
            NatureCode::Poste,
            {.complet = [](const QString& code, int) { return code.toUpper(); },
             .cherche = [&](const DemandeCode& asked) { return file.contains(asked.code.text()); },
             .choisit =
                 [](const DemandeCode& asked) {
                     const bool shown =
                         typedName() && (typedName()->listWanted || typedName()->text == "Atelier");
                     return shown && asked.code.setText(u"A");
                 },
             .cree =
                 [&](const DemandeCode& asked) { file << (each.saves ? asked.code.text() : "Z"); },
             .droitCreation = [](int) { return 39801; }});
        currentRights().set(39801, each.mayCreate ? allRights : 0);
        test::RecordedInteraction user;
        user.answers = {each.answer};
        FileOwner owner;
        QString code = each.typed;
        EXPECT_EQ(ChoisitCodeParNature({owner, NatureCode::Poste, code}), each.issue)
            << each.answer;
        EXPECT_EQ(code, each.code);
    }
    currentRights() = {};
}

} // namespace
} // namespace ravo
