// The pages shown inside screens.
#include "support/ui/opened_addresses.h"
#include "toolkit/fields/field_screen.h"
#include "toolkit/fields/web/browser.h"
#include "toolkit/fields/web/web_field.h"

#include <QApplication>
#include <QDir>
#include <QTextBrowser>

namespace ravo::test {
namespace {

class Pages : public FieldScreen {
protected:
    Pages()
    {
        QDir().mkdir("aide");
        writeFile("aide/page.html",
                  "<html><head><meta charset='UTF-8'/><script>x</script></head><body>"
                  "Bonjour <b data-valeur='nom'></b><p data-si='absent'>Rien</p>"
                  "<a data-lien='site'>Site</a>"
                  "<form><input name='ville' value='Angers'/><textarea name='note'></textarea>"
                  "<select name='vue'><option value='1'>Liste</option><option value='2'>Table"
                  "</option></select></form><form><input name='autre' value='x'/></form></body>");
    }

    TOLEWebBrowser& page() { return *navigateurDe(user.screen()); }
    QString text() { return page().findChild<QTextBrowser*>()->toPlainText(); }

    Scenario user;
};

TEST_F(Pages, ShowTheValuesOfTheirAddressAndLendTheirFirstForm)
{
    QString address = ".\\AIDE\\PAGE.HTML";
    bind({address});
    open(user, "<Champ TypeChamp='page' n='1'/>");
    EXPECT_THAT(text(), Says("Bonjour"));
    EXPECT_THAT(text(), ::testing::Not(Says("Rien")));

    address =
        "file://" + QDir::currentPath() + "/aide/page.html?nom=%3Ci%3EA%26B&site=https://a.fr";
    user.run([this] { user.screen().Reaffiche(); });
    EXPECT_THAT(text(), Says("Bonjour <i>A&B"));
    EXPECT_TRUE(page().findChild<QTextBrowser*>()->toHtml().contains("href=\"https://a.fr\""));
    page().EcritValeurFormulaire("vue", "2");
    page().EcritValeurFormulaire("inconnu", "2");
    const std::pair<const char*, const char*> values[] = {
        {"ville", "Angers"}, {"note", ""}, {"vue", "2"}, {"inconnu", ""}, {"autre", ""}};
    for (const auto& [name, value] : values)
        EXPECT_EQ(page().LitValeurFormulaire(name), value) << name;
}

TEST_F(Pages, AreFilledInByKeyboardBetweenTheOtherFields)
{
    QString before, after, address = ".\\aide\\page.html";
    bind({before, address, after});
    open(user, "<Champ n='1'/><Champ TypeChamp='page' n='2'/><Champ n='3'/>");
    const auto press = [this](Qt::Key key, int times) {
        QStringList reached;
        for (; times > 0; --times) {
            user.press(key);
            reached << QApplication::focusWidget()->accessibleName();
        }
        return reached;
    };
    EXPECT_EQ(press(Qt::Key_Tab, 4), QStringList({"ville", "note", "vue", ""}));
    user.type("3");
    EXPECT_EQ(press(Qt::Key_Backtab, 2), QStringList({"ville", ""}));
    user.type("1");
    press(Qt::Key_Tab, 1);
    user.type("Nantes");
    press(Qt::Key_Tab, 3);
    EXPECT_EQ(page().LitValeurFormulaire("ville"), "Nantes");
    EXPECT_EQ(before + after, "13");
}

TEST_F(Pages, AskTheProgramBeforeTheyFollowALink)
{
    OpenedAddresses desktop;
    open(user, "<Champ Class='QNWebBrowser'>.\\aide\\page.html</Champ>");
    EXPECT_THAT(text(), Says("Bonjour"));
    int command = 0;
    page().FixeSurAvantNavigation(
        [&](const QUrl& link) { return (command = parametreDuLien(link, "M")) == 0; });
    QTextBrowser& view = *page().findChild<QTextBrowser*>();
    for (const char* link : {"?M=12&CLE=5", "https://exemple.fr/?M=7"})
        emit view.anchorClicked(QUrl(link));
    EXPECT_EQ(command, 0);
    EXPECT_EQ(desktop.opened, QStringList("https://exemple.fr/?M=7"));
    emit view.anchorClicked(QUrl("absente.html"));
    EXPECT_THAT(text(), Says("ne peut pas être lue"));
}

} // namespace
} // namespace ravo::test
