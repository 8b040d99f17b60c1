// What is declared of a year, in a company with eleven closed months and a calculated one: the DAS,
// the DADS-U, the training expenses and the exchange with a declaration program. The DADS-U is to
// run at 200 employees a second (100 on a server: RAVO_TEST_SQL=1) and the training at 500,
// whatever their number.
#include "core/datamodel/helpers/quarters.h"
#include "core/payroll/training/declaration_2483.h"
#include "features/dadsu/rules/generation/generator.h"
#include "features/das/rules/das_file.h"
#include "features/das/rules/das_preparation.h"
#include "features/exchange/rules/exchange.h"
#include "support/payroll/year_of_pay.h"

#include <QElapsedTimer>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int months = 11;

TParamGenerationDADSU annualDeclaration()
{
    TParamGenerationDADSU parametres;
    parametres.entete = enteteDeLaSociete();
    parametres.versionNorme = "02";
    parametres.norme = "V08R10";
    parametres.numeroNorme = "01";
    parametres.etablissement = parametresSociete().ET_Etablissement;
    parametres.typePeriode = 1;
    parametres.debut = JourDepuisDate(1, 1, 2026);
    parametres.fin = JourDepuisDate(31, 12, 2026);
    return parametres;
}

void declareYear(benchmark::State& state)
{
    const test::WorkFolder folder;
    test::RecordedInteraction user;
    test::MonthCompany company;
    if (!test::hireMany(company, state.range()))
        return state.SkipWithError("the company cannot be prepared");
    company.runMonths(months);
    company.calculateAll();

    const auto rate = [&](const char* name, const QElapsedTimer& since) {
        state.counters[name] = double(state.range()) * 1000 / double(since.elapsed());
    };
    const DemandeEchange exchange{.periode = periodOfMonths(1, 2026, months),
                                  .parcourt = [](const DemandeEchange::Visite& visite) {
                                      for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
                                          if (!visite(salarie))
                                              return;
                                      }
                                  }};
    for ([[maybe_unused]] auto _ : state) {
        QElapsedTimer timer;
        timer.start();
        const BilanDAS bilan =
            DAS_X2_PrepareDeclaration({.deposant = parametresSociete().ET_Etablissement.text()});
        rate("prepared/s", timer);
        if (bilan.issue != BilanDAS::Preparee || bilan.salaries != state.range())
            state.SkipWithError("somebody is not prepared");

        timer.restart();
        const FichierDAS file = BDAS_G_ConstruitFichier({});
        state.counters["DAS file (s)"] = double(timer.elapsed()) / 1000;
        if (file.salaries != state.range())
            state.SkipWithError(qPrintable("somebody is not declared " + file.refus));

        const auto dadsu = annualDeclaration();
        timer.restart();
        const BaseDADSU base(GSOC_CheminBase());
        if (Generateur(dadsu, base).generate() != 0 ||
            SFINFO(base.fichier<F_TDU_SALARIE>()).used != state.range())
            state.SkipWithError("somebody is not in the DADS-U");
        rate("DADS-U/s", timer);

        timer.restart();
        TForm2483 training;
        if (!training.Calcule(
                {dadsu.debut, dadsu.fin}, [](const F_FORMATION&) { return true; },
                [] { return true; }) ||
            training.fiche.CER_MontantDesSalarairesVerses < 12 * 1900.0 * double(state.range()))
            state.SkipWithError("the training declaration lacks pay");
        rate("2483/s", timer);

        timer.restart();
        const EchangeEcrit written = writeEchange(exchange, "exchange.txt");
        rate("exchanged/s", timer);
        if (QFileInfo("exchange.txt").size() < 1000 * state.range())
            state.SkipWithError("the exchange is not written");
    }
}

BENCHMARK(declareYear)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo
