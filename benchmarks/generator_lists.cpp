// The report generator: a list to a spreadsheet, with ten columns, two of which are pay items; then
// a letter to PDF, alone and with the employee's paid items in it.
#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"
#include "core/printing/output/printers.h"
#include "core/printing/print_job.h"
#include "core/report-objects/report_kinds.h"
#include "features/generator/documents.h"
#include "features/generator/list_report.h"
#include "features/generator/registration.h"
#include "features/generator/template_files.h"
#include "features/generator/template_report.h"
#include "support/payroll/year_of_pay.h"
#include "toolkit/fields/word-processor/letter_document.h"
#include "toolkit/preview/printing.h"

#include <QApplication>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

ListeGA tenColumns()
{
    ListeGA liste;
    // Code, name, first name, hiring date, establishment, job, post, and three amounts.
    for (const auto& [groupe, numero, rubrique] : {std::tuple{31, 1, 0},
                                                   {31, 3, 0},
                                                   {31, 5, 0},
                                                   {33, 1, 0},
                                                   {33, 11, 0},
                                                   {34, 5, 0},
                                                   {34, 6, 0},
                                                   {102, 2, 0},
                                                   {24, 243, 100},
                                                   {24, 243, 5000}}) {
        ColonneGA colonne = colonneSur(entreeDictionnaire(groupe, numero));
        colonne.numero = liste.prochainNumero();
        reinterpret_cast<Int16&>(colonne.options.designation) = rubrique;
        liste.colonnes.push_back(colonne);
    }
    return liste;
}

bool addToCatalogue(const File<FETATS>& catalogue, const char* name, int genre,
                    LigneGA lines = LigneGA::Salarie)
{
    SVIDER(catalogue);
    catalogue->ET_Genre = genre;
    catalogue->ET_Nom = name;
    catalogue->ET_Titre = name;
    catalogue->ET_Type = Byte(lines);
    return written(SCREER(catalogue));
}

bool makeLetter(const File<FETATS>& catalogue, bool withItems)
{
    ListeGA items;
    items.colonnes = {colonneSur(entreeDictionnaire(24, 33)),
                      colonneSur(entreeDictionnaire(24, 243))};
    ChampsModele fields;
    const std::unique_ptr<QTextDocument> letter = nouvelleLettre();
    QTextCursor cursor(letter.get());
    const auto add = [&](int groupe, int numero) {
        const int rank = int(fields.size()) + 1;
        fields[rank] = colonneSur(entreeDictionnaire(groupe, numero));
        cursor.insertText(QString(QChar::ObjectReplacementCharacter),
                          formatDeMarque({rank, fields[rank].titre}, {}));
        cursor.insertText("\n", QTextCharFormat());
    };
    for (int line = 0; line < 20; ++line)
        cursor.insertText("Nous certifions que cette personne fait partie de notre personnel.\n");
    add(31, 3);
    add(33, 1);
    if (withItems) {
        add(GroupeGA::Textes, GroupeGA::liste);
        fields.rbegin()->second.titre = "LST00002.TXT";
    }
    return GAEDITE_EnregistreListe("LST00002", items) &&
           addToCatalogue(catalogue, "LST00002", GenreDocumentGA::Liste, LigneGA::Rubrique) &&
           saveLettreGA("DOW00001", *letter, fields, SourceGA::Salaries) &&
           addToCatalogue(catalogue, "DOW00001", GenreDocumentGA::Lettre);
}

enum class Document { List, Letter, LetterWithItems };

void print(benchmark::State& state, Document document)
{
    const test::WorkFolder folder;
    setProductFolder(folder.path());
    test::PayrollCompany company;
    installDictionnaireGA();
    if (!loadDictionnaireGA() || !opened(SCREERFICHIER(FETATS::table(), "RVO.FGA", 10)) ||
        !GAEDITE_EnregistreListe("LST00001", tenColumns()))
        return state.SkipWithError("the list cannot be written");
    const File<FETATS> catalogue = openCatalogueGA();
    const bool isList = document == Document::List;
    if (isList ? !addToCatalogue(catalogue, "LST00001", GenreDocumentGA::Liste)
               : !makeLetter(catalogue, document == Document::LetterWithItems))
        return state.SkipWithError("the document cannot be written");
    if (!test::hireMany(company, state.range()) || company.calculateAll().calcules != state.range())
        return state.SkipWithError("the payslips cannot be calculated");

    for ([[maybe_unused]] auto _ : state) {
        const auto edition =
            createEdition(isList ? GenreEdition::ListeGA : GenreEdition::DocumentGA,
                          int(catalogue.recordNumber()));
        edition->output = isList ? OutputChoice{.code = destination_code::Spreadsheet,
                                                .fileName = folder.filePath("list.csv"),
                                                .nameGiven = true}
                                 : pagesTo(ModeSortie::Pdf, folder.filePath("letters.pdf"));
        if (edition->execute() != ResultatEdition::Faite)
            state.SkipWithError("the document is not made");
    }
    state.counters["employees a second"] = benchmark::Counter(
        double(state.range()) * double(state.iterations()), benchmark::Counter::kIsRate);
}

void printList(benchmark::State& state)
{
    print(state, Document::List);
}

void printLetters(benchmark::State& state)
{
    print(state, Document::Letter);
}

void printLettersWithItems(benchmark::State& state)
{
    print(state, Document::LetterWithItems);
}

BENCHMARK(printList)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(printLetters)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(printLettersWithItems)->Arg(1'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    ravo::installPrinting();
    ravo::registerReportGenerator();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
