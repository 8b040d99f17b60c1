// Importing into a company: new employees from a workbook, then values of their payslips.
#include "core/platform/paths.h"
#include "core/printing/import/format_source.h"
#include "features/import/rules/import_run.h"
#include "support/payroll/year_of_pay.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int valuesOfEach = 3;

// The first row has the titles of a list, the others a line for each employee.
bool writeWorkbook(const QString& name, const QStringList& rows)
{
    QFile sheet(name + ".csv");
    if (!sheet.open(QIODevice::WriteOnly))
        return false;
    sheet.write(rows.join('\n').toUtf8() + '\n');
    sheet.close();
    return QProcess::execute("ssconvert", {"-I", "Gnumeric_stf:stf_csvtab", sheet.fileName(),
                                           name + ".xlsx"}) == 0;
}

void importWorkbook(benchmark::State& state, const QString& list, const QStringList& rows)
{
    TParamImportation parametres;
    parametres.fichierDefinition = "STANDARD";
    parametres.mode = ModeImportation::Remplace;
    parametres.sourceExcel = 1;
    parametres.codeListe = list;
    parametres.fichierImport = QDir::current().filePath(list + ".xlsx");
    static QString summary;
    parametres.procRapport = [](void*, const LigneImportation& line) { summary = line.message; };
    if (!writeWorkbook(list, rows))
        return state.SkipWithError("the workbook cannot be written");
    for ([[maybe_unused]] auto _ : state) {
        if (importeDonnees(parametres) != 0 || !summary.contains(" 0 refus"))
            state.SkipWithError(qPrintable(summary));
    }
    state.counters["lines a second"] = benchmark::Counter(
        double(rows.size() - 1) * double(state.iterations()), benchmark::Counter::kIsRate);
}

QString matricule(int employee)
{
    return QString::number(employee).rightJustified(4, '0');
}

void hireEmployees(benchmark::State& state)
{
    const test::WorkFolder folder;
    setProductFolder(folder.path());
    test::PayrollCompany company;
    if (!installImportFormats())
        return state.SkipWithError("no format");
    QStringList rows{"Matricule,Nom,Prénom,Date d'embauche,Modèle de bulletin,Salaire,Horaire"};
    for (int employee = 1; employee <= state.range(); ++employee)
        rows << QString("'%1,NOM%1,Anne,01/01/2026,1,%2,151.67")
                    .arg(matricule(employee))
                    .arg(1900 + employee % 3000);
    importWorkbook(state, "SALARIES", rows);
}

void payBonuses(benchmark::State& state)
{
    const test::WorkFolder folder;
    setProductFolder(folder.path());
    test::PayrollCompany company;
    Transaction hiring;
    const int employees = int(state.range()) / valuesOfEach;
    for (int employee = 1; employee <= employees; ++employee)
        company.hirePaid(matricule(employee), 2000);
    if (!installImportFormats() || !hiring.commit())
        return state.SkipWithError("nobody to pay");
    QStringList rows{"Matricule,Élément,Rubrique ou constante,Valeur"};
    for (int employee = 1; employee <= employees; ++employee) {
        for (const char* element : {"3,310,450.5", "3,300,80", "0,400,2"})
            rows << '\'' + matricule(employee) + ',' + element;
    }
    importWorkbook(state, "VALEURS", rows);
}

// Two days off for each.
void bringAbsences(benchmark::State& state)
{
    const test::WorkFolder folder;
    setProductFolder(folder.path());
    test::PayrollCompany company;
    Transaction hiring;
    QStringList rows{"Matricule,Nature,Du,Au,Nombre"};
    for (int employee = 1; employee <= state.range() / 2; ++employee) {
        company.hirePaid(matricule(employee), 2000);
        for (const char* day : {"12/01/2026,12/01/2026,7", "14/01/2026,14/01/2026,7"})
            rows << '\'' + matricule(employee) + ",0100," + day;
    }
    if (!installImportFormats() || !hiring.commit())
        return state.SkipWithError("nobody to be absent");
    importWorkbook(state, "ABSENCES", rows);
}

BENCHMARK(hireEmployees)->Arg(1'000)->Arg(9'999)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(payBonuses)->Arg(3'000)->Arg(29'997)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK(bringAbsences)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo
