// payroll-run CASES.csv [--months N] [--pdf DIR] [--timing] [--sql CONNECTION]
//
// Checks and measures the product with no display. It hires one employee for each row into a
// temporary company made from the standard plan, runs the batch calculation for January 2026, then
// reopens the company and prints the payslips that it stored. With --sql the company is a new
// database of that PostgreSQL server ("host=localhost port=5544 user=ravo dbname=postgres"), which
// is dropped at the end. With --months it goes through the printing, closing and opening of each
// month, and prints the payslips of the last one. With --pdf their PDF files are kept in DIR.
#include "cases.h"

#include "core/database/company/bases.h"
#include "core/database/sql/server/installation.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/calculation/batch_calculation.h"
#include "core/payroll/calculation/payslip_line.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/payslips/outdated_payslips.h"
#include "core/payroll/payslips/payslip_run.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/runtime/amounts.h"
#include "core/runtime/text.h"
#include "toolkit/preview/pdf.h"

#include <QDir>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QRandomGenerator>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <cstdio>

namespace ravo {

namespace {

// The calendar ends in 2069.
constexpr int MostMonths = 500;

constexpr int OvertimeAt25 = 90; // the cumul
constexpr double MonthlyPerWeekly = 52.0 / 12;

using Figure = std::function<double(const ContexteEvaluation& stored)>;

Figure cumul(int numero, double factor = 1)
{
    return [=](auto& stored) { return factor * CALCCST_LitValeurCumul(stored, numero); };
}

double sumOfItems(const ContexteEvaluation& stored, const std::vector<int>& codes, Element element)
{
    double sum = 0;
    for (const int code : codes) {
        if (const LigneBulletin ligne(*stored.bulletin, *stored.donnees->rubrique(code)); ligne)
            sum += ligne.valeur(element);
    }
    return sum;
}

Figure items(const std::vector<int>& codes)
{
    return [=](auto& stored) { return sumOfItems(stored, codes, Element::MontantSalarial); };
}

Figure employerRelief(int code)
{
    return [=](auto& stored) { return -sumOfItems(stored, {code}, Element::MontantPatronal); };
}

const Figure GeneralReduction = employerRelief(7600);
const Figure OvertimeDeduction = employerRelief(7510);

double employerTotalBeforeReliefs(const ContexteEvaluation& stored)
{
    return CALCCST_LitValeurCumul(stored, Cumul::CotisationsPatronales) + GeneralReduction(stored) +
           OvertimeDeduction(stored);
}

struct Column {
    const char* name;
    Figure figure;
};

// A line's column is the employee's share.
const std::vector<Column> Columns{
    {"brut", items({100})},
    {"vieillesse_plafonnee", items({2200})},
    {"vieillesse_deplafonnee", items({2210})},
    {"retraite_complementaire", items({5100, 5110})},
    {"ceg", items({5200, 5210})},
    {"cet", items({5300})},
    {"apec", items({5400})},
    {"mutuelle", items({6200})},
    {"csg_deductible", items({7100})},
    {"csg_crds_non_deductible", items({7110, 7120})},
    {"total_salarial", cumul(Cumul::CotisationsSalariales)},
    {"total_patronal", employerTotalBeforeReliefs},
    {"net", cumul(Cumul::NetAPayer)},
    {"heures", cumul(Cumul::HoraireContrat, 1 / MonthlyPerWeekly)},
    {"heures_sup", cumul(OvertimeAt25)},
    {"brut_total", cumul(Cumul::Brut)},
    {"reduction_generale", GeneralReduction},
    {"deduction_heures_sup", OvertimeDeduction},
};

// Matricules are the line numbers, padded so that they sort in input order.
QString matriculeOf(const PayCase& payCase)
{
    return zeroPadded(payCase.line, 8);
}

void check(bool succeeded, const QString& failure)
{
    if (!succeeded)
        throw RunError(failure);
}

void createStandardCompany(const QString& path)
{
    check(createCompany(path, {.raison = "Contrôle de paie", .annee = 2026, .mois = 1}),
          "cannot create " + path);
    for (const auto load : {ChargePlanStandard, ChargeModelesStandard}) {
        const ResultatPlan plan = load(dossierDuPlanStandard());
        check(bool(plan), plan.erreur);
    }
}

void hire(const std::vector<PayCase>& cases)
{
    FileOwner owner;
    const BSEL_D_ChargeConstantesLocales plan(owner);
    Transaction transaction;
    for (const PayCase& payCase : cases) {
        const Embauche embauche{matriculeOf(payCase), "Salarié",
                                payCase.cadre ? ModeleCadre : ModeleNonCadre, payCase.brut,
                                ArrondiDecimales(2, payCase.heures * MonthlyPerWeekly)};
        check(embaucheSalarie(owner.files(), embauche),
              QString("line %1: the employee cannot be hired").arg(payCase.line));
    }
    check(transaction.commit(), "the employees cannot be stored");
}

void readEmployee(FileOwner& owner, const PayCase& payCase)
{
    const auto salarie = owner.files().add<F_SAL>();
    check(found(ChercheSalarie(salarie, matriculeOf(payCase))) &&
              LIRE_SAL(owner.files(), salarie->SA_No_Salarie, LireSal::Tout),
          QString("line %1: the payslip cannot be read back").arg(payCase.line));
}

// Each closing resets the overtime, so it is entered every month.
void enterOvertime(const std::vector<PayCase>& cases)
{
    FileOwner owner;
    ContexteEvaluation payslip(owner);
    Transaction transaction;
    for (const PayCase& payCase : cases) {
        if (payCase.heuresSup == 0)
            continue;
        readEmployee(owner, payCase);
        F_CUMSAL* hours = cumulAModifier(payslip, OvertimeAt25);
        if (hours)
            hours->VB_.ElementCum = Operand::ofValue(payCase.heuresSup, Operand::Entered);
        check(hours && ecrire_Sal_0(owner.files(), payslip.salarie->SA_No_Salarie, LireSal::Cumuls),
              QString("line %1: the overtime cannot be entered").arg(payCase.line));
    }
    check(transaction.commit(), "the overtime cannot be stored");
}

void calculate(int expected)
{
    FileOwner owner;
    ContexteLot lot;
    CalculParLot calcul(owner, lot, {.signalerNegatifs = false});
    for (const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1)) {
        if (calcul.BCAL_G_CalculeSalarie() != IssueCalcul::Calcule)
            throw RunError(QString("line %1: the payslip cannot be calculated. %2")
                               .arg(salarie.SA_Matricule.text().toInt())
                               .arg(lot.anomalies.join(' ')));
    }
    check(calcul.termine().calcules == expected, "the payslips cannot be stored");
}

// With no folder to keep them in, the files are written all the same.
void issuePayslips(const QString& kept)
{
    const QTemporaryDir dropped;
    check(dropped.isValid(), dropped.errorString());
    const BilanEdition bilan =
        emetTousLesBulletins(kept.isEmpty() ? dropped.path() : kept, pdfOfSpool);
    check(bilan.refus.isEmpty(), "a payslip cannot be printed. " + bilan.refus.value(0));
}

// As before a closing; none can be out of date.
void tryAgain()
{
    BulletinsPerimes essais;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1))
        check(!essais.estPerime(salarie.NoEnreg),
              QString("line %1: calculated again, the payslip has other amounts")
                  .arg(salarie.SA_Matricule.text().toInt()));
}

void closeMonth()
{
    check(clotureLeMois().moisCloture, "the month cannot be closed");
}

void openMonth()
{
    check(bool(ouvreLeMoisSuivant()), "the next month cannot be opened");
}

int takeMonths(QStringList& arguments)
{
    const qsizetype at = arguments.indexOf("--months");
    if (at < 0)
        return 0;
    const int months = arguments.value(at + 1).toInt();
    check(months > 0 && months <= MostMonths,
          QString("--months needs a number from 1 to %1").arg(MostMonths));
    arguments.remove(at, 2);
    return months;
}

QString takePdfFolder(QStringList& arguments)
{
    const qsizetype at = arguments.indexOf("--pdf");
    if (at < 0)
        return {};
    const QString folder = arguments.value(at + 1);
    check(!folder.isEmpty() && QDir().mkpath(folder), "--pdf needs a folder that can be written");
    arguments.remove(at, 2);
    return QDir(folder).absolutePath();
}

void print(const std::vector<PayCase>& cases)
{
    std::printf("statut");
    for (const Column& column : Columns)
        std::printf(",%s", column.name);
    std::printf("\n");

    FileOwner owner;
    const ContexteEvaluation stored(owner);
    for (const PayCase& payCase : cases) {
        readEmployee(owner, payCase);
        QString row = statusName(stored.salarie->SA_Bulletin == ModeleCadre);
        for (const Column& column : Columns)
            row += ',' + QString::number(ArrondiDecimales(2, column.figure(stored)) + 0.0, 'f', 2);
        std::puts(qPrintable(row));
    }
    check(std::fflush(stdout) == 0 && !std::ferror(stdout), "the output cannot be written");
}

