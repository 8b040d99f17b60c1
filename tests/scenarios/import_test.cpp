// Bringing in data from the menu.
#include "employee_fixture.h"
#include "platform/paths.h"
#include "support/print/printed_pdf.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;

class ImportScreen : public ProgramTest {
protected:
    void import(const QString& list, const QString& content)
    {
        user.command("Importer des données");
        user.fill("Fichier", productPath("imports/" + list + ".xlsx"));
        user.choose("Contenu du classeur", content);
        user.click("OK");
        EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains("lue(s)"); }, 60000));
    }

    PrintedPdf pdf;
};

TEST_F(ImportScreen, TheModelWorkbooksHireThreePeopleAndPayABonus)
{
    import("SALARIES", "Salariés");
    EXPECT_THAT(user.boxText(), Says("3 salarié(s) créé(s)"));
    user.press(Qt::Key_Return);
    EXPECT_EQ(OnFile("0101").brutCalcule(), 2450.5);

    import("VALEURS", "Valeurs des bulletins");
    user.press(Qt::Key_Return);
    EXPECT_EQ(OnFile("0009").brutCalcule(), 3270);

    // A second time, those who exist are kept, and named.
    import("SALARIES", "Salariés");
    EXPECT_THAT(user.boxText(), Says("3 refusée(s)"));
    user.press(Qt::Key_Return);
    EXPECT_THAT(pdf.text(), AllOf(Says("0103"), Says("Ce salarié existe déjà")));
}

} // namespace
} // namespace ravo::test
