// The program that checks the product with no display, against payslips computed elsewhere.
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"

#include <QProcess>

#include <cmath>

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

// `tolerance` gives, in cents, how far a column may be from the reference.
void expectReference(const QString& name,
                     const std::function<long(const QString& column, double brut)>& tolerance)
{
    const QString reference = testFile("core/payroll/reference/" + name);
    const Outcome run = payrollRun({reference, "--timing"});
    ASSERT_EQ(run.exitCode, 0) << qPrintable(run.errors);
    EXPECT_THAT(run.errors.toStdString(),
                testing::MatchesRegex("calculation: [0-9]+ payslips/s\n"));

    const QList<QStringList> expected = rowsOf(contentOf(reference));
    const QList<QStringList> actual = rowsOf(run.output);
    ASSERT_GT(expected.size(), 1);
    ASSERT_EQ(actual.size(), expected.size());
    for (int row = 1; row < expected.size(); ++row) {
        EXPECT_EQ(actual[row][0], expected[row][0]);
        for (int column = 1; column < expected[0].size(); ++column) {
            const QString title = expected[0][column];
            ASSERT_TRUE(actual[0].contains(title)) << qPrintable(title);
            EXPECT_LE(std::abs(cents(actual[row][actual[0].indexOf(title)]) -
                               cents(expected[row][column])),
                      tolerance(title, expected[row][1].toDouble()))
                << qPrintable(title) << " for " << qPrintable(expected[row][1]);
        }
    }
}

TEST(PayrollRun, GivesTheReferencePayslips)
{
    expectReference("payslips-2026-01.csv", [](const QString& column, double) {
        return column.startsWith("total") || column == "net" ? 5 : 1;
    });
}

TEST(PayrollRun, GivesTheReferenceForPartTimeOvertimeAndTheReduction)
{
    expectReference("hours-2026-01.csv", [](const QString& column, double brut) {
        return 25 + (column == "reduction_generale" ? std::lround(brut / 100) : 0);
    });
}

TEST(PayrollRun, GoesThroughTheYearEnd)
{
    writeFile("cases.csv", "statut,brut\ncadre,6000\nnon-cadre,2000\n");
    const Outcome year = payrollRun({"cases.csv", "--months", "13", "--timing"});
    ASSERT_EQ(year.exitCode, 0) << qPrintable(year.errors);
    EXPECT_EQ(year.errors.count("closing: "), 13);
    // The new year's ceilings start from nothing again.
    EXPECT_EQ(year.output, payrollRun({"cases.csv"}).output);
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
        {"statut,brut\ncadre,1000\ncadre,1e12\n", "line 3"},
        {"statut,brut,heures\ncadre,1000,\ncadre,1000,0\n", "line 3"},
        {"statut,brut,heures_sup\ncadre,0,0\ncadre,1000,deux\n", "line 3"},
        {"statut,salaire\n", "line 1"},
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
