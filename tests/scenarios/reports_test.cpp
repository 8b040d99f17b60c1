// The staff reports, through the menus.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_ETA.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"

#include <QApplication>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

class ReportScreens : public ProgramTest {
protected:
    // The men and women of each establishment.
    static std::vector<int> headCounts()
    {
        std::vector<int> counts;
        for (const F_ETA& site : records(openFile<F_ETA>(), 1)) {
            counts.push_back(site.ET_EffectifHomme);
            counts.push_back(site.ET_EffectifFemme);
        }
        return counts;
    }
};

TEST_F(ReportScreens, EachEstablishmentIsCheckedBeforeItsMovementsPrint)
{
    user.command("Relevé des mouvements");
    const int options = user.screenNumber();
    const PrintedPdf pdf;
    user.click("Imprimer");
    EXPECT_EQ(user.screenNumber(), 657);
    EXPECT_EQ(user.text("Effectif/Fin du mois"), "14");
    user.click("Continuer");
    EXPECT_EQ(user.text("Commune"), "Nantes");
    user.click("Annuler");
    EXPECT_EQ(user.screenNumber(), options);
    EXPECT_THAT(headCounts(), ElementsAre(7, 6, 2, 3));

    user.click("Imprimer");
    user.fill("Adresse", "4 place de l'Emploi");
    user.click("L'adresse de l'établissement a changé");
    user.click("Continuer");
    user.click("Continuer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == options; }));
    EXPECT_THAT(pdf.text(), Holds("4 place de l'Emploi"));
    EXPECT_THAT(pdf.text(), Holds("Nouvelle adresse : Oui"));
    EXPECT_THAT(pdf.text(), Holds("RI : Contrat à durée indéterminée"));
    EXPECT_THAT(headCounts(), ElementsAre(7, 7, 3, 2));
}

// Though no statement of February was printed.
TEST_F(ReportScreens, AnEstablishmentShowsWhoWorksThereNow)
{
    user.command("Établissements");
    user.selectRow("2");
    user.press(Qt::Key_Return);
    user.click("Effectifs");
    EXPECT_EQ(user.text("/Hommes#3") + user.text("/Femmes#3"), "32");
    EXPECT_EQ(user.text("/Entrées#2") + user.text("/Sorties#2"), "11");
    user.press(Qt::Key_Escape);
}

TEST_F(ReportScreens, MovementsThatNoStatementHasAreNamed)
{
    const auto sites = openFile<F_ETA>();
    for (F_ETA& site : records(sites, 1)) {
        site.ET_.SortieMois = {};
        ASSERT_TRUE(written(SMODIFIER(sites)));
    }
    user.command("Relevé des mouvements");
    user.click("Imprimer");
    EXPECT_THAT(user.boxText(), Says("Janvier 2026 (Agence de Nantes)"));
    user.click("Non");
}

TEST_F(ReportScreens, VouchersAreOrderedForJanuaryThenListed)
{
    user.command("Titres-restaurant");
    const int options = user.screenNumber();
    user.fill("Rubrique des titres", "100");
    EXPECT_NE(user.screenNumber(), options); // the list of the net items
    user.press(Qt::Key_Escape);
    EXPECT_EQ(user.text("Rubrique des titres"), "8650");
    user.choose("Période", "De date à date");
    user.fill("Du", "01/01/2026");
    user.fill("au", "31/01/2026");
    user.file = QDir().absoluteFilePath("commande.txt");
    const PrintedPdf pdf;
    user.click("Imprimer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == options; }));
    EXPECT_EQ(contentOf("commande.txt").count('\n'), 5);
    EXPECT_THAT(pdf.text(), Holds("Total de la commande 95 950,00"));
}

TEST_F(ReportScreens, TheDestinationAndThePreviewSayWhatPrints)
{
    user.command("Statistiques");
    user.click("Imprimer");
    EXPECT_THAT(user.screen().windowTitle(), Says("Statistiques du personnel"));
    user.click("OK");
    const auto preview = [] {
        return std::ranges::any_of(QApplication::topLevelWidgets(), [](const QWidget* window) {
            return window->isVisible() && window->windowTitle().startsWith("Aperçu") &&
                   window->windowTitle().endsWith("Statistiques du personnel");
        });
    };
    EXPECT_TRUE(user.waitFor(preview));
    user.press(Qt::Key_Escape);
}

} // namespace
} // namespace ravo::test
