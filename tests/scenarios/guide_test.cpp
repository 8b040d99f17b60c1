// The month of docs/guide/mois.md, step by step. When RAVO_PICTURES names a folder, the guide's
// pictures are saved there (scripts/screenshots).
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "toolkit/fields/grids/list_grid.h"

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::ElementsAre;

class Guide : public ProgramTest {
protected:
    Guide()
    {
        user.run([this] { window().resize(1366, 728); });
    }

    void picture(const QString& name)
    {
        if (pictures.isEmpty())
            return;
        user.waitFor([] { return false; }, 300); // layouts settle
        user.picture(pictures + '/' + name + ".png");
    }

    void enterGain(const QString& rubrique, const QString& amount)
    {
        constexpr int labelColumn = 3;
        constexpr int gainColumn = 6;
        TTableurL& grid = *user.screen().find<TTableurL>();
        int ligne = 1;
        const auto holds = [&](int c) { return grid.cellule({ligne, c}).text == rubrique; };
        while (ligne < grid.NbLignes() && !holds(labelColumn - 1) && !holds(labelColumn))
            ++ligne;
        const QModelIndex index = grid.view().model()->index(ligne - 1, gainColumn - 1);
        user.click(*grid.view().viewport(), grid.view().visualRect(index).center());
        user.type(amount);
        user.press(Qt::Key_Return);
    }

    // Starts a batch, and acknowledges the box that ends it.
    void run(const QString& button, const QString& outcome)
    {
        user.click(button);
        ASSERT_TRUE(user.waitFor(
            [&] { return user.screenNumber() == infoBox && user.boxText().contains(outcome); },
            60000))
            << user.boxText().toStdString();
        user.press(Qt::Key_Return);
    }

    static constexpr int infoBox = 124;
    const QString pictures = qEnvironmentVariable("RAVO_PICTURES");
};

TEST_F(Guide, ItsMonthCanBeFollowedAsWritten)
{
    user.command("Liste des salariés");
    user.selectRow("FONTAINE");
    picture("salaries");
    user.command("Modifier");
    picture("fiche");
    user.command("Fermer toutes les fenêtres");

    user.command("Saisie des bulletins");
    user.selectRow("FONTAINE");
    user.press(Qt::Key_Return);
    user.click("Terminer");
    enterGain("Prime exceptionnelle", "250");
    user.press(Qt::Key_F9);
    EXPECT_EQ(user.text("Salaire brut").simplified(), "3 010,00");
    picture("ravo");
    user.command("Fermer toutes les fenêtres");

    user.command("Calculer les bulletins");
    picture("calcul");
    run("Calculer", "calculé");

    user.command("Éditer les bulletins");
    user.choose("Sortie", "Un fichier PDF par salarié");
    user.fill("Dossier des PDF", "Bulletins");
    const QDir folder(user.text("Dossier des PDF"));
    picture("edition");
    run("Lancer", "prêts à être clôturés");
    const QString payslip = folder.filePath(folder.entryList({"0007_*"}).value(0));
    EXPECT_THAT(pdfPages(payslip), ElementsAre(Holds("Prime exceptionnelle 250,00")));
    if (!pictures.isEmpty())
        pdfPicture(payslip, 1, 100).save(pictures + "/bulletin.png");

    user.command("Clôturer le mois");
    picture("cloture");
    user.choose("Compte rendu", "Aucun");
    run("Clôturer", "février 2026 est clôturée");
    user.command("Ouvrir le mois");
    run("Ouvrir", "mars 2026 est ouverte");

    user.command("Duplicatas");
    user.selectRow("FONTAINE");
    user.press(Qt::Key_Return);
    user.selectRow("28/02/2026");
    picture("duplicatas");
    const PrintedPdf duplicate;
    user.click("Réimprimer");
    EXPECT_THAT(duplicate.text(), AllOf(Holds("DUPLICATA"), Holds("Prime exceptionnelle 250,00")));
}

} // namespace
} // namespace ravo::test