// Takes "--sql CONNECTION" out of the arguments.
void chooseServer(QStringList& arguments)
{
    const qsizetype option = arguments.indexOf("--sql");
    if (option < 0)
        return;
    const auto server = TStringConnection::parse(arguments.value(option + 1));
    check(server.has_value(), "--sql takes host, port, user, password, dbname and sslmode");
    ADO_InitialiseBase(*server);
    arguments.remove(option, 2);
}

void run(QStringList arguments)
{
    chooseServer(arguments);
    const bool timing = arguments.removeAll("--timing") > 0;
    const int months = takeMonths(arguments);
    const QString pdfFolder = takePdfFolder(arguments);
    check(arguments.size() == 1,
          "usage: payroll-run CASES.csv [--months N] [--pdf DIR] [--timing] [--sql CONNECTION]");
    const std::vector<PayCase> cases = readCases(arguments.front());

    const QTemporaryDir folder;
    check(folder.isValid(), folder.errorString());
    // The file names the database, and other runs may be using the same server.
    const QString path =
        folder.filePath(QString("CONTROLE_%1.RVB").arg(QRandomGenerator::system()->generate()));
    const QScopeGuard closing([&] {
        closeCompany();
        if (GSOC_ModeSQLAutorise() && QFile::exists(path) && !dropSqlCompany(path))
            std::fputs("payroll-run: the database could not be dropped\n", stderr);
    });

    createStandardCompany(path);
    hire(cases);
    const auto step = [&](const char* name, const std::function<void()>& work) {
        QElapsedTimer timer;
        timer.start();
        work();
        if (timing)
            std::fprintf(stderr, "%s: %.0f payslips/s\n", name,
                         double(cases.size()) * 1e9 / double(timer.nsecsElapsed()));
    };

    for (int month = 1; month <= std::max(months, 1); ++month) {
        enterOvertime(cases);
        step("calculation", [&] { calculate(int(cases.size())); });
        // A closing empties the payslips, so the last ones are read before it.
        if (month >= months) {
            closeCompany();
            check(openCompany(path), "cannot reopen " + path);
            print(cases);
        }
        if (months > 0 || !pdfFolder.isEmpty())
            step("printing", [&] { issuePayslips(pdfFolder); });
        if (months > 0) {
            step("checking", tryAgain);
            step("closing", closeMonth);
            step("opening", openMonth);
        }
    }
}

} // namespace

} // namespace ravo

int main(int argc, char** argv)
{
    // Only PDF files need fonts, and those need no display.
    const bool prints = std::any_of(argv, argv + argc, [](std::string_view argument) {
        return argument == "--pdf" || argument == "--months";
    });
    const QTemporaryDir runtime; // or Qt complains, outside a desktop session
    if (qEnvironmentVariableIsEmpty("XDG_RUNTIME_DIR"))
        qputenv("XDG_RUNTIME_DIR", QFile::encodeName(runtime.path()));
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const auto application = prints ? std::make_unique<QGuiApplication>(argc, argv)
                                    : std::make_unique<QCoreApplication>(argc, argv);
    try {
        ravo::run(QCoreApplication::arguments().mid(1));
        return 0;
    } catch (const ravo::RunError& error) {
        std::fprintf(stderr, "payroll-run: %s\n", error.what());
        return 1;
    }
}
