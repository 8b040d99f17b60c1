// A company that comes from another program in July pays on as if it had always been here. One life
// is played twice: from January in one company, and from July in another, which gets the first half
// from workbooks. Then a part is left out, and the first calculation must name it.
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/categories.h"
#include "core/maintenance/installation/model_workbooks.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/periods/history_purge.h"
#include "core/payroll/periods/unsettled_nets.h"
#include "core/payroll/staff/employee_edit.h"
#include "core/platform/paths.h"
#include "core/printing/import/format_source.h"
#include "core/runtime/amounts.h"
#include "features/import/rules/import_run.h"
#include "support/import/workbooks.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

#include <QDir>
#include <QRegularExpression>
#include <gmock/gmock.h>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::HasSubstr;

constexpr int july = 7;
constexpr auto staffTitles =
    "Matricule;Nom;Prénom;Date de naissance;Date d'embauche;"
    "Modèle de bulletin;Salaire;Horaire mensuel;Taux d'impôt;"
    "Reste à prendre;Brut de l'année précédente;Congés acquis l'année précédente;"
    "Congés acquis cette année\n";
constexpr auto itemTitles = "Matricule;Date;Rubrique;Nombre;Base;Taux salarial;Montant salarial;"
                            "Taux patronal;Montant patronal;Plafond;Base de cotisation\n";
constexpr auto cumulTitles = "Matricule;Date;Constante;Valeur\n";
constexpr auto valueTitles = "Matricule;Élément;Rubrique ou constante;Valeur\n";

// Those that the guide names.
const QStringList cumulsToBring = {
    "BRUT",       "BRUT_CONGE", "NET_IMPOS", "NET_PAYER", "COT_SALAR", "COT_PATRON", "COUT_TOTAL",
    "PLAFOND_SA", "H_PERIODE",  "H_PAYEES",  "H_TRAVAIL", "JOURS_OUV", "H_SUP25"};

struct Person {
    const char* matricule;
    const char* name;
    double pay;
    const char* hired = "01/03/2021";
    double hours = 151.67;
};
constexpr Person people[] = {{"0001", "ROUX", 2200},
                             {"0002", "MERCIER", 2800},
                             {"0003", "BONNET", 5200},
                             {"0004", "PETIT", 2200, "01/02/2026"},
                             {"0005", "GARNIER", 2000},
                             {"0006", "LEROY", 2500, "01/03/2021", 169},
                             {"0007", "COLIN", 1300, "01/03/2021", 104}};

// Those of them who were ill in spring: what it took of their pay, and what was kept of that.
struct Illness {
    const char* matricule;
    int month;
    double hours, kept, allowances;
};
constexpr Illness illnesses[] = {{"0005", 4, 21, 272.7, 0}, // whole
                                 {"0005", 5, 140, 1387, 742},
                                 {"0005", 6, 154, 1916, 1060}, // all of June
                                 {"0006", 3, 80, 1000, 400},
                                 {"0007", 3, 48, 500, 200}};

QString number(double value)
{
    return QString::number(value, 'g', 12).replace('.', ',');
}

struct Workbooks {
    QString staff;
    QString items;
    QString cumuls;
    QString oldLeave = {}; // the price of days of older years
};

// In August: one has more than the ceiling.
constexpr const char* leavers[] = {"0001", "0003", "0004"};

// What somebody has been paid in a month, item by item and cumul by cumul.
using Pay = std::map<QString, double>;

class Takeover : public ::testing::Test {
protected:
    Takeover() { EXPECT_TRUE(installImportFormats()); }

    static QString staffRow(const Person& person, double left, double before, double earnedBefore,
                            double earned)
    {
        return QString("%1;%2;Anne;02/01/1984;%3;1;%4;%9;5;%5;%6;%7;%8\n")
            .arg(person.matricule, person.name, person.hired, number(person.pay), number(left),
                 number(before), number(earnedBefore), number(earned), number(person.hours));
    }

    // Half a year here, with leave, overtime, a bonus and unpaid hours.
    Workbooks firstHalf()
    {
        company.emplace(2026, 1);
        QString staff = staffTitles;
        for (const Person& person : people) {
            const bool wasThere = QString(person.hired).endsWith("2021");
            staff += wasThere ? staffRow(person, 10, person.pay * 12, 30, 17.5)
                              : staffRow(person, 0, 0, 0, 0);
        }
        importWorkbook("SALARIES", staff);
        for (int month = 1; month < july; ++month) {
            if (month == 2)
                enter("0002", [this] { company->enterCumul(90, 8); });
            if (month == 3)
                enter("0001", [this] { company->enter(310, Element::MontantSalarial, 900); });
            if (month == 2) // 20 days: an hour of absence costs more than one of the contract
                enter("0001", [this] { company->enterCumul(100, 70); });
            if (month == 4) { // commissions, which their later leave has too
                for (const char* seller : {"0002", "0003"})
                    enter(seller, [this] { company->enter(190, Element::MontantSalarial, 900); });
            }
            if (month == 5)
                enter("0001", [this] { company->enterCumul(Cumul::CongesPris, 6); });
            if (month == 3)
                enter("0007", [this] { company->enterCumul(92, 6); }); // additional hours
            for (const Illness& illness : illnesses) {
                if (illness.month == month)
                    enter(illness.matricule, [&] { fallIll(illness); });
            }
            company->runMonths(1);
        }
        return whatItBrings();
    }

    void fallIll(const Illness& illness)
    {
        constexpr int hoursOfStoppages = 101;
        company->enterCumul(hoursOfStoppages, illness.hours);
        company->enter(420, Element::MontantSalarial, illness.kept);
        company->enter(435, Element::MontantSalarial, illness.allowances);
    }

    void enter(const char* matricule, const std::function<void()>& type)
    {
        ASSERT_NE(company->select(matricule), 0);
        type();
        company->save();
    }

    // Without the lines of the open payslip.
    template <DictionaryRecord R>
    std::vector<R> closed(Day R::*date)
    {
        std::vector<R> lines = company->all<R>();
        std::erase_if(lines, [date](const R& line) { return line.*date == DateSansFin; });
        return lines;
    }

