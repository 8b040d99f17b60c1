// payroll-run CASES.csv [--months N] [--pdf DIR] [--timing] [--sql CONNECTION]
//
// Checks and measures the product with no display. It hires one employee for each row into a
// temporary company made from the standard plan, runs the batch calculation for January 2026, then
// reopens the company and prints the payslips that it stored. With --sql the company is a new
// database of that PostgreSQL server ("host=localhost port=5544 user=ravo dbname=postgres"), which
// is dropped at the end. With --months it goes through the printing, closing and opening of each
// month, and prints the payslips of the last one. With --pdf their PDF files are kept in DIR.
// A file whose rows name their month goes through those months, and prints each row's payslip.
#include "cases.h"

#include "core/database/company/bases.h"
#include "core/database/sql/server/installation.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_CST.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/payslips/outdated_payslips.h"
#include "core/payroll/payslips/payslip_run.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/runtime/amounts.h"
#include "core/runtime/text_forms.h"
#include "toolkit/preview/pdf.h"

#include <QDir>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QRandomGenerator>
#include <QScopeGuard>
#include <QTemporaryDir>

#include <cstdio>
#include <map>
#include <set>

namespace ravo {

namespace {

// The calendar ends in 2069.
constexpr int MostMonths = 500;

// Cumuls and items of the standard plan.
constexpr int OvertimeAt25 = 90;
constexpr int ExtraHours = 92;
constexpr int Bonus = 310;
constexpr int IncomeTax = 8700;
constexpr int NetSocial = 8900;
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

Figure employerRelief(const std::vector<int>& codes)
{
    return [=](auto& stored) { return -sumOfItems(stored, codes, Element::MontantPatronal); };
}

const Figure GeneralReduction = employerRelief({7600, 7610});
const Figure OvertimeDeduction = employerRelief({7510});

double netBeforeTax(const ContexteEvaluation& stored)
{
    return CALCCST_LitValeurCumul(stored, Cumul::NetAPayer) +
           sumOfItems(stored, {IncomeTax}, Element::MontantSalarial);
}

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
    {"cet", items({5300, 5310})},
    {"apec", items({5400})},
    {"mutuelle", items({6200})},
    {"csg_deductible", items({7100})},
    {"csg_crds_non_deductible", items({7110, 7120})},
    {"total_salarial", cumul(Cumul::CotisationsSalariales)},
    {"total_patronal", employerTotalBeforeReliefs},
    {"net", netBeforeTax},
    {"heures", cumul(Cumul::HoraireContrat, 1 / MonthlyPerWeekly)},
    {"heures_sup", cumul(OvertimeAt25)},
    {"brut_total", cumul(Cumul::Brut)},
    {"reduction_generale", GeneralReduction},
    {"deduction_heures_sup", OvertimeDeduction},
    {"heures_comp", cumul(ExtraHours)},
    {"prime", items({Bonus})},
    {"net_social", items({NetSocial})},
    {"net_imposable", cumul(Cumul::NetImposable)},
    {"taux_impot",
     [](auto& stored) { return sumOfItems(stored, {IncomeTax}, Element::TauxSalarial); }},
    {"impot", items({IncomeTax})},
};

// Matricules are the line numbers, padded so that they sort in input order.
QString matriculeOf(const PayCase& payCase)
{
    return zeroPadded(payCase.employee, 8);
}

void check(bool succeeded, const QString& failure)
{
    if (!succeeded)
        throw RunError(failure);
}

void createStandardCompany(const QString& path, int month)
{
    check(createCompany(path, {.raison = "Contrôle de paie", .annee = 2026, .mois = Byte(month)}),
          "cannot create " + path);
    for (const auto load : {ChargePlanStandard, ChargeModelesStandard}) {
        const ResultatPlan plan = load(dossierDuPlanStandard());
        check(bool(plan), plan.erreur);
    }
}

// The rows of a month, and the employees who have their first one there.
struct Month {
    std::vector<PayCase> rows;
    std::vector<PayCase> hired;
};

Month monthOf(const PayCases& cases, int mois)
{
    Month month;
    for (const PayCase& row : cases.rows) {
        if (row.mois != mois)
            continue;
        month.rows.push_back(row);
        if (row.line == row.employee)
            month.hired.push_back(row);
    }
    return month;
}

double monthlyHours(const PayCase& payCase)
{
    return ArrondiDecimales(2, payCase.heures * MonthlyPerWeekly);
}

int modelOf(const PayCase& payCase)
{
    if (payCase.contrat == Contrat::Apprentissage)
        return ModeleApprenti;
    return payCase.cadre ? ModeleCadre : ModeleNonCadre;
}

void hire(const std::vector<PayCase>& cases)
{
    FileOwner owner;
    const BSEL_D_ChargeConstantesLocales plan(owner);
    Transaction transaction;
    for (const PayCase& payCase : cases) {
        constexpr std::array natures{"CDI", "CDD", "APPRENTI"};
        const Embauche embauche{.matricule = matriculeOf(payCase),
                                .nom = "Salarié",
                                .modele = modelOf(payCase),
                                .salaire = payCase.brut,
                                .horaire = monthlyHours(payCase),
                                .complete = [&](F_RENSSAL& fiche) {
                                    fiche.FP_Contrat_.Nature = natures[int(payCase.contrat)];
                                }};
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

bool enterCumul(ContexteEvaluation& payslip, int numero, double value)
{
    F_CUMSAL* cumul = cumulAModifier(payslip, numero);
    if (cumul)
        cumul->VB_.ElementCum = Operand::ofValue(value, Operand::Entered);
    return cumul;
}

bool enterBonus(ContexteEvaluation& payslip, double amount)
{
    F_BNSSAL* ligne = BSal_x_Free_rub_sal<F_BNSSAL>(*payslip.bulletin, Bonus);
    if (!ligne)
        return false;
    ligne->RB_Rub_.Element_MontantSal = Operand::ofValue(amount, Operand::Entered);
    return BSal_x_ecr_rub_sal(*payslip.bulletin, *ligne);
}

// What is of one month is entered every month: each closing resets it.
void enterMonth(const std::vector<PayCase>& cases)
{
    FileOwner owner;
    ContexteEvaluation payslip(owner);
    Transaction transaction;
    for (const PayCase& payCase : cases) {
        const bool asHired = payCase.line == payCase.employee;
        if (asHired && payCase.heuresSup == 0 && payCase.heuresComp == 0 && payCase.prime == 0)
            continue;
        readEmployee(owner, payCase);
        check(enterCumul(payslip, Cumul::SalaireMensuel, payCase.brut) &&
                  enterCumul(payslip, Cumul::HoraireContrat, monthlyHours(payCase)) &&
                  enterCumul(payslip, OvertimeAt25, payCase.heuresSup) &&
                  // more than the yearly quota gives, which the calculation would ask for
                  enterCumul(payslip, Cumul::ReposAcquis, payCase.heuresSup) &&
                  enterCumul(payslip, ExtraHours, payCase.heuresComp) &&
                  enterBonus(payslip, payCase.prime) &&
                  ecrire_Sal_0(owner.files(), payslip.salarie->SA_No_Salarie,
                               LireSal::Cumuls | LireSal::Bulletin),
              QString("line %1: the month cannot be entered").arg(payCase.line));
    }
    check(transaction.commit(), "the month cannot be stored");
}

void setHeadcount(int effectif)
{
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, QString("EFFECTIF"), 0);
    check(found(SCHERCHER(constantes, 1)), "the plan has no EFFECTIF");
    constantes->CT_Constante1 = Operand::ofValue(effectif);
    check(written(SMODIFIER(constantes)), "the headcount cannot be stored");
}

// A remark stops the run, unless the cases are those of a year: the minimum wage may have risen
// since.
int calculateStaff(const std::function<bool(const QString& matricule)>& wanted, bool ofMonths)
{
    FileOwner owner;
    ContexteLot lot;
    CalculParLot calcul(owner, lot, {.signalerNegatifs = false});
    for (const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1)) {
        if (!wanted(salarie.SA_Matricule))
            continue;
        const IssueCalcul issue = calcul.BCAL_G_CalculeSalarie();
        if (issue != IssueCalcul::Calcule && !(ofMonths && issue == IssueCalcul::AvecAnomalies))
            throw RunError(QString("line %1: the payslip cannot be calculated. %2")
                               .arg(salarie.SA_Matricule.text().toInt())
                               .arg(lot.anomalies.join(' ')));
    }
    return calcul.finish().calcules;
}

// Everybody, with the headcount of each one's company. Who has no row has that of the last.
void calculate(const std::vector<PayCase>& cases, int staff, bool ofMonths)
{
    std::map<int, std::set<QString>> sizes;
    for (const PayCase& payCase : cases)
        sizes[payCase.effectif].insert(matriculeOf(payCase));
    int calculated = 0;
    for (const auto& [effectif, matricules] : sizes) {
        setHeadcount(effectif);
        const bool isLast = effectif == sizes.rbegin()->first;
        const auto isHis = [&](const QString& matricule) {
            return matricules.contains(matricule) ||
                   (isLast && std::ranges::none_of(sizes, [&](const auto& size) {
                        return size.second.contains(matricule);
                    }));
        };
        calculated += calculateStaff(isHis, ofMonths);
    }
    check(calculated == staff, "the payslips cannot be stored");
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
        check(!essais.estPerime(salarie),
              QString("line %1: calculated again, the payslip has other amounts")
                  .arg(salarie.SA_Matricule.text().toInt()));
}

void closeMonth()
{
    check(closeMois().moisCloture, "the month cannot be closed");
}

void openMonth()
{
    check(bool(openNextMonth()), "the next month cannot be opened");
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

// The stored payslips of these rows, by their lines.
void readPayslips(const std::vector<PayCase>& cases, std::map<int, QString>& output)
{
    FileOwner owner;
    const ContexteEvaluation stored(owner);
    for (const PayCase& payCase : cases) {
        readEmployee(owner, payCase);
        QString row = payCase.labels.join(',');
        for (const Column& column : Columns)
            row += ',' + QString::number(ArrondiDecimales(2, column.figure(stored)) + 0.0, 'f', 2);
        output[payCase.line] = row;
    }
}

void print(const PayCases& cases, const std::map<int, QString>& output)
{
    QString header = cases.labels.join(',');
    for (const Column& column : Columns)
        header += QString(',') + column.name;
    std::puts(qPrintable(header));
    for (const auto& [line, row] : output)
        std::puts(qPrintable(row));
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
    const PayCases cases = readCases(arguments.front());
    const bool ofMonths = cases.labels.contains("mois");
    check(!ofMonths || months == 0, "--months is for a file whose rows name no month");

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

    createStandardCompany(path, cases.firstMonth);
    std::size_t staff = 0;
    const auto step = [&](const char* name, const std::function<void()>& work) {
        QElapsedTimer timer;
        timer.start();
        work();
        if (timing)
            std::fprintf(stderr, "%s: %.0f payslips/s\n", name,
                         double(staff) * 1e9 / double(timer.nsecsElapsed()));
    };

    std::map<int, QString> output;
    const int last = ofMonths ? cases.lastMonth : cases.firstMonth + std::max(months, 1) - 1;
    for (int mois = cases.firstMonth; mois <= last; ++mois) {
        Month month = monthOf(cases, ofMonths ? mois : cases.firstMonth);
        if (!ofMonths && mois > cases.firstMonth)
            month.hired.clear();
        hire(month.hired);
        staff += month.hired.size();
        enterMonth(month.rows);
        step("calculation", [&] { calculate(month.rows, int(staff), ofMonths); });
        // A closing empties the payslips, so they are read before it.
        if (ofMonths || mois == last) {
            closeCompany();
            check(openCompany(path), "cannot reopen " + path);
            readPayslips(month.rows, output);
        }
        if (mois == last)
            print(cases, output);
        if (months > 0 || (ofMonths && mois < last) || !pdfFolder.isEmpty())
            step("printing", [&] { issuePayslips(pdfFolder); });
        if (months > 0)
            step("checking", tryAgain);
        if (months > 0 || mois < last) {
            step("closing", closeMonth);
            step("opening", openMonth);
        }
    }
}

} // namespace

} // namespace ravo

int main(int argc, char** argv)
{
    const QTemporaryDir runtime; // or Qt complains, outside a desktop session
    if (qEnvironmentVariableIsEmpty("XDG_RUNTIME_DIR"))
        qputenv("XDG_RUNTIME_DIR", QFile::encodeName(runtime.path()));
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv); // the PDF files need fonts
    try {
        ravo::run(QCoreApplication::arguments().mid(1));
        return 0;
    } catch (const ravo::RunError& error) {
        std::fprintf(stderr, "payroll-run: %s\n", error.what());
        return 1;
    }
}
