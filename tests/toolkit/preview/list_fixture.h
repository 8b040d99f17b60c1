// A list of employees that takes three pages, through a drawn mask or a character one.
#pragma once

#include "core/platform/paths.h"
#include "core/printing/compiler/mask_compiler.h"
#include "core/printing/print_job.h"
#include "core/runtime/dates.h"
#include "support/core/sandbox.h"
#include "support/print/printed_pdf.h"
#include "toolkit/preview/spool_renderer.h"

#include <QDir>

namespace ravo::test {

inline const QString DrawnList = R"(
    title "Liste des salariés"
    columns 20 * 30 35r
    heading
      row head | Matricule | Nom | Entrée | Salaire
    block 0
      row item | M{1.1 integer} | {1.2 text} | {1.3 date} | {1.4 amount} €)";

inline const QString CharacterList = R"(
    forms text
    heading
      line "Liste des salariés   Page {page}"
      line "┌──────┬────────────┬────────────┬─────────────┐"
    block 0
      line "│ M{1.1 integer 3 left} │ {1.2 text 10} │ {1.3 date 10} │ {1.4 amount 9} € │"
    footer
      line "└──────┴────────────┴────────────┴─────────────┘")";

class ListTest : public testing::Test {
protected:
    ListTest()
    {
        installPrintOutputs();
        printHooks().openDocument = [this](const QString& path) { openedDocuments << path; };
        useMask(DrawnList, 120);
    }
    ~ListTest() override { printHooks() = {}; }

    void useMask(const QString& source, int count)
    {
        installMask("LISTE", compileMask(source, "liste.mask"), RepertoireDonnees());
        rows = count;
    }

    ResultatEdition printList(const QString& options = {})
    {
        levels[0].lectureFiche = [this](DemandeFiche mode) {
            if (mode != DemandeFiche::NouvellePage)
                row = mode == DemandeFiche::Premiere ? 1 : row + 1;
            return ReponseFiche::preteSi(row <= rows);
        };
        const auto value = [this](const DescripteurChamp& field) {
            return std::array<ValueRef, 4>{row, name, entry, salary}.at(field.CodeChamp - 1);
        };
        return IMPRESS_LanceEdition("LISTE" + options, value,
                                    {.levels = levels,
                                     .output = std::exchange(output, {}),
                                     .factory = [codes = notified](NotificationImpression& each) {
                                         *codes += char(each.code);
                                     }});
    }

    QString spoolList(const QString& path = "liste.spo")
    {
        output = pagesTo(ModeSortie::Spool, path);
        EXPECT_EQ(printList(), ResultatEdition::Faite);
        return path;
    }

    static QStringList temporaryFiles() { return QDir("UTIL").entryList(QDir::Files); }

    std::map<int, NiveauEdition> levels;
    OutputChoice output; // of the next list
    int rows = 0;
    int row = 0;
    QString name = "Éléonore";
    Day entry = JourDepuisDate(5, 1, 2026);
    double salary = 1234.56;
    QStringList openedDocuments;
    std::shared_ptr<std::string> notified = std::make_shared<std::string>();
};

} // namespace ravo::test