    Workbooks whatItBrings()
    {
        Workbooks books{staffTitles, itemTitles, cumulTitles, valueTitles};
        constexpr int priceOfOldLeave = 192;
        for (const Person& person : people) {
            company->select(person.matricule);
            const auto& conges = company->fiche().FP_Conges_;
            books.staff += staffRow(person, conges.ResteAPrendre, conges.CumulsBrutPrecedent,
                                    conges.AcquisPrecedent, conges.AcquisEnCours);
            if (const F_CUMSAL* price =
                    CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(company->files()), priceOfOldLeave))
                books.oldLeave += QString("%1;Cumul;CP_PRIX_AN;%2\n")
                                      .arg(person.matricule, number(price->VB_.ElementCum.value()));
        }
        const auto row = [](const auto& line, DayNumber date, int code,
                            std::initializer_list<double> values) {
            QString text = line.SA_Matricule.text().trimmed() + ';' + FormateDate(date) + ';' +
                           QString::number(code);
            for (const double value : values)
                text += ';' + number(value);
            return text + '\n';
        };
        for (const F_HBNS& line : closed<F_HBNS>(&F_HBNS::HB_Date))
            books.items += row(line, line.HB_Date, line.HB_Rubrique,
                               {line.HB_Nombre, line.HB_Base, line.HB_Taux, line.HB_Montant});
        for (const F_HCOT& line : closed<F_HCOT>(&F_HCOT::HC_Date))
            books.items += row(line, line.HC_Date, line.HC_Rubrique,
                               {line.HC_Nombre, line.HC_Base, line.HC_Taux_Salarial,
                                line.HC_Montant_Salarial, line.HC_Taux_Patronal,
                                line.HC_Montant_Patronal, line.HC_.Plafond, line.HC_.ValeurBase});
        DonneesDePaie plan;
        for (const F_HCUM& line : closed<F_HCUM>(&F_HCUM::HU_Date)) {
            const F_CST* cumul = plan.constanteDuCumul(line.HU_Constante);
            const QString code = cumul ? cumul->CT_Code.text().trimmed() : QString();
            if (cumulsToBring.contains(code))
                books.cumuls += line.SA_Matricule.text().trimmed() + ';' +
                                FormateDate(line.HU_Date) + ';' + code + ';' +
                                number(line.HU_ValeurCumul) + '\n';
        }
        return books;
    }

    // The rows of each employee's item or cumul, added up. The leave year has begun in June.
    static QString inOneLine(const QString& book)
    {
        constexpr int first = 3;
        QStringList rows = book.split('\n', Qt::SkipEmptyParts);
        const qsizetype columns = rows.first().count(';');
        QString text = rows.takeFirst() + ";Début du paiement\n";
        std::map<std::pair<QString, QString>, std::vector<double>> sums;
        for (const QString& row : rows) {
            const QStringList cells = row.split(';');
            if (cells[2] == "BRUT_CONGE" && cells[1] != "30/06/2026")
                continue;
            auto& sum = sums[{cells[0], cells[2]}];
            sum.resize(cells.size() - first);
            for (qsizetype i = first; i < cells.size(); ++i)
                sum[i - first] += QString(cells[i]).replace(',', '.').toDouble();
        }
        for (const auto& [key, values] : sums) {
            QString row = key.first + ";30/06/2026;" + key.second;
            for (const double value : values)
                row += ';' + number(value);
            text += row + QString(columns - row.count(';'), ';') + ";01/01/2026\n";
        }
        return text;
    }

    void startInJuly(const Workbooks& books)
    {
        company.reset();
        company.emplace(2026, july);
        if (!books.staff.isEmpty())
            importWorkbook("SALARIES", books.staff);
        if (!books.oldLeave.isEmpty())
            importWorkbook("VALEURS", books.oldLeave);
        if (!books.items.isEmpty())
            importWorkbook("HR", books.items);
        if (!books.cumuls.isEmpty())
            importWorkbook("HC", books.cumuls);
    }

    void startInJulyWithHimAlone()
    {
        startInJuly({});
        ASSERT_TRUE(embaucheSalarie(company->files(), {.matricule = "0001",
                                                       .nom = "ROUX",
                                                       .salaire = 2200,
                                                       .date = JourDepuisDate(1, 3, 2021),
                                                       .impot = 0}));
    }

    Pay payOf(const char* matricule)
    {
        company->select(matricule);
        Pay pay;
        Class_BulletinSalarie& payslip = Get_PBulletinSalarie(company->files());
        for (const F_BNSSAL* line : payslip.lignes<F_BNSSAL>())
            pay[QString("rubrique %1").arg(line->RB_Numero)] = company->value(line->RB_Numero);
        for (const F_COTSAL* line : payslip.lignes<F_COTSAL>()) {
            const int code = line->CB_Numero;
            pay[QString("cotisation %1").arg(code)] = company->value(code);
            pay[QString("cotisation patronale %1").arg(code)] =
                company->value(code, Element::MontantPatronal);
        }
        for (const int cumul : {Cumul::Brut, Cumul::NetAPayer, Cumul::NetImposable})
            pay[QString("cumul %1").arg(cumul)] = company->cumul(cumul);
        std::erase_if(pay, [](const auto& entry) { return entry.second == 0; });
        return pay;
    }

    static void raiseMinimumWage()
    {
        const auto constants = openFile<F_CST>();
        BSEL_D_PoseCleConstante(*constants, "SMIC", 0);
        EXPECT_TRUE(found(SCHERCHER(constants, 1)));
        constants->CT_Constante1.setValue(12.4);
        EXPECT_TRUE(written(SMODIFIER(constants)));
    }

    // July with leave, and August, in which the minimum wage rises and three leave.
    std::vector<Pay> secondHalf()
    {
        std::vector<Pay> pays;
        const auto payAll = [&] {
            company->calculateAndPrint();
            for (const Person& person : people)
                pays.push_back(payOf(person.matricule));
        };
        enter("0002", [this] { company->enterCumul(Cumul::CongesPris, 12); });
        remarks = company->remarksOfAll();
        payAll();
        EXPECT_TRUE(closeMois().moisCloture);
        EXPECT_TRUE(openNextMonth());
        raiseMinimumWage();
        for (const char* leaver : leavers) {
            company->select(leaver);
            SaisieSalarie saisie(company->owner());
            EXPECT_TRUE(saisie.load());
            saisie.changeDepart(JourDepuisDate(31, 8, 2026));
            EXPECT_TRUE(!saisie.prepare() && saisie.write());
        }
        payAll();
        return pays;
    }

    // A commission that the leavers get in January.
    std::vector<Pay> lateCommissions()
    {
        std::vector<Pay> pays;
        company->runMonths(5);
        for (const char* leaver : leavers) {
            enter(leaver, [this] {
                company->fiche().FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
                company->enter(305, Element::MontantSalarial, 100);
                EXPECT_TRUE(company->calculate());
            });
            pays.push_back(payOf(leaver));
        }
        return pays;
    }

    // What his papers say of each month, once August is closed.
    Pay papersOf(const char* matricule)
    {
        const DayNumber last = JourDepuisDate(31, 8, 2026);
        company->select(matricule);
        DossierSalarie dossier(*company->files().file<F_SAL>());
        AttestationChomage unemployment(dossier);
        unemployment.image.FA_.DernierJour = last;
        unemployment.compute(true);
        AttestationMaladie illness(dossier);
        illness.corrige({.dernierJour = last});
        illness.proposePeriodes();
        illness.compute(true);
        AttestationAccident accident(dossier);
        accident.corrige({.dernierJour = last});
        accident.proposeReference();
        accident.compute(true);
        Pay said{{"accident", accident.paie()},
                 {"leave", unemployment.image.FA_.Indem_CongesPayes}};
        int rank = 0;
        for (const auto& month : unemployment.image.FA_.Sal_12mois_) {
            const QString name = QString("month %1, ").arg(++rank);
            said[name + "hours"] = month.NbHeuresTrav;
            said[name + "days"] = month.NbJours;
            said[name + "gross"] = month.SalaireBrut;
        }
        rank = 0;
        for (const auto& month : illness.image.FM_.AM_) {
            const QString name = QString("illness %1, ").arg(++rank);
            said[name + "gross"] = month.MontantSoumis;
            said[name + "hours"] = month.NbHReelles;
            said[name + "restored"] = month.SalBrutRetabli;
        }
        return said;
    }

    QString firstRemarks() { return company->remarksOfAll(); }

    std::optional<MonthCompany> company;
    RecordedInteraction user;
    QString remarks;
};

TEST_F(Takeover, PaysOnAsIfTheCompanyHadAlwaysBeenHere)
{
    const Workbooks books = firstHalf();
    std::vector<Pay> here = secondHalf();
    EXPECT_GT(here[std::size(people)]["rubrique 520"], 0) << "the leaver is paid his leave";
    const std::vector<Pay> later = lateCommissions();
    // The days of a whole year may be left out.
    Workbooks brief = books;
    brief.staff.replace(";30;", ";;");
    ASSERT_NE(brief.staff, books.staff);
    for (const Workbooks& each : {books, brief}) {
        startInJuly(each);
        EXPECT_EQ(secondHalf(), here);
        EXPECT_EQ(remarks, "") << "nothing is missing";
        EXPECT_EQ(lateCommissions(), later);
    }
}

// One line for the six months, of which only June is in the new year of leave.
TEST_F(Takeover, TakesTheMonthsInOneLine)
{
    Workbooks books = firstHalf();
    const std::vector<Pay> here = secondHalf();
    books.items = inOneLine(books.items);
    books.cumuls = inOneLine(books.cumuls);
    startInJuly(books);
    EXPECT_EQ(secondHalf(), here);
    EXPECT_EQ(remarks, "");
}

// Its hours tell how many months it pays. When these come apart after all, it is one of them.
TEST_F(Takeover, DatesALineWithoutItsFirstDay)
{
    const Workbooks books = firstHalf();
    Workbooks undated = books;
    for (QString* book : {&undated.items, &undated.cumuls})
        *book = inOneLine(*book).remove(QRegularExpression(";(Début du paiement|01/01/2026)\\b"));
    const auto firstDays = [this] {
        std::map<QString, QStringList> days;
        for (const F_HAFF& payslip : records(openFile<F_HAFF>(), 1)) {
            if (payslip.HA_Date != DateSansFin)
                days[payslip.SA_Matricule.text().trimmed()]
                    << FormateDate(payslip.HA_DebutPaiement);
        }
        return days;
    };
    startInJuly({books.staff, undated.items, {}, books.oldLeave});
    EXPECT_THAT(importWorkbook("HC", undated.cumuls).toStdString(),
                HasSubstr("est celle de 6 mois : elle compte depuis le 01/01/2026"));
    EXPECT_EQ(firstDays()["0001"], QStringList("01/01/2026"));
    EXPECT_EQ(firstDays()["0004"], QStringList("01/02/2026"));
    importWorkbook("HR", books.items);
    importWorkbook("HC", books.cumuls);
    EXPECT_EQ(firstDays()["0001"].size(), 6);
    EXPECT_EQ(firstDays()["0001"].back(), "01/06/2026");
}

// Whatever the former workbook dated the same days.
TEST_F(Takeover, ACorrectedWorkbookTakesThePlaceOfTheOneBefore)
{
    const Workbooks books = firstHalf();
    const std::vector<Pay> here = secondHalf();
    Workbooks misdated = books, whole = books;
    for (QString* book : {&misdated.items, &misdated.cumuls})
        book->replace(QRegularExpression("(28|30|31)/0"), "27/0");
    for (QString* book : {&whole.items, &whole.cumuls})
        *book = inOneLine(*book);
    for (const Workbooks& former : {misdated, whole}) {
        startInJuly(former);
        importWorkbook("HR", books.items);
        const QString report = importWorkbook("HC", books.cumuls);
        EXPECT_EQ(report.contains("remplace la paie"), former.items == misdated.items);
        // The month whose date stays may have had others.
        EXPECT_EQ(report.contains("H_SUP25 (30/06/2026)"), former.items == whole.items)
            << report.toStdString();
        EXPECT_EQ(secondHalf(), here);
        EXPECT_EQ(remarks, "");
    }
}

// One line for the six months takes nothing from them but what it gives.
TEST_F(Takeover, WhatWasForgottenCompletesTheMonths)
{
    Workbooks books = firstHalf();
    const std::vector<Pay> here = secondHalf();
    QString forgotten = cumulTitles;
    QStringList rows = books.cumuls.split('\n', Qt::SkipEmptyParts);
    for (const QString& row : rows.filter(";BRUT_CONGE;"))
        forgotten += row + '\n';
    rows.removeIf([](const QString& row) { return row.contains(";BRUT_CONGE;"); });
    books.cumuls = rows.join('\n') + '\n';
    startInJuly(books);
    importWorkbook("HC", inOneLine(forgotten));
    EXPECT_EQ(secondHalf(), here);
    EXPECT_EQ(remarks, "");
}

TEST_F(Takeover, WhatWasClosedHereIsNotTakenOverAgain)
{
    const Workbooks books = firstHalf();
    startInJuly({books.staff, {}, {}});
    const std::vector<Pay> paid = secondHalf();
    EXPECT_TRUE(closeMois().moisCloture);
    EXPECT_TRUE(openNextMonth());
    const auto left = [this] {
        company->select("0002");
        return company->fiche().FP_Conges_.ResteAPrendre.get();
    };
    const double before = left();
    EXPECT_THAT(
        importWorkbook("SALARIES", QString(books.staff).replace(";5;", ";6;")).toStdString(),
        HasSubstr("Reste à prendre " + formatAmount(before).toStdString()));
    EXPECT_EQ(left(), before);
    EXPECT_THAT(importWorkbook("S4", "Matricule;Reste à prendre\n0002;25\n").toStdString(),
                HasSubstr("Reste à prendre " + formatAmount(before).toStdString()));
    EXPECT_EQ(left(), 25);
    EXPECT_THAT(
        importWorkbook("CL", "Matricule;Compteur;Reste à prendre\n0002;1;8\n").toStdString(),
        Not(HasSubstr("compteur")));
    EXPECT_THAT(
        importWorkbook("CL", "Matricule;Compteur;Reste à prendre\n0002;1;9\n").toStdString(),
        HasSubstr("compteur"));

    importWorkbook(
        "HR", QString(itemTitles) + "0002;31/07/2026;100;;;;9999\n0002;20/08/2026;100;;;;9999\n",
        " 2 refusée");
    // Only who has left was paid for the last time without it. The tax owes him nothing.
    EXPECT_THAT(importWorkbook("HR", QString(itemTitles) + "0001;30/06/2026;8700;;1700;5;85\n")
                    .toStdString(),
                Not(HasSubstr("Son dernier bulletin est clôturé")));
    for (const bool first : {true, false}) {
        const QString report = importWorkbook("HR", books.items);
        EXPECT_EQ(report.contains("Son dernier bulletin est clôturé"), first);
        EXPECT_EQ(report.contains("Salariés : 0001, 0003, 0004"), first) << report.toStdString();
    }
}

// A printed payslip has no line without an amount, as the second slice of most people's pay is.
TEST_F(Takeover, TakesThePayslipsAsTheyWerePrinted)
{
    Workbooks books = firstHalf();
    const std::vector<Pay> here = secondHalf();
    QStringList rows = books.items.split('\n');
    const auto removed = erase_if(rows, [](const QString& row) {
        const QStringList cells = row.split(';');
        return cells.size() > 8 && cells[6] == "0" && cells[8] == "0";
    });
    EXPECT_GT(removed, 0);
    books.items = rows.join('\n');
    startInJuly(books);
    EXPECT_EQ(secondHalf(), here);

    // The ceiling that such items take from the others is corrected with them.
    Workbooks misread = books;
    misread.items.replace(";4005;", ";1373,11;");
    ASSERT_NE(misread.items, books.items);
    startInJuly(misread);
    importWorkbook("HR", books.items);
    EXPECT_EQ(secondHalf(), here);
}

// Programs print the hours of an illness in their own ways. Its lines tell what it left of his pay.
TEST_F(Takeover, TheHoursOfAnIllnessFollowFromItsLines)
{
    const Workbooks books = firstHalf();
    const std::vector<Pay> here = secondHalf();
    const auto rewrite = [](QString& book, const std::function<void(QStringList&)>& change) {
        QStringList rows = book.split('\n', Qt::SkipEmptyParts);
        for (QString& row : rows) {
            QStringList cells = row.split(';');
            if (std::ranges::any_of(illnesses, [&](const Illness& illness) {
                    return cells[0] == illness.matricule &&
                           cells[1].mid(3, 2).toInt() == illness.month;
                }))
                change(cells);
            row = cells.join(';');
        }
        rows.removeAll(QString());
        book = rows.join('\n') + '\n';
    };
    const std::map<const char*, std::function<void(Workbooks&)>> customs{
        {"none, or those he worked",
         [&](Workbooks& printed) {
             rewrite(printed.cumuls, [](QStringList& cells) {
                 if (cells[2] == "H_PAYEES" && cells[3] == "0")
                     cells.clear();
             });
         }},
        {"those of the contract",
         [&](Workbooks& printed) {
             rewrite(printed.cumuls, [](QStringList& cells) {
                 if (cells[2] == "H_PAYEES")
                     cells[3] = cells[0] == "0006" ? "169" : cells[0] == "0007" ? "104" : "151,67";
             });
         }},
        {"a salary without them",
         [&](Workbooks& printed) {
             std::map<QString, double> withheld;
             rewrite(printed.items, [&](QStringList& cells) {
                 if (cells[2] == "410") {
                     withheld[cells[0] + cells[1]] = QString(cells[6]).replace(',', '.').toDouble();
                     cells.clear();
                 }
             });
             rewrite(printed.items, [&](QStringList& cells) {
                 if (cells[2] == "100")
                     cells[6] = number(QString(cells[6]).replace(',', '.').toDouble() -
                                       withheld[cells[0] + cells[1]]);
             });
         }},
        {"withheld with a minus", [&](Workbooks& printed) {
             rewrite(printed.items, [](QStringList& cells) {
                 if (cells[2] == "410" || cells[2] == "435")
                     cells[6].prepend('-');
             });
         }}};
    for (const auto& [custom, print] : customs) {
        SCOPED_TRACE(custom);
        Workbooks printed = books;
        print(printed);
        startInJuly(printed);
        EXPECT_EQ(secondHalf(), here);
        EXPECT_EQ(remarks, "");
    }
}

