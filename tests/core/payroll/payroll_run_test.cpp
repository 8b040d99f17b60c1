// The program that checks the product with no display, against payslips computed elsewhere.
#include "scenarios/lawful_year.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"

#include <QProcess>

#include <cmath>
#include <map>

namespace ravo::test {
namespace {

struct Outcome {
    int exitCode;
    QString output;
    QString errors;
};

Outcome payrollRun(const QStringList& arguments)
{
    QProcess process;
    process.start(builtProgram("payroll-run"), arguments);
    EXPECT_TRUE(process.waitForFinished(300'000));
    return {process.exitCode(), process.readAllStandardOutput(), process.readAllStandardError()};
}

QList<QStringList> rowsOf(const QString& csv)
{
    QList<QStringList> rows;
    for (const QString& line : csv.split('\n', Qt::SkipEmptyParts))
        rows << line.trimmed().split(',');
    return rows;
}

long cents(const QString& amount)
{
    return std::lround(amount.toDouble() * 100);
}

// A row of the reference, by the titles of its columns.
using Row = std::map<QString, QString>;

// `tolerance` gives, in cents, how far a column may be from the reference.
void expectReference(const QString& name,
                     const std::function<double(const QString& column, const Row&)>& tolerance)
{
    const QString reference = testFile("core/payroll/reference/" + name);
    const Outcome run = payrollRun({reference, "--timing"});
    ASSERT_EQ(run.exitCode, 0) << qPrintable(run.errors);
    EXPECT_THAT(run.errors.toStdString(),
                testing::MatchesRegex("(calculation: [0-9]+ payslips/s\n[^c]*(closing: [^c]*)?)+"));

    const QStringList labels{"salarie", "mois", "contrat", "effectif", "statut"};
    const QList<QStringList> expected = rowsOf(contentOf(reference));
    const QList<QStringList> actual = rowsOf(run.output);
    ASSERT_GT(expected.size(), 1);
    ASSERT_EQ(actual.size(), expected.size());
    for (int line = 1; line < expected.size(); ++line) {
        Row row, result;
        for (int column = 0; column < expected[0].size(); ++column)
            row[expected[0][column]] = expected[line].value(column);
        for (int column = 0; column < actual[0].size(); ++column)
            result[actual[0][column]] = actual[line][column];
        // The rule set has the scale of May all year.
        const double taxable = row["net_imposable"].toDouble();
        const int month = row.contains("mois") ? row["mois"].toInt() : 1;
        if (!row["taux_impot"].isEmpty()) {
            row["taux_impot"] = QString::number(usualTaxRate(taxable, month));
            if (row.contains("impot"))
                row["impot"] = QString::number(taxable * usualTaxRate(taxable, month) / 100);
        }
        for (const auto& [title, value] : row) {
            ASSERT_TRUE(result.contains(title)) << qPrintable(title);
            if (labels.contains(title)) {
                EXPECT_EQ(result[title], value);
            } else if (!value.isEmpty()) {
                EXPECT_LE(double(std::abs(cents(result[title]) - cents(value))),
                          tolerance(title, row))
                    << qPrintable(title) << " on line " << line + 1;
            }
        }
    }
}

TEST(PayrollRun, GivesTheReferencePayslips)
{
    expectReference("payslips-2026-01.csv", [](const QString& column, const Row&) {
        return column.startsWith("total") || column == "net" ? 5 : 1;
    });
}

// One more step of the reduction's coefficient costs a ten-thousandth of the pay.
double usualTolerance(const QString& column, double brut)
{
    const std::map<QString, double> others{{"reduction_generale", 25 + brut / 100},
                                           {"net_imposable", 100},
                                           {"impot", 50},
                                           {"taux_impot", 0}};
    return others.contains(column) ? others.at(column) : 25;
}

TEST(PayrollRun, GivesTheReferenceForPartTimeOvertimeAndTheReduction)
{
    for (const char* file : {"hours-2026-01.csv", "staff-2026-01.csv"}) {
        expectReference(file, [](const QString& column, const Row& row) {
            return usualTolerance(column, row.at("brut_total").toDouble());
        });
    }
}

TEST(PayrollRun, GivesTheReferenceOfAYearWhosePayVaries)
{
    std::map<QString, double> paid;
    expectReference("year-2026.csv", [&](const QString& column, const Row& row) {
        if (column == "brut_total") // the columns come by name, so the reduction is after it
            paid[row.at("salarie")] += row.at(column).toDouble();
        return column == "reduction_generale" ? 50 + paid[row.at("salarie")] / 50
                                              : usualTolerance(column, 0);
    });
}

TEST(PayrollRun, GoesThroughTheYearEnd)
{
    writeFile("cases.csv", "statut,brut\ncadre,6000\nnon-cadre,2000\n");
    const Outcome year = payrollRun({"cases.csv", "--months", "13", "--timing"});
    ASSERT_EQ(year.exitCode, 0) << qPrintable(year.errors);
    EXPECT_EQ(year.errors.count("closing: "), 13);
    // The new year's ceilings start from nothing again.
    const QList<QStringList> rows = rowsOf(year.output);
    const qsizetype column = rows[0].indexOf("vieillesse_plafonnee");
    EXPECT_EQ(rows[1].value(column), "281.18"); // 6.9 % of 4,075
    EXPECT_EQ(rows[2].value(column), "138.00");
}

TEST(PayrollRun, GivesTheSamePayslipsOnAServerAndLeavesNothingThere)
{
    const SqlServer server;
    const QString reference = testFile("core/payroll/reference/payslips-2026-01.csv");
    const Outcome run = payrollRun({reference, "--months", "2", "--sql", server.connectionText()});
    ASSERT_EQ(run.exitCode, 0) << qPrintable(run.errors);
    EXPECT_EQ(run.errors, QString());
    EXPECT_EQ(run.output, payrollRun({reference, "--months", "2"}).output);
    EXPECT_EQ(server.runSql("postgres", "SELECT count(*) FROM pg_database WHERE NOT datistemplate"),
              1);
    EXPECT_EQ(payrollRun({reference, "--sql", server.connectionText("absente")}).exitCode, 1);
}

TEST(PayrollRun, NamesTheLineOfABadRow)
{
    const std::pair<QByteArray, QString> cases[] = {
        {"statut,brut\ncadre,3000\nstagiaire,600\n", "line 3"},
        {"brut,statut\n\n\nmille,cadre\n", "line 4"},
        {"statut,brut\ncadre\n", "line 2"},
        {"statut,brut\ncadre,-1\n", "line 2"},
        {"statut,brut\ncadre,4000\ncadre,1e12\n", "line 3"},
        {"statut,brut,heures\ncadre,4000,\ncadre,4000,0\n", "line 3"},
        {"statut,brut,heures_sup\ncadre,0,0\ncadre,4000,deux\n", "line 3"},
        {"statut,salaire\n", "line 1"},
        {"statut,brut,contrat\ncadre,3000,stage\n", "line 2"},
        {"salarie,mois,statut,brut\n1,2,cadre,3000\n1,1,cadre,3000\n", "line 3"},
    };
    for (const auto& [content, line] : cases) {
        writeFile("cases.csv", content);
        const Outcome run = payrollRun({"cases.csv"});
        EXPECT_EQ(run.exitCode, 1) << content.data();
        EXPECT_TRUE(run.errors.contains(line)) << qPrintable(run.errors);
        EXPECT_EQ(run.output, QString());
    }
}

} // namespace
} // namespace ravo::test
