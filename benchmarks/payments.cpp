// The transfers of a month and its accounting entries, in a company with so many employees and so
// many closed months. They are to take 5 and 15 seconds for 10,000.
#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/periods/period_opening.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/printing/output/xml_output.h"
#include "core/report-objects/report_kinds.h"
#include "features/payments/accounting/entry_report.h"
#include "features/payments/payment_reports.h"
#include "features/payments/registration.h"
#include "support/core/recorded_interaction.h"
#include "support/payroll/mark_printed.h"
#include "support/payroll/year_of_pay.h"
#include "support/sample/sample_fixture.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

// Hires people who are paid as the first employee of the sample.
bool growTo(int64_t staff)
{
    FileOwner owner;
    TBaseF& set = owner.files();
    const File<F_SAL> salaries = set.add<F_SAL>();
    if (!hasRecord(SPREMIERE(salaries, 1)))
        return false;
    LIRE_SAL(set, salaries->SA_No_Salarie, LireSal::Fiche);
    const F_RENSSAL model = set.file<F_RENSSAL>();
    const auto complete = [&](F_RENSSAL& fiche) {
        fiche.FP_Banque = model.FP_Banque;
        fiche.FP_Banque_ = model.FP_Banque_;
        fiche.FP_Salaire_.CompteAuxiliaire = model.FP_Salaire_.CompteAuxiliaire;
    };
    Transaction transaction;
    for (int64_t count = SFINFO(salaries).used; count < staff; ++count) {
        // A code that the company's own form of codes could not hold would be in no selection.
        if (!embaucheSalarie(set, {.matricule = QString::number(1000 + count),
                                   .nom = "DUPONT",
                                   .salaire = 1900 + double(count % 3000),
                                   .complete = complete}))
            return false;
    }
    return transaction.commit();
}

bool calculateAndPrint()
{
    FileOwner owner;
    ContexteLot lot;
    CalculParLot calcul(owner, lot);
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
        calcul.BCAL_G_CalculeSalarie();
    const bool complete = calcul.finish().echecs.isEmpty();
    test::markAllPrinted();
    return complete;
}

// 0 when the report is not made.
double secondsOf(int genre)
{
    QElapsedTimer timer;
    timer.start();
    const bool done = createEdition(genre)->execute() == ResultatEdition::Faite;
    return done ? double(timer.nsecsElapsed()) / 1e9 : 0;
}

void payAndBook(benchmark::State& state)
{
    const test::WorkFolder folder;
    test::RecordedInteraction user;
    const test::OpenSample sample;
    if (!installXmlModels() || !growTo(state.range(0)))
        return state.SkipWithError("the company cannot be prepared");
    for (int month = 1; month < state.range(1); ++month) {
        if (!calculateAndPrint() || !closeMois().moisCloture ||
            secondsOf(GenreEdition::Ecritures) == 0 || !openNextMonth())
            return state.SkipWithError("a month cannot be closed");
    }
    if (!calculateAndPrint())
        return state.SkipWithError("the payslips cannot be calculated");

    for ([[maybe_unused]] auto _ : state) {
        const double transfers = secondsOf(GenreEdition::Virements);
        const bool closed = closeMois().moisCloture;
        const double entries = secondsOf(GenreEdition::Ecritures);
        if (transfers == 0 || !closed || entries == 0)
            state.SkipWithError("a file is missing");
        int paid = 0;
        for (const QString& name : QDir("TRANSFERT").entryList({"*.xml"})) {
            QFile file("TRANSFERT/" + name);
            if (file.open(QIODevice::ReadOnly))
                paid += int(file.readAll().count("</CdtTrfTxInf>"));
        }
        if (paid < state.range(0) - 5) // the sample pays a few otherwise
            state.SkipWithError("transfers are missing");
        state.counters["SEPA files (s)"] = transfers;
        state.counters["accounting transfer (s)"] = entries;
    }
}
BENCHMARK(payAndBook)
    ->Args({1'000, 1})
    ->Args({10'000, 1})
    ->Args({1'000, 12})
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    ravo::registerPayments();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