// Not every payslip prints all that the guide asks for.
TEST_F(Takeover, WhatIsLeftOutIsNamedOrChangesNothing)
{
    const Workbooks books = firstHalf();
    const std::vector<Pay> here = secondHalf();
    const auto without = [](QString book, const std::function<bool(QStringList&)>& isLeftOut) {
        QStringList kept;
        for (const QString& row : book.split('\n', Qt::SkipEmptyParts)) {
            QStringList cells = row.split(';');
            if (kept.isEmpty() || !isLeftOut(cells))
                kept << cells.join(';');
        }
        return kept.join('\n') + '\n';
    };
    const auto expectSamePay = [&](const QString& leftOut, const Workbooks& printed) {
        startInJuly(printed);
        const std::vector<Pay> pays = secondHalf();
        if (!remarks.isEmpty())
            return;
        for (std::size_t i = 0; i < here.size(); ++i) {
            for (const auto& [what, value] : here[i])
                EXPECT_NEAR(pays[i].contains(what) ? pays[i].at(what) : 0, value, 0.02)
                    << "without " << leftOut.toStdString() << ": " << what.toStdString() << " of "
                    << people[i % std::size(people)].matricule;
        }
    };
    for (const char* cumul : {"H_PERIODE", "H_TRAVAIL", "JOURS_OUV"}) {
        Workbooks printed = books;
        printed.cumuls = without(books.cumuls, [&](QStringList& row) { return row[2] == cumul; });
        expectSamePay(cumul, printed);
    }

    // Its gross pay tells that a line is missing, and the import says which month's.
    for (const char* item : {"100", "190", "220", "400", "410", "420", "435"}) {
        startInJuly(books);
        const QString report = importWorkbook(
            "HR", without(books.items, [&](QStringList& row) { return row[2] == item; }));
        EXPECT_FALSE(report.contains("n'ont pas le montant de son BRUT")) << "completed";
        startInJuly({books.staff, {}, books.cumuls, {}});
        EXPECT_THAT(importWorkbook("HR", without(books.items,
                                                 [&](QStringList& row) { return row[2] == item; }))
                        .toStdString(),
                    HasSubstr("n'ont pas le montant de son BRUT"))
            << item;
    }
}

TEST_F(Takeover, PapersSayTheSameOfTheFormerMonths)
{
    const auto papers = [this] {
        secondHalf();
        EXPECT_TRUE(closeMois().moisCloture);
        std::map<QString, Pay> said;
        for (const Person& person : people)
            said[person.matricule] = papersOf(person.matricule);
        return said;
    };
    const Workbooks books = firstHalf();
    const std::map<QString, Pay> here = papers();
    startInJuly(books);
    const std::map<QString, Pay> taken = papers();
    for (const auto& [matricule, said] : here) {
        const bool wasIll = std::ranges::any_of(
            illnesses, [&](const Illness& illness) { return illness.matricule == matricule; });
        for (const auto& [what, value] : said) {
            // Its payslip printed other hours than those of the days that he worked.
            if (wasIll && !what.endsWith("gross"))
                continue;
            EXPECT_NEAR(taken.at(matricule).at(what), value, 0.005)
                << matricule.toStdString() << ' ' << what.toStdString();
        }
    }
}

TEST_F(Takeover, OwesNothingOfWhatTheFormerProgramPaid)
{
    startInJuly(firstHalf());
    DonneesDePaie plan;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1))
        EXPECT_EQ(
            resteARegler(plan, salarie.SA_No_Salarie, periodOfMonths(6, 2026, 1), SansNote::Verse),
            0);
}

TEST_F(Takeover, NamesTheStepThatWasLeftOut)
{
    const Workbooks whole = firstHalf();
    startInJuly({whole.staff, {}, {}, {}});
    EXPECT_THAT(importWorkbook("HR", whole.items).toStdString(), Not(HasSubstr("mportez-les")))
        << "the cumuls are the next step";
    struct Oubli {
        const char* remark;
        std::function<void(Workbooks&)> leaveOut;
    };
    const auto keepRows = [](QString& book, const std::function<bool(const QString&)>& kept) {
        QStringList rows = book.split('\n');
        erase_if(rows, [&](const QString& row) { return row != rows.first() && !kept(row); });
        book = rows.join('\n') + '\n';
    };
    const Oubli oublis[] = {
        {"ses congés restants",
         [&](Workbooks& books) {
             books.staff = staffTitles;
             for (const Person& person : people)
                 books.staff += staffRow(person, 0, 0, 0, 0);
         }},
        {"sa paie depuis le 01/02/2026", [](Workbooks& b) { b.items = b.cumuls = QString(); }},
        {"des cumuls et pas de rubriques", [](Workbooks& b) { b.items.clear(); }},
        {"pas ces cumuls : BRUT, H_PAYEES", [](Workbooks& b) { b.cumuls.clear(); }},
        {"n'en a aucune",
         [&](Workbooks& b) {
             keepRows(b.items, [](const QString& row) {
                 return !row.contains(";7600;") && !row.contains(";7610;");
             });
         }},
        {"n'a que la part de l'URSSAF",
         [&](Workbooks& b) {
             keepRows(b.items, [](const QString& row) { return !row.contains(";7610;"); });
         }},
        {"sur toute l'année : 5200",
         [&](Workbooks& b) {
             keepRows(b.items, [](const QString& row) { return !row.contains(";5200;"); });
         }},
        {"ne comptent pas ses heures supplémentaires",
         [](Workbooks& b) { b.cumuls.replace("H_PAYEES;159,67", "H_PAYEES;151,67"); }},
        {"donnez un signe moins",
         [](Workbooks& b) {
             QStringList rows = b.items.split('\n');
             for (QString& row : rows) {
                 if (row.contains(";7600;") || row.contains(";7610;"))
                     row.remove('-');
             }
             b.items = rows.join('\n');
         }},
        {"n'est reprise pour avril 2026",
         [&](Workbooks& b) {
             for (QString* book : {&b.items, &b.cumuls})
                 keepRows(*book, [](const QString& row) { return !row.contains("30/04/2026"); });
         }},
        {"gagné depuis le 01/06/2026 seulement",
         [](Workbooks& b) {
             b.items = inOneLine(b.items);
             b.cumuls = inOneLine(b.cumuls).replace(QRegularExpression("BRUT_CONGE;[\\d,]+"),
                                                    "BRUT_CONGE;13200");
         }},
        {"dans le mois ouvert", [](Workbooks& b) { b.cumuls.replace("30/06/2026", "31/07/2026"); }},
    };
    for (const auto& [remark, leaveOut] : oublis) {
        SCOPED_TRACE(remark);
        Workbooks books = whole;
        leaveOut(books);
        startInJuly(books);
        EXPECT_THAT(firstRemarks().toStdString(), HasSubstr(remark));
        if (!QString(remark).contains("avril"))
            continue;
        company->select("0001");
        DossierSalarie dossier(*company->files().file<F_SAL>());
        AttestationChomage unemployment(dossier);
        unemployment.image.FA_.DernierJour = JourDepuisDate(15, 7, 2026);
        unemployment.compute(true);
        EXPECT_EQ(unemployment.incompletAvant(), JourDepuisDate(1, 5, 2026)) << "April is empty";
        unemployment.image.FA_.Sal_12mois_[9] = {.PeriodeDebut = JourDepuisDate(1, 4, 2026),
                                                 .PeriodeFin = JourDepuisDate(30, 4, 2026),
                                                 .SalaireBrut = 2200};
        unemployment.compute(false);
        EXPECT_EQ(unemployment.incompletAvant(), JourDepuisDate(1, 1, 2026));
    }
}

// 39 hours a week: six months have 1014, of which 103.98 are overtime.
TEST_F(Takeover, TheOvertimeOfAContractIsAmongItsHours)
{
    const auto remarksWith = [this](const char* overtime) {
        const QString line = "0001;30/06/2026;";
        QString cumuls = cumulTitles;
        for (const QString& cumul : {QString("BRUT;18600"), QString("H_PERIODE;1014"),
                                     QString("H_PAYEES;1014"), QString("H_SUP25;") + overtime})
            cumuls += line + cumul + '\n';
        startInJuly({.staff = QString(staffTitles) + "0001;ROUX;Anne;02/01/1984;01/03/2021;1;3100;"
                                                     "169;5;10;37200;30;2,5\n",
                     .items = QString(itemTitles) + line + "100;;;;18600;;;;\n" + line +
                              "2210;;18600;0,4;74,4;2,11;392,46;24030;18600\n",
                     .cumuls = cumuls});
        return firstRemarks().toStdString();
    };
    constexpr auto forgotten = "ne comptent pas ses heures supplémentaires";
    EXPECT_THAT(remarksWith("103,98"), Not(HasSubstr(forgotten)));
    EXPECT_THAT(remarksWith("111,98"), HasSubstr(forgotten));
}

