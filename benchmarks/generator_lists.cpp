// A list of the report generator, to a spreadsheet: ten columns, two of which are pay items.
#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"
#include "core/printing/output/printers.h"
#include "core/printing/print_job.h"
#include "core/report-objects/report_kinds.h"
#include "features/generator/documents.h"
#include "features/generator/list_report.h"
#include "features/generator/registration.h"
#include "support/payroll/payroll_fixture.h"
#include "toolkit/preview/printing.h"

#include <QApplication>
#include <QTemporaryDir>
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

void printList(benchmark::State& state)
{
    const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    setProductFolder(folder.path());
    test::PayrollCompany company;
    installeDictionnaireGA();
    if (!chargeDictionnaireGA() || !opened(SCREERFICHIER(FETATS::table(), "RVO.FGA", 10)) ||
        !GAEDITE_EnregistreListe("LST00001", tenColumns()))
        return state.SkipWithError("the list cannot be written");
    const File<FETATS> catalogue = ouvreCatalogueGA();
    catalogue->ET_Nom = "LST00001";
    catalogue->ET_Titre = "Dix colonnes";
    Transaction hiring;
    for (int employee = 1; employee <= state.range(); ++employee)
        company.hirePaid(QString::number(employee).rightJustified(6, '0'), 1900 + employee % 3000);
    if (!written(SCREER(catalogue)) || !hiring.commit() ||
        company.calculateAll().calcules != state.range())
        return state.SkipWithError("the payslips cannot be calculated");

    for ([[maybe_unused]] auto _ : state) {
        const auto edition = creeEdition(GenreEdition::ListeGA, int(catalogue.recordNumber()));
        IMPRESS_FixeDestination(destination_code::Spreadsheet, folder.filePath("list.csv"));
        IMPRESS_FixeOptionsFichier(false, true);
        if (edition->execute() != ResultatEdition::Faite)
            state.SkipWithError("the list is not made");
    }
    state.counters["employees a second"] = benchmark::Counter(
        double(state.range()) * double(state.iterations()), benchmark::Counter::kIsRate);
}

BENCHMARK(printList)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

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
