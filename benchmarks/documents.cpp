// An employee's certificate and letters, in a company with a year of history.
#include "payroll/documents/unemployment_certificate.h"
#include "payroll/letters/employee_entities.h"
#include "payroll/letters/letter_templates.h"
#include "payroll/letters/word_document.h"
#include "support/payroll/month_fixture.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int months = 12;

// Made once for each size.
test::MonthCompany& companyOf(int employees)
{
    static std::map<int, std::unique_ptr<test::MonthCompany>> companies;
    companies.clear();
    auto& company = companies[employees] = std::make_unique<test::MonthCompany>();
    Transaction hiring;
    for (int employee = 1; employee <= employees; ++employee)
        company->hirePaid(QString::number(employee).rightJustified(6, '0'), 1900 + employee % 3000);
    if (hiring.commit())
        company->runMonths(months);
    return *company;
}

void Certificate(benchmark::State& state)
{
    test::MonthCompany& company = companyOf(int(state.range()));
    for ([[maybe_unused]] auto _ : state) {
        company.select("000050");
        DossierSalarie dossier(*company.files().file<F_SAL>());
        AttestationChomage attestation(dossier);
        attestation.propose();
        attestation.calcule(true);
        if (attestation.image.FA_.Sal_12mois_[10].SalaireBrut == 0)
            state.SkipWithError("the certificate is empty");
    }
}

void Letters(benchmark::State& state)
{
    const test::OpenCompany company;
    QDir().mkpath("UTIL");
    if (!installLetters())
        return state.SkipWithError("no letter");
    const F_SAL salarie = [&] {
        test::OpenCompany& open = const_cast<test::OpenCompany&>(company);
        open.hire("0001");
        return F_SAL(*open.files().file<F_SAL>());
    }();
    for ([[maybe_unused]] auto _ : state) {
        DossierSalarie dossier(salarie);
        TQNOLEWord letter;
        letter.Ouvre("COURRIER/Attestation d'emploi.docx");
        TDataCollection values(letter.champs());
        ajouteEntitesSalarie(values, dossier);
        values.EcritEnregistrement();
        values.Ferme();
        if (!letter.Fusionne(values.fichier(), "UTIL/lettre.docx"))
            state.SkipWithError("not written");
    }
    state.SetItemsProcessed(state.iterations());
}

BENCHMARK(Certificate)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Letters)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
