// The month of docs/guide/mois.md, step by step. When RAVO_PICTURES names a folder, the guide's
// pictures are saved there (scripts/screenshots). And every name that the guide gives in italics.
#include "core/platform/paths.h"
#include "core/runtime/text_forms.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "toolkit/fields/grids/list_grid.h"

#include <QDirIterator>
#include <QMenu>
#include <QRegularExpression>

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

// Without what a label has besides its words.
QString named(const QString& text)
{
    static const QRegularExpression marks("&amp;|[&^…]"), blanks("[\\s\u00A0]+");
    return foldText(QString(text).remove(marks).replace(blanks, " ")).trimmed();
}

// In *italics*, as "Paie du mois › Calculer les bulletins".
std::vector<QStringList> namesOf(const QString& page)
{
    static const QRegularExpression italics(R"((?<!\*)\*(?!\*)([^*]+)\*)"), arrow(" [›>] ");
    std::vector<QStringList> names;
    for (const auto& name : italics.globalMatch(QString(page).remove("**")))
        names.push_back(named(name.captured(1)).split(arrow));
    return names;
}

// A menu that is renamed, or a field that moves, leaves the guide behind.
TEST_F(Guide, ItsNamesAreThoseOfTheProgram)
{
    user.command("Liste des salariés");
    user.selectRow("FONTAINE");
    user.command("Modifier"); // its menus count too
    std::set<std::pair<QString, QString>> rows;
    for (const QMenu* menu : window().findChildren<QMenu*>()) {
        for (const QAction* row : menu->actions())
            rows.emplace(named(menu->title()), named(row->text().section('\t', 0, 0)));
    }
    // The menus of other windows aren't there.
    const auto lacks = [&](const QString& menu, const QString& row) {
        const auto first = rows.lower_bound({menu, QString()});
        const auto from = rows.lower_bound({menu, row});
        return first != rows.end() && first->first == menu &&
               (from == rows.end() || from->first != menu || !from->second.startsWith(row));
    };

    QString texts;
    for (QDirIterator file(dataFolder(), {"*.txt", "*.xml", "*.schema"}, QDir::Files,
                           QDirIterator::Subdirectories | QDirIterator::FollowSymlinks);
         file.hasNext();)
        texts += named(QString::fromUtf8(contentOf(file.next()))) + ' ';
    ASSERT_GT(texts.size(), 1'000'000);

    const QDir guide(programFolder() + "../share/doc/ravo/guide");
    ASSERT_GT(guide.entryList({"*.md"}).size(), 20);
    for (const QString& name : guide.entryList({"*.md"})) {
        for (const QStringList& parts :
             namesOf(QString::fromUtf8(contentOf(guide.filePath(name))))) {
            for (const QString& part : parts)
                EXPECT_TRUE(texts.contains(part)) << (name + ": " + part).toStdString();
            for (int i = 1; i < parts.size(); ++i)
                EXPECT_FALSE(lacks(parts[i - 1], parts[i]))
                    << (name + ": " + parts.join(" > ")).toStdString();
        }
    }
}

} // namespace
} // namespace ravo::test
