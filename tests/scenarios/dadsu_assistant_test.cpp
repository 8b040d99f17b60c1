// The guided assistant of the annual declaration, and the answers that it keeps.
#include "core/maintenance/company/assistant_answers.h"
#include "support/database/write_faults.h"
#include "support/program/program_fixture.h"

#include <QAbstractButton>

namespace ravo::test {
namespace {

class DeclarationAssistant : public ProgramTest {
protected:
    DeclarationAssistant() { open(); }

    void open()
    {
        user.command("Être guidé");
        EXPECT_EQ(user.screenNumber(), 2020);
    }

    // The screens up to the last page, with these boxes ticked.
    std::vector<int> path()
    {
        std::vector<int> screens;
        while (screens.size() < 10) {
            screens.push_back(user.screenNumber());
            if (screens.back() == 2027)
                break;
            user.click("Suivant");
        }
        return screens;
    }

    void playDifferentAnswers();

    static int stored(const QString& name)
    {
        TLstReponseAssistantPaie answers;
        answers.ChargeReponses();
        return answers.Valeur(name);
    }
};

void DeclarationAssistant::playDifferentAnswers()
{
    EXPECT_EQ(path(), (std::vector{2020, 2021, 2022, 2024, 2026, 2027}));
    for (int page = 0; page < 5; ++page)
        user.click("Précédent");
    EXPECT_EQ(user.screenNumber(), 2020);
    user.click("Vérifier les salariés");
    user.click("La société a versé des honoraires cette année");
    EXPECT_EQ(path(), (std::vector{2020, 2021, 2022, 2025, 2026, 2027}));
    user.click("Terminer");
    EXPECT_EQ(stored("A001"), 1);
    EXPECT_EQ(stored("A014"), 0);

    open();
    EXPECT_EQ(path(), (std::vector{2020, 2021, 2022, 2024, 2025, 2026, 2027}));
    user.click("Fermer");
}

TEST_F(DeclarationAssistant, LeadsThroughWhatConcernsTheCompanyAndRemembersIt)
{
    playDifferentAnswers();
}

TEST_F(DeclarationAssistant, StaysBehindEachScreenThatItOpens)
{
    user.click("La société a versé des honoraires cette année");
    int opened = 0;
    for (int page = 2020; page != 2027; page = user.screenNumber()) {
        user.click("Suivant");
        QStringList buttons;
        for (const auto* button : user.screen().findChildren<QAbstractButton*>()) {
            if (button->isVisible() && button->text().endsWith("…"))
                buttons << button->text().remove('&').chopped(1);
        }
        const int shown = user.screenNumber();
        for (const QString& button : buttons) {
            user.click(button);
            opened += user.screenNumber() != shown;
            user.press(Qt::Key_Escape);
            ASSERT_EQ(user.screenNumber(), shown) << button.toStdString();
        }
    }
    EXPECT_EQ(opened, 18);
}

class DeclarationAssistantOnAServer : public SqlServer, public DeclarationAssistant {};

TEST_F(DeclarationAssistantOnAServer, DoesTheSame)
{
    playDifferentAnswers();
}

TEST_F(DeclarationAssistant, KeepsAllTheAnswersOrNoneWhenItIsKilled)
{
    user.click("Fermer");
    const QStringList names{"A001", "A002", "A014"};
    const auto store = [&](int value) {
        TLstReponseAssistantPaie answers;
        for (const QString& name : names)
            answers.FixeValeur(name, value);
        return answers.SauveReponses();
    };
    ASSERT_TRUE(store(3));
    EXPECT_GT(killAtEachWrite([&] { return store(5); },
                              [&] {
                                  const int first = stored(names[0]);
                                  EXPECT_THAT(first, ::testing::AnyOf(3, 5));
                                  for (const QString& name : names)
                                      EXPECT_EQ(stored(name), first);
                              },
                              Writes::Disk),
              2);
}

TEST_F(DeclarationAssistant, OpensTheScreensThatItNames)
{
    user.click("Suivant");
    user.click("Types d'entrée");
    EXPECT_THAT(user.rows(), ::testing::Not(::testing::IsEmpty()));
    user.press(Qt::Key_Escape);
    user.click("Suivant");
    user.click("Établissements");
    EXPECT_EQ(user.screenNumber(), 168);
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.screenNumber(), 2022);
    user.click("Fermer");
}

} // namespace
} // namespace ravo::test
