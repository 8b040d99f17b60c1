// Employees' certificates, letters and record sheets, in a company with a year of history. The cost
// of each must not grow with the number of employees.
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/payroll/letters/employee_entities.h"
#include "core/payroll/letters/letter_templates.h"
#include "core/payroll/letters/word_document.h"
#include "core/printing/print_hooks.h"
#include "core/printing/print_job.h"
#include "features/documents/employee_prints.h"
#include "support/payroll/year_of_pay.h"
#include "toolkit/launcher/launcher.h"
#include "toolkit/preview/printing.h"
#include "toolkit/screens/toolkit.h"
#include "toolkit/windows/application.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>
#include <QTimer>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int months = 12;

// Made once for each size: the benchmarks run by size.
test::MonthCompany& companyOf(int64_t employees)
{
    static std::unique_ptr<test::MonthCompany> company;
    static int64_t size = 0;
    if (size != employees) {
        company.reset();
        company = std::make_unique<test::MonthCompany>();
        if (test::hireMany(*company, employees))
            company->runMonths(months);
        size = employees;
    }
    return *company;
}

void certificate(benchmark::State& state)
{
    test::MonthCompany& company = companyOf(state.range());
    for ([[maybe_unused]] auto _ : state) {
        company.select(test::matriculeOfNumber(50));
        DossierSalarie dossier(*company.files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.propose();
        attestation.compute(true);
        if (attestation.image.FA_.Sal_12mois_[10].SalaireBrut == 0)
            state.SkipWithError("the certificate is empty");
    }
}

void letters(benchmark::State& state)
{
    test::MonthCompany& company = companyOf(state.range());
    QDir().mkpath("UTIL");
    if (!installLetters())
        return state.SkipWithError("no letter");
    int64_t employee = 0;
    for ([[maybe_unused]] auto _ : state) {
        company.select(test::matriculeOfNumber(employee++ % state.range() + 1));
        DossierSalarie dossier(*company.files().file<F_SAL>());
        TQNOLEWord letter;
        letter.Ouvre("COURRIER/Attestation d'emploi.docx");
        TDataCollection values(letter.champs());
        addEntitesSalarie(values, dossier);
        values.EcritEnregistrement();
        values.Ferme();
        if (!letter.Fusionne(values.fichier(), "UTIL/lettre.docx"))
            state.SkipWithError("not written");
    }
    state.SetItemsProcessed(state.iterations());
}

// Those of everybody, in a PDF.
void recordSheets(benchmark::State& state)
{
    companyOf(state.range());
    for ([[maybe_unused]] auto _ : state) {
        printHooks().CrochetChoixImprimante = [](OutputChoice& choice) {
            choice = pagesTo(ModeSortie::Pdf, "fiches.pdf");
            return true;
        };
        QTimer::singleShot(0, [] {
            TMyMDIChild& screen = *TMyMDIChild::active();
            screen.TraiteRequeteEcran(Commande::Lancer);
            screen.FermeEcran(0);
        });
        startFichesSalaries();
        if (!QFile::remove("fiches.pdf"))
            state.SkipWithError("not printed");
    }
    state.SetItemsProcessed(state.iterations() * state.range());
}

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const ravo::TQNApplication application(argc, argv);
    ravo::initialiseToolkit();
    ravo::installPrinting();
    const ravo::test::WorkFolder folder;
    ravo::TMDIWindow frame;
    frame.show();
    for (const int employees : {1'000, 10'000}) {
        const auto add = [&](const char* name, auto run) {
            return benchmark::RegisterBenchmark(name, run)->Arg(employees)->Unit(
                benchmark::kMillisecond);
        };
        add("certificate", ravo::certificate);
        add("letters", ravo::letters);
        add("recordSheets", ravo::recordSheets)->Iterations(1);
    }
    benchmark::RunSpecifiedBenchmarks();
}