// So do most programs print it. His nights are a part of the whole salary, which a day of leave
// has.
TEST_F(Takeover, TheOvertimeOfAContractMayHaveLinesOfItsOwn)
{
    const auto leaveWith = [this](const QStringList& salary) {
        QString items = itemTitles;
        for (const char* date : {"30/04/2026", "31/05/2026", "30/06/2026"}) {
            for (const QString& line : salary + QStringList{"308;;;;306,36"})
                items += QString("0001;%1;%2\n").arg(date, line);
        }
        startInJuly({.staff = QString(staffTitles) + "0001;ROUX;Anne;02/01/1984;01/03/2021;1;2950;"
                                                     "169;5;10;3000;30;2,5\n",
                     .items = items,
                     .cumuls = {}});
        enter("0001", [this] {
            company->enterCumul(Cumul::CongesPris, 6);
            EXPECT_TRUE(company->calculate());
        });
        return company->value(510);
    };
    const double together = leaveWith({"100;;;;2950"});
    EXPECT_NEAR(together, 6 * (2950 + 306.36) / 26, 0.02);
    EXPECT_NEAR(leaveWith({"100;;;;2581,31", "200;17,33;;;368,69"}), together, 0.02);
    // Three hours more in each month are what he would have worked, too.
    EXPECT_NEAR(leaveWith({"100;;;;2581,31", "200;20,33;;;432,52"}),
                together + 6 * (432.52 - 368.69) / 26, 0.02);
    EXPECT_NEAR(leaveWith({"100;;;;2950", "200;3;;;63,83"}), together + 6 * 63.83 / 26, 0.02);
}

TEST_F(Takeover, APastBeforeTheHiringIsNamedAsItComes)
{
    Workbooks books = firstHalf();
    startInJuly(books);
    const QString report =
        importWorkbook("HC", QString(cumulTitles) + "0004;31/01/2026;BRUT;2200\n");
    EXPECT_THAT(report.toStdString(), HasSubstr("du 31/01/2026 précède son embauche (01/02/2026)"));
    EXPECT_THAT(importWorkbook("HC", books.cumuls).toStdString(), Not(HasSubstr("embauche")));
    // He had been here before, all the time since or for a season that counts as so many months.
    for (const DayNumber since : {JourDepuisDate(2, 6, 2017), JourDepuisDate(1, 10, 2025)}) {
        edited([=](SaisieSalarie& saisie) { saisie.fiche.FP_Societe_.DateAnciennete = since; })(
            "0004");
        EXPECT_THAT(importWorkbook("HC", QString(cumulTitles) + "0004;30/09/2025;BRUT;2200\n")
                        .toStdString(),
                    Not(HasSubstr("embauche")));
    }
}

// What he earned last year, and since when he is known, are all that the guide asks of a season.
TEST_F(Takeover, AFormerSeasonWasNotPaidOutsideHisContract)
{
    company.emplace(2026, 1);
    importWorkbook("SALARIES", staffTitles + staffRow(people[0], 10, 26400, 30, 17.5));
    company->runMonths(1);
    importWorkbook("SALARIES", "Matricule;Nom;Date d'embauche;Fin du contrat;Nature du contrat;"
                               "Modèle de bulletin;Salaire;Date d'ancienneté\n"
                               "0009;MERLE;02/02/2026;30/10/2026;SAISON;1;1930;01/07/2025\n");
    QString earned = cumulTitles;
    for (const char* month : {"31/10/2025", "30/11/2025", "31/12/2025"})
        earned += QString("0009;%1;BRUT;1880\n").arg(month);
    importWorkbook("HC", earned);
    EXPECT_EQ(firstRemarks(), "");
}

// The former program paid the months that they follow, in full.
TEST_F(Takeover, ARaiseSinceThenChangesNoDailyAllowances)
{
    constexpr int kept = 420, allowances = 430, net = 8200;
    startInJuly(firstHalf());
    double before = 0;
    for (const double salary : {2200., 2420.}) {
        salaryIs(salary)("0001");
        if (salary == 2200) {
            isAbsent("0001", "0110", {JourDepuisDate(9, 7, 2026), JourDepuisDate(31, 7, 2026)},
                     std::nullopt);
            enterPayslip("0001", [=](BulletinEnSaisie& payslip) {
                for (const int item : {kept, allowances, net})
                    EXPECT_TRUE(payslip.addRubrique(itemOf(item)));
            });
        }
        company->calculateAll();
        company->select("0001");
        if (salary == 2200)
            before = company->value(allowances);
        EXPECT_GE(before, 20 * 36.16) << "3 x 2200 / 91.25 / 2 a day, and her overtime";
        EXPECT_EQ(company->value(allowances), before);
    }
}

// Leave and the end of a fixed-term contract are worth a tenth of a gross that last year paid.
TEST_F(Takeover, EvenJanuaryNeedsWhatLastYearHasEarned)
{
    company.emplace(2026, 1);
    importWorkbook("SALARIES",
                   "Matricule;Nom;Date d'embauche;Date de départ;Motif de départ;Nature du contrat;"
                   "Modèle de bulletin;Salaire;Congés acquis cette année\n"
                   "0001;ROUX;01/10/2025;31/01/2026;FIN;CDD;1;2000;7,5\n");
    EXPECT_THAT(firstRemarks().toStdString(), HasSubstr("le brut depuis le 01/10/2025"));
    QString earned = cumulTitles;
    for (const char* month : {"31/10/2025", "30/11/2025", "31/12/2025"})
        earned += QString("0001;%1;BRUT;2000\n0001;%1;BRUT_CONGE;2000\n").arg(month);
    importWorkbook("HC", earned);
    EXPECT_EQ(firstRemarks(), "");
    Pay pay = payOf("0001");
    EXPECT_EQ(pay["rubrique 610"], 800);
    EXPECT_EQ(pay["rubrique 520"], 880);

    // An apprentice has no such indemnity.
    company.reset();
    company.emplace(2026, 1);
    importWorkbook("SALARIES",
                   "Matricule;Nom;Date d'embauche;Nature du contrat;Modèle de bulletin;Salaire;"
                   "Congés acquis cette année\n0001;ROUX;01/09/2024;APPRENTI;3;1200;17,5\n");
    importWorkbook("HC", QString(cumulTitles) + "0001;31/12/2025;BRUT;8400\n"
                                                "0001;31/12/2025;BRUT_CONGE;8400\n");
    EXPECT_EQ(firstRemarks(), "");

    company.reset();
    company.emplace(2026, 3);
    importWorkbook("SALARIES", staffTitles + staffRow(people[0], 10, 26400, 30, 22.5));
    importWorkbook("HR", QString(itemTitles) + "0001;28/02/2026;100;;;;4400\n");
    importWorkbook("HC", QString(cumulTitles) + "0001;28/02/2026;BRUT;4400\n"
                                                "0001;28/02/2026;BRUT_CONGE;4400\n");
    EXPECT_THAT(firstRemarks().toStdString(), HasSubstr("le brut depuis le 01/06/2025"));
    importWorkbook("HC", QString(cumulTitles) + "0001;28/02/2026;BRUT_CONGE;6000\n");
    EXPECT_THAT(firstRemarks().toStdString(), Not(HasSubstr("le brut depuis")));
    // His leave is then paid, and is more gross pay than has earned any.
    leavesOn(JourDepuisDate(13, 3, 2026))("0001");
    closesAloneOn("0001", 0);
    EXPECT_THAT(firstRemarks().toStdString(), Not(HasSubstr("le brut depuis")));
}

// Leave counts a stoppage as work (article L3141-5).
TEST_F(Takeover, TheGrossPayForLeaveHasTheSalaryOfAStoppage)
{
    company.emplace(2026, 4);
    importWorkbook("SALARIES", staffTitles + staffRow(people[0], 10, 26400, 30, 25));
    const QString month = "0001;%1/2026;%2;%3\n";
    const auto brings = [&](const char* forLeave) {
        QString cumuls = cumulTitles;
        for (const char* day : {"31/01", "28/02", "31/03"}) {
            const bool isWhole = day != QString("31/03");
            cumuls += month.arg(day, "BRUT", isWhole ? "2200" : "500") +
                      month.arg(day, "BRUT_CONGE", isWhole ? "2200" : forLeave);
        }
        importWorkbook("HC", cumuls);
        return firstRemarks().toStdString();
    };
    const auto isForgotten = HasSubstr("Son BRUT_CONGE repris de mars 2026 ne compte pas");
    EXPECT_THAT(brings("500"), Not(isForgotten)) << "he may have been on leave without pay";
    importWorkbook("AT", "Matricule;Nature;Du;Au;Nombre\n0001;0130;09/03/2026;28/06/2026;\n");
    EXPECT_THAT(brings("500"), isForgotten);
    EXPECT_THAT(brings("2200"), Not(isForgotten));
}

// A bonus of last year counts too (article R1234-4).
TEST_F(Takeover, ADismissalNamesTheMonthsThatItsIndemnityLacks)
{
    company.emplace(2026, 1);
    importWorkbook("SALARIES",
                   "Matricule;Nom;Date d'embauche;Date de départ;Motif de départ;"
                   "Modèle de bulletin;Salaire;Reste à prendre;Congés acquis cette année;"
                   "Brut depuis le 1er juin\n"
                   "0001;ROUX;01/03/2019;28/02/2026;LIC;1;2000;10;17,5;14000\n");
    company->runMonths(1);
    const auto due = [](const char* amount) {
        return HasSubstr(QString("la loi donne au moins %1").arg(amount).toStdString());
    };
    const auto lacks = [](const char* from) {
        return HasSubstr(QString("Il manque sa paie du %1 au 31/12/2025").arg(from).toStdString());
    };
    EXPECT_THAT(firstRemarks().toStdString(), AllOf(due("3 500,00"), lacks("01/02/2025")));
    const QString titles = "Matricule;Date;Début du paiement;Constante;Valeur\n";
    importWorkbook("HC", titles + "0001;30/11/2025;01/02/2025;BRUT;20000\n");
    EXPECT_THAT(firstRemarks().toStdString(), AllOf(due("3 500,00"), lacks("01/12/2025")));
    importWorkbook("HC", titles + "0001;31/12/2025;01/12/2025;BRUT;5000\n");
    EXPECT_THAT(firstRemarks().toStdString(), AllOf(due("3 937,50"), Not(HasSubstr("Il manque"))));
}

// It comes with the staff list, with its months, or with both, in any order.
TEST_F(Takeover, TheGrossPayThatLeaveHasEarnedIsCountedOnce)
{
    QString months = cumulTitles;
    for (const char* month : {"31/10/2025", "30/11/2025", "31/12/2025"})
        months += QString("0001;%1;BRUT;2000\n0001;%1;BRUT_CONGE;2000\n").arg(month);
    const QString titles = "Matricule;Nom;Date d'embauche;Modèle de bulletin;Salaire;"
                           "Congés acquis cette année";
    const auto staff = [&](const QString& title, const QString& gross) {
        return importWorkbook("SALARIES",
                              titles + title + "\n0001;ROUX;01/10/2025;1;2000;7,5" + gross + '\n');
    };
    const auto withTotal = [&] { return staff(";Brut depuis le 1er juin", ";6000"); };
    const auto withMonths = [&] { return importWorkbook("HC", months); };
    const std::vector<std::vector<std::function<QString()>>> roads{
        {withTotal},
        {withTotal, withMonths},
        {withTotal, withMonths, withMonths},
        {[&] { return staff("", ""); }, withMonths, withTotal}};
    for (const auto& road : roads) {
        company.reset();
        company.emplace(2026, 1);
        const QString said = road.front()();
        EXPECT_EQ(said.contains("le brut depuis le 01/10/2025"), &road == &roads.back());
        for (const auto& step : road | std::views::drop(1))
            step();
        EXPECT_EQ(firstRemarks(), "");
        company->select("0001");
        const F_CUMSAL* gross =
            CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(company->files()), Cumul::BrutConges);
        ASSERT_TRUE(gross);
        EXPECT_EQ(gross->VB_.ValeurCum_.Annee, 6000) << road.size();
    }
}

TEST_F(Takeover, AnApprenticeHasHisContractByItsShortNameOrByHisModel)
{
    company.emplace(2026, 1);
    importWorkbook("SALARIES",
                   "Matricule;Nom;Date d'embauche;Nature du contrat;Modèle de bulletin;Salaire\n"
                   "0001;ROUX;01/01/2026;Apprentissage;1;1200\n0002;BLIN;01/01/2026;;3;1200\n"
                   "0003;FAUR;01/01/2026;;1;2000\n0004;LUNE;01/01/2026;PRO;3;1200\n");
    QStringList natures;
    for (const F_RENSSAL& fiche : records(openFile<F_RENSSAL>(), 1))
        natures << fiche.FP_Contrat_.Nature.text().trimmed();
    EXPECT_EQ(natures, QStringList({"APPRENTI", "APPRENTI", "CDI", "PRO"}));
}

// The car that he keeps on leave was in the gross pay of the former months too.
TEST_F(Takeover, ADayOfLeaveDoesNotPayTheCarOfTheFormerMonths)
{
    company.emplace(2026, 6);
    importWorkbook("SALARIES", staffTitles + staffRow(people[0], 30, 30000, 30, 0));
    importWorkbook("HC", "Matricule;Date;Constante;Valeur;Début du paiement\n"
                         "0001;31/05/2026;BRUT;30000;01/06/2025\n"
                         "0001;31/05/2026;BRUT_CONGE;30000;01/06/2025\n");
    enter("0001", [this] {
        company->enter(600, Element::MontantSalarial, 300);
        company->enterCumul(Cumul::CongesPris, 6);
    });
    firstRemarks(); // calculates
    EXPECT_EQ(payOf("0001")["rubrique 510"], 6 * (30000 - 12 * 300) / 300.);
}

// So it was in the months of which a payslip is on file, with its car, but not the gross pay of
// leave: that of a year that is over is in his record.
TEST_F(Takeover, ADayOfLeaveCountsTheCarOfTheFormerMonthsOnce)
{
    // The oldest may have the lines of their pay alone.
    const struct {
        int first, firstWhole;
    } roads[] = {{1, 1}, {1, 4}, {4, 4}, {6, 6}, {10, 10}};
    for (const auto& [first, firstWhole] : roads) {
        company.reset();
        company.emplace(2026, 10);
        importWorkbook("SALARIES", staffTitles + staffRow(people[0], 30, 36000, 30, 10));
        QString items = itemTitles, cumuls = cumulTitles;
        for (int month = first; month < 10; ++month) {
            const QString date = FormateDate(DonneFinDeMois(JourDepuisDate(1, month, 2026)));
            items += QString("0001;%1;100;;;;2700\n0001;%1;600;;;;300\n").arg(date);
            if (month >= firstWhole)
                items += QString("0001;%1;2210;;3000;;;;;3000;3000\n").arg(date);
            cumuls += QString("0001;%1;BRUT;3000\n").arg(date);
            if (month >= 6 || firstWhole > first)
                cumuls += QString("0001;%1;BRUT_CONGE;3000\n").arg(date);
        }
        if (first < 10) {
            importWorkbook("HR", items);
            importWorkbook("HC", cumuls);
        }
        enter("0001", [this] {
            company->enter(600, Element::MontantSalarial, 300);
            company->enterCumul(Cumul::CongesPris, 6);
        });
        firstRemarks(); // calculates
        EXPECT_NEAR(payOf("0001")["rubrique 510"], 6 * (36000 - 12 * 300) / 300., 0.01) << first;
    }
}

// Days of older years that he has used up since, and that were dearer, are none of those that his
// last payslip paid.
TEST_F(Takeover, ABonusAfterADeparturePaysItsOwnTenth)
{
    company.emplace(2026, 5);
    importWorkbook("SALARIES", staffTitles + staffRow(people[0], 10, 33000, 30, 27.5));
    importWorkbook("HC", "Matricule;Date;Constante;Valeur;Début du paiement\n"
                         "0001;30/04/2026;BRUT;24200;01/06/2025\n"
                         "0001;30/04/2026;BRUT_CONGE;24200;01/06/2025\n");
    company->runMonths(2);
    enter("0001", [this] { company->enterCumul(Cumul::CongesPris, 11); });
    company->runMonths(1);
    leavesOn(JourDepuisDate(31, 8, 2026), "DEM")("0001");
    company->runMonths(1);
    furtherPayslip(true)("0001");
    enter("0001", [this] { company->enter(305, Element::MontantSalarial, 10); });
    firstRemarks(); // calculates
    EXPECT_LE(payOf("0001")["rubrique 527"], 1);
}

// The tax on wages counts the employer's share of the health cover, which no list of cumuls has.
TEST_F(Takeover, TheHealthCoverOfTheFormerMonthsFollowsFromItsLine)
{
    company.emplace(2026, 3);
    importWorkbook("SALARIES", staffTitles + staffRow(people[0], 10, 26400, 30, 22.5));
    constexpr int prevoyance = 33;
    const auto cover = [this] {
        company->select("0001");
        const F_CUMSAL* cumul =
            CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(company->files()), prevoyance);
        return cumul ? cumul->VB_.ValeurCum_.Annee.get() : 0;
    };
    const QString lines = "0001;31/01/2026;6200;;;;20;;%1;;\n0001;28/02/2026;6200;;;;20;;30;;\n";
    importWorkbook("HR", itemTitles + lines.arg(30));
    EXPECT_EQ(cover(), 60);
    importWorkbook("HR", itemTitles + lines.arg(35));
    EXPECT_EQ(cover(), 65);
    importWorkbook("HC", QString(cumulTitles) + "0001;31/01/2026;PREV_PAT;50\n");
    EXPECT_EQ(cover(), 80);
}

// The first month here had none: nor had those before it.
TEST_F(Takeover, ACarThatCameLaterIsNotTakenOffTheFormerMonths)
{
    constexpr int car = 600;
    company.emplace(2026, 1);
    importWorkbook("SALARIES", staffTitles + staffRow({"0001", "ROUX", 3000}, 12, 36000, 30, 17.5));
    importWorkbook("HC", "Matricule;Date;Constante;Valeur;Début du paiement\n"
                         "0001;31/12/2025;BRUT;21000;01/06/2025\n"
                         "0001;31/12/2025;BRUT_CONGE;21000;01/06/2025\n");
    company->runMonths(1);
    enter("0001", [this] {
        company->enter(car, Element::MontantSalarial, 300);
        company->enterCumul(Cumul::CongesPris, 6);
    });
    firstRemarks(); // calculates
    EXPECT_EQ(payOf("0001")["rubrique 510"], 6 * 36000 / 300.);
    enter("0001", [this] { company->enterCumul(Cumul::CongesPris, 0); });
    company->runMonths(4);
    enter("0001", [this] { company->enterCumul(Cumul::CongesPris, 6); });
    firstRemarks();
    EXPECT_EQ(payOf("0001")["rubrique 510"], 6 * 36000 / 300.);
}

// He works twice as many hours since July, and had Sundays in May.
TEST_F(Takeover, SundaysOfTheFormerMonthsCountByTheirOwnHours)
{
    constexpr double before = 60.67, since = 121.33;
    company.emplace(2026, 6);
    importWorkbook("SALARIES", staffTitles + staffRow({"0001", "ROUX", 800}, 30, 9600, 30, 0));
    importWorkbook("HR", QString(itemTitles) + "0001;31/05/2026;100;;;;800\n"
                                               "0001;31/05/2026;306;;;;100\n");
    importWorkbook("HC", QString(cumulTitles) + "0001;31/05/2026;BRUT;900\n");
    hoursAre(before, 800)("0001");
    company->runMonths(1);
    hoursAre(since, 1600)("0001");
    company->runMonths(1);
    enter("0001", [this] { company->enterCumul(Cumul::CongesPris, 6); });
    firstRemarks(); // calculates
    const double ofADay = 1600 / 26.;
    const double sundays = 100 * (2 * before + since) / 3 / since * ofADay / (2 * 800 + 1600);
    EXPECT_NEAR(payOf("0001")["rubrique 510"], 6 * (ofADay + sundays), 0.05);
}

// A school driver by the hour: nobody brings the weeks in which last year's school was closed, and
// his leave is worth the hours that it takes all the same.
TEST_F(Takeover, LeaveByTheHourKnowsNoSchoolWeeksOfFormerMonths)
{
    constexpr double price = 13, hoursOfAWeek = 20;
    constexpr Byte intermittent = 2;
    company.emplace(2026, 2);
    importWorkbook("SALARIES", staffTitles + staffRow({"0001", "ROUX", 1000}, 18, 9000, 30, 17.5));
    QString cumuls = cumulTitles;
    for (const char* month : {"30/09/2025;H_TRAVAIL;80", "31/10/2025;H_TRAVAIL;50",
                              "30/11/2025;H_TRAVAIL;80", "31/12/2025;H_TRAVAIL;60"})
        cumuls += QString("0001;%1\n").arg(month);
    importWorkbook("HC", cumuls);
    importWorkbook("MS", "Numéro;Intitulé;Lundi de;Lundi à;Mardi de;Mardi à;Jeudi de;Jeudi à;"
                         "Vendredi de;Vendredi à\n"
                         "41;École;8:00;13:00;8:00;13:00;8:00;13:00;8:00;13:00\n"
                         "42;Vacances;;;;;;;;\n");
    importWorkbook("PL", "Code;Intitulé;Semaine;Heures supplémentaires\n0201;École;41;0\n");
    importWorkbook("SE", "Planning;Du;Au;Semaine\n0201;29/12/2025;04/01/2026;42\n"
                         "0201;09/02/2026;15/02/2026;42\n0201;06/07/2026;30/08/2026;42\n");
    edited([=](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(price, Operand::Entered);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(68, Operand::Entered);
        saisie.fiche.FP_GHR_CodePAM = "0201";
        changeExerciceDuTravail(saisie.fiche, intermittent);
    })("0001");
    importWorkbook("ABSENCES", "Matricule;Nature;Du;Au\n0001;0200;16/02/2026;21/02/2026\n");
    enter("0001", [this] { company->enterCumul(Cumul::HeuresPeriode, 40); });
    firstRemarks(); // calculates
    EXPECT_NEAR(payOf("0001")["rubrique 510"], hoursOfAWeek * price, 0.05);
    EXPECT_NEAR(company->constant("RG_H_CONGE"), hoursOfAWeek, 0.01) << "for the reduction";
}

// Weeks of 40 and 30 hours take turns, from the first month here on: nobody brings those of before.
// His leave is a week of 40, and the 14th of July is a holiday of 7.50.
TEST_F(Takeover, LeaveByTheHourKnowsNoTurnsOfFormerMonths)
{
    constexpr double price = 20, worked = 107.5, holiday = 7.5;
    company.emplace(2026, 7);
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    importWorkbook("SALARIES", staffTitles + staffRow({"0001", "ROUX", 1000}, 18, 9000, 30, 17.5));
    QString cumuls = cumulTitles;
    for (DayNumber end = JourDepuisDate(31, 7, 2025); end < JourDepuisDate(1, 7, 2026);
         end = DonneFinDeMois(addDays(end, 1)))
        cumuls += QString("0001;%1;H_TRAVAIL;151,67\n").arg(FormateDate(end));
    importWorkbook("HC", cumuls);
    const QString short_ = ";8:00;15:30", long_ = ";8:00;16:00";
    importWorkbook("MS", "Numéro;Intitulé;Lundi de;Lundi à;Mardi de;Mardi à;Mercredi de;Mercredi à;"
                         "Jeudi de;Jeudi à;Vendredi de;Vendredi à;Fériés non travaillés\n41;Haute" +
                             long_.repeated(5) + ";Oui\n42;Basse" + short_.repeated(4) +
                             ";;;Oui\n");
    importWorkbook("PL", "Code;Intitulé;Semaine;Heures supplémentaires\n0201;Équipe;41;0\n");
    QString weeks = "Planning;Du;Au;Semaine\n";
    for (DayNumber monday = JourDepuisDate(29, 6, 2026); monday < JourDepuisDate(1, 12, 2026);
         monday = addDays(monday, 14))
        weeks +=
            QString("0201;%1;%2;42\n").arg(FormateDate(monday), FormateDate(addDays(monday, 6)));
    importWorkbook("SE", weeks);
    edited([=](SaisieSalarie& saisie) {
        saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
        saisie.valeurs.salaire.SalaireHoraire = Operand::ofValue(price, Operand::Entered);
        saisie.valeurs.salaire.HoraireBase = Operand::ofValue(151.67, Operand::Entered);
        saisie.fiche.FP_GHR_CodePAM = "0201";
    })("0001");
    importWorkbook("ABSENCES", "Matricule;Nature;Du;Au\n0001;0200;20/07/2026;25/07/2026\n");
    const auto remarks = [&](double hours) {
        enter("0001", [=, this] { company->enterCumul(Cumul::HeuresPeriode, hours); });
        return firstRemarks().toStdString();
    };
    constexpr auto lacksTheHoliday = "doivent comprendre celles des jours fériés";
    EXPECT_THAT(remarks(worked), HasSubstr(lacksTheHoliday));
    EXPECT_THAT(remarks(worked + holiday), Not(HasSubstr(lacksTheHoliday)));
    EXPECT_NEAR(payOf("0001")["rubrique 510"], 40 * price, 0.05);
}

// The leave that ended his first contract settled the gross pay that it was the tenth of.
TEST_F(Takeover, ASecondContractIsNotPaidTheLeaveOfTheFirst)
{
    const QString items = QString(itemTitles) + "0001;28/02/2026;100;;;;4000\n"
                                                "0001;28/02/2026;520;5;88;;440\n"
                                                "0001;28/02/2026;610;;;;400\n";
    const QString cumuls = QString(cumulTitles) + "0001;28/02/2026;BRUT;4840\n"
                                                  "0001;28/02/2026;BRUT_CONGE;4400\n";
    for (const bool itemsFirst : {true, false}) {
        company.reset();
        company.emplace(2026, 4);
        importWorkbook("SALARIES", "Matricule;Nom;Date d'embauche;Date de départ;Motif de départ;"
                                   "Nature du contrat;Modèle de bulletin;Salaire\n"
                                   "0001;ROUX;01/04/2026;30/04/2026;FIN;CDD;1;2000\n");
        importWorkbook(itemsFirst ? "HR" : "HC", itemsFirst ? items : cumuls);
        importWorkbook(itemsFirst ? "HC" : "HR", itemsFirst ? cumuls : items);
        EXPECT_EQ(firstRemarks(), "");
        Pay pay = payOf("0001");
        EXPECT_EQ(pay["rubrique 610"], 200);
        EXPECT_EQ(pay["rubrique 520"], 230.77); // 3 days of 2,000 / 26
    }
}

// People who are all new have nothing to bring, in January or in July, and a company that has
// closed a month is no new one, even without its old payslips.
TEST_F(Takeover, AsksNothingOfWhoHasNoPast)
{
    for (const int month : {1, july}) {
        company.reset();
        company.emplace(2026, month);
        company->hirePaid("0001", 2000);
        EXPECT_EQ(firstRemarks(), "");
    }
    // An officer has no leave.
    company.reset();
    company.emplace(2026, 1);
    importWorkbook("SALARIES", "Matricule;Nom;Date d'embauche;Modèle de bulletin;Salaire\n"
                               "0001;ROUX;01/03/2015;4;6000\n");
    EXPECT_EQ(firstRemarks(), "");
    // Somebody who is entered later, with an old date, is no part of a takeover.
    company->runMonths(1);
    ASSERT_TRUE(purgeHistoriques({.limite = JourDepuisDate(31, 1, 2026)}).terminee);
    ASSERT_TRUE(embaucheSalarie(company->files(), {.matricule = "0002",
                                                   .nom = "ANCIEN",
                                                   .salaire = 2000,
                                                   .date = JourDepuisDate(1, 3, 2020),
                                                   .impot = 0}));
    EXPECT_EQ(firstRemarks(), "");
}

// An absence that goes on from June is withheld from July on, as if only that part had been typed.
TEST_F(Takeover, WithholdsNothingForDaysThatWereSettledElsewhere)
{
    const QString titles = "Matricule;Nature;Du;Au;Nombre\n";
    struct Absence {
        const char* list;
        const char* whole;
        const char* july;
    };
    const Absence absences[] = {
        {"AT", "0001;0110;15/06/2026;10/07/2026;\n", "0001;0110;01/07/2026;10/07/2026;\n"},
        {"ABSENCES", "0001;0100;15/06/2026;10/07/2026;140\n",
         "0001;0100;01/07/2026;10/07/2026;56\n"},
        {"ABSENCES", "0001;0200;15/06/2026;10/07/2026;23\n", "0001;0200;01/07/2026;10/07/2026;9\n"},
    };
    for (const Absence& absence : absences) {
        SCOPED_TRACE(absence.whole);
        std::vector<Pay> pays;
        for (const char* row : {absence.july, absence.whole}) {
            startInJulyWithHimAlone();
            importWorkbook(absence.list, titles + row);
            EXPECT_THAT(firstRemarks().toStdString(), Not(HasSubstr("bsence du")));
            pays.push_back(payOf("0001"));
        }
        EXPECT_GT(pays[0].size(), 5);
        EXPECT_EQ(pays[1], pays[0]);
    }
}

// The former program had paid them as work.
TEST_F(Takeover, WithholdsDaysOfBeforeThatCountInItsFirstMonth)
{
    const QString titles = "Matricule;Nature;Du;Au;Nombre;Date de validité\n";
    std::vector<Pay> pays;
    for (const char* june : {"", "0001;0110;29/06/2026;30/06/2026;;01/07/2026\n"}) {
        startInJulyWithHimAlone();
        importWorkbook("ABSENCES", titles + june + "0001;0110;01/07/2026;03/07/2026;;\n");
        firstRemarks();
        pays.push_back(payOf("0001"));
    }
    constexpr double daysOfJuly = 23;
    EXPECT_NEAR(pays[1]["rubrique 410"] - pays[0]["rubrique 410"], 2 * 2200 / daysOfJuly, 0.01);
}

// What the annual declarations say of the year.
TEST_F(Takeover, TheMonthsThatNoPayslipTellsOfAreKnown)
{
    const Workbooks whole = firstHalf();
    const DayNumber january = JourDepuisDate(1, 1, 2026);
    for (const bool imported : {false, true}) {
        startInJuly(imported ? whole : Workbooks{whole.staff, {}, {}});
        company->runMonths(1);
        company->select("0001");
        const Periode missing =
            joursSansBulletin(company->fiche(), {january, JourDepuisDate(31, 12, 2026)});
        EXPECT_EQ(missing.debut, january);
        EXPECT_EQ(missing.fin, imported ? addDays(january, -1) : JourDepuisDate(30, 6, 2026));
    }
}

TEST_F(Takeover, TheModelWorkbooksShowAWholeMonth)
{
    ASSERT_TRUE(installModelWorkbooks());
    company.emplace(2026, 2);
    company->hirePaid("0101", 2450.5);
    company->fiche().FP_Societe_.DateDEmbauche = JourDepuisDate(1, 1, 2026);
    company->fiche().FP_Conges_.AcquisEnCours = 2.5;
    company->save();
    importWorkbookFile("HR", productPath(modeleDeClasseur("Historique des rubriques")));
    EXPECT_THAT(importWorkbookFile("HC", productPath(modeleDeClasseur("Historique des cumuls")))
                    .toStdString(),
                Not(HasSubstr("reprise")));
    EXPECT_EQ(firstRemarks(), "");
    EXPECT_NEAR(payOf("0101")["cotisation patronale 7600"], -378.45, 0.1);
}

// A cumul that was given stands, whichever list comes first.
TEST_F(Takeover, TotalsAreTheSameInEitherOrder)
{
    const QString items = "Matricule;Rubrique;Salarial de l'année\n0001;100;12000\n0001;310;500\n";
    const QString cumuls = "Matricule;Constante;Année\n0001;BRUT;12500\n0001;BRUT_CONGE;2000\n";
    for (const bool cumulsFirst : {false, true}) {
        startInJuly({});
        company->hirePaid("0001", 2000);
        importWorkbook(cumulsFirst ? "CM" : "LB", cumulsFirst ? cumuls : items);
        importWorkbook(cumulsFirst ? "LB" : "CM", cumulsFirst ? items : cumuls);
        EXPECT_EQ(company->totalsOf("0001", Cumul::Brut).Annee, 12500);
        EXPECT_EQ(company->totalsOf("0001", Cumul::BrutConges).Annee, 2000);
    }
}

} // namespace
} // namespace ravo::test
