// The position of every loan, and the indicators of the social report, in a company with so many
// employees who have a loan of 60 instalments each. The position is to take 10 seconds for 10,000.
#include "core/payroll/indicators/indicators.h"
#include "core/payroll/loans/loan_entry.h"
#include "core/payroll/loans/loan_reports.h"
#include "support/payroll/year_of_pay.h"

#include <benchmark/benchmark.h>

namespace ravo {
namespace {

bool lend(test::PayrollCompany& company, int64_t employees)
{
    Transaction transaction;
    for (int64_t employee = 1; employee <= employees; ++employee) {
        company.hirePaid(test::matriculeOfNumber(employee), 1900 + double(employee % 3000));
        F_PRET pret;
        pret.SA_Matricule = test::matriculeOfNumber(employee);
        pret.PR_MontantPret = 6000;
        pret.PR_TauxInteret = 2;
        pret.PR_NbreEcheance = 60;
        pret.PR_DatePremierEcheance = JourDepuisDate(31, 1, 2026);
        proposeMontantEcheance(pret);
        if (!createPret(pret))
            return false;
    }
    return transaction.commit();
}

void loans(benchmark::State& state)
{
    const test::WorkFolder folder;
    test::RecordedInteraction user;
    test::PayrollCompany company;
    if (!lend(company, state.range()))
        return state.SkipWithError("the loans cannot be stored");

    const Periode always{0, JourDepuisDate(31, 12, 2026)};
    for ([[maybe_unused]] auto _ : state) {
        std::size_t lines = 0;
        state.counters["position (s)"] = test::secondsOf([&] {
            lines = computeEtatPrets({.etat = EtatPrets::Situation, .dates = always}).prets.size();
        });
        state.counters["a schedule (ms)"] =
            1000 * test::secondsOf([&] {
                lines += echeancesDe(openFile<F_AMORTIS>(), int(state.range() / 2)).size();
            });
        if (lines != std::size_t(state.range()) + 60)
            state.SkipWithError("loans are missing");
        state.counters["indicators (employees/s)"] =
            double(state.range()) / test::secondsOf([&] {
                CalculDesIndicateurs calcul(company.owner());
                for ([[maybe_unused]] const F_SAL& each :
                     records(company.files().add<F_SAL>(), 1)) {
                    if (!calcul.compute())
                        state.SkipWithError("an indicator is refused");
                }
                if (!calcul.commit())
                    state.SkipWithError("the indicators are not kept");
            });
    }
}
BENCHMARK(loans)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo
