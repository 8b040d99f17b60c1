// The road of a company that comes from another program in July, from its welcome page to the
// papers of somebody who leaves. Each value is typed once. That the rest of the year is paid as if
// the company had always been here is in tests/features/import/rules/takeover_test.cpp.
#include "starting_company.h"

#include <QDate>
#include <QRegularExpression>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Not;

struct Person {
    QString matricule, name;
    double salary;
    Row record;
    LawfulYear year;
};

class Takeover : public StartingCompany {
protected:
    static constexpr double juneWorked = 10. / 22; // of who is away from the 15th on

    Takeover()
    {
        const auto add = [&](const QString& matricule, const QString& name, double salary,
                             const QString& hired, double tax, const Row& more) {
            Row record{{"Matricule", matricule},    {"Nom", name},
                       {"Prénom", "Anne"},          {"Civilité", "1"},
                       {"Date d'embauche", hired},  {"Modèle de bulletin", "1"},
                       {"Salaire", cell(salary)},   {"Horaire mensuel", "151,67"},
                       {"Taux d'impôt", cell(tax)}, {"Emploi", "Vendeuse"}};
            record.insert(more.begin(), more.end());
            const int first = hired == "01/07/2026" ? 7 : 1;
            people.push_back(
                {matricule, name, salary, record,
                 LawfulYear(
                     {.accidents = accidents, .mobility = mobility, .tax = tax, .first = first})});
        };
        const auto leaveOf = [](const char* left, double pay) {
            return Row{{"Reste à prendre", left},
                       {"Brut de l'année précédente", cell(12 * pay)},
                       {"Congés acquis cette année", "2,5"}};
        };
        add("0001", "ROUX", 2200, "01/03/2021", 5, leaveOf("12", 2200));
        add("0002", "MERCIER", 5200, "15/09/2015", 14, leaveOf("10", 5200));
        add("0003", "BONNET", 2800, "01/10/2024", 6, leaveOf("25", 2800));
        add("0004", "VIDAL", 2000, "01/07/2026", 0, {});
        add("0005", "PETIT", 2000, "01/10/2024", 0,
            {{"Date de départ", "30/04/2026"}, {"Motif de départ", "DEM"}});
    }

    // What the other program has paid, month by month.
    void pastPay(std::vector<Row>& items, std::vector<Row>& cumuls)
    {
        for (Person& person : people) {
            const int months = person.name == "VIDAL" ? 0 : person.name == "PETIT" ? 4 : 6;
            for (int month = 1; month <= months; ++month) {
                const double worked = person.name == "BONNET" && month == 6 ? juneWorked : 1;
                const MonthOfPay pay = person.year.pay(cents(person.salary * worked), 1, worked);
                const QString date =
                    QDate(2026, month, 1).addMonths(1).addDays(-1).toString("dd/MM/yyyy");
                const Row row{{"Matricule", person.matricule}, {"Date", date}};
                const auto add = [&](std::vector<Row>& rows, const Row& values) {
                    rows.push_back(row);
                    rows.back().insert(values.begin(), values.end());
                };
                add(items, {{"Rubrique", "100"}, {"Montant salarial", cell(pay.gross)}});
                for (const PayLine& line : pay.lines)
                    add(items, {{"Rubrique", QString::number(line.item)},
                                {"Base", cell(line.base)},
                                {"Taux salarial", cell(line.employeeRate)},
                                {"Montant salarial", cell(line.employee)},
                                {"Taux patronal", cell(line.employerRate)},
                                {"Montant patronal", cell(line.employer)},
                                {"Plafond", cell(pay.ceiling)},
                                {"Base de cotisation", cell(pay.gross)}});
                const double hours = 151.67 * worked;
                for (const auto& [code, value] : std::initializer_list<std::pair<QString, double>>{
                         {"BRUT", pay.gross},
                         {"BRUT_CONGE", pay.gross},
                         {"NET_IMPOS", pay.taxable},
                         {"NET_PAYER", pay.net()},
                         {"COT_SALAR", pay.employee},
                         {"COT_PATRON", pay.employer},
                         {"COUT_TOTAL", pay.gross + pay.employer},
                         {"PLAFOND_SA", pay.ceiling},
                         {"H_PERIODE", 151.67},
                         {"H_PAYEES", hours},
                         {"H_TRAVAIL", hours},
                         {"JOURS_OUV", 21},
                         {"J_TRAVAIL", 21}})
                    add(cumuls, {{"Constante", code}, {"Valeur", cell(value)}});
            }
        }
    }

    LawfulYear& year(const char* name)
    {
        return std::ranges::find(people, name, &Person::name)->year;
    }

    std::vector<Person> people;
};

TEST_F(Takeover, IsToldOfEachStepThatWasLeftOut)
{
    create("juillet");
    std::vector<Row> staff, leave, items, cumuls;
    for (const Person& person : people) {
        Row hired = person.record;
        if (const auto left = hired.extract("Reste à prendre"); !left.empty())
            leave.push_back({{"Matricule", person.matricule}, {"Reste à prendre", left.mapped()}});
        staff.push_back(hired);
    }
    pastPay(items, cumuls);
    items.push_back({{"Matricule", "0001"},
                     {"Date", "30/06/2026"},
                     {"Rubrique", "8600"},
                     {"Montant salarial", "100"}});
    for (Row& person : staff) {
        person.erase("Brut de l'année précédente");
        person.erase("Congés acquis cette année");
    }
    import("Salariés", staff);

    const auto ofRoux = [this] { return calculate().split('\n').filter("0001 ").join('\n'); };
    EXPECT_THAT(ofRoux(), AllOf(Says("ses congés restants"), Says("sa paie depuis le 01/01/2026")));
    import("Salariés : dates, congés et absences", leave);
    EXPECT_THAT(ofRoux(), AllOf(Says("sa paie depuis le 01/01/2026"), Not(Says("congés"))));
    import("Historique des rubriques", items);
    EXPECT_THAT(ofRoux(), AllOf(Says("pas ces cumuls : BRUT"), Says("son prêt")));
    import("Historique des cumuls", cumuls);
    EXPECT_THAT(ofRoux(), AllOf(Says("son prêt"), Not(Says("cumuls"))));
    lend("ROUX", "600", "31/07/2026");
    EXPECT_EQ(calculate(), "Bulletins calculés : 4.");
}

TEST_F(Takeover, IsPaidByTheLawFromTheFirstPayslipToTheLastPapers)
{
    create("juillet");
    std::vector<Row> staff, items, cumuls;
    for (const Person& person : people)
        staff.push_back(person.record);
    pastPay(items, cumuls);
    import("Salariés", staff);
    lend("ROUX", "600", "31/07/2026");
    import("Historique des rubriques", items);
    import("Historique des cumuls", cumuls);
    import("Absences", {{{"Matricule", "0003"},
                         {"Nature", "0100"},
                         {"Du", "15/06/2026"},
                         {"Au", "10/07/2026"},
                         { "Nombre",
                           "140" }},
                        { {"Matricule", "0001"},
                          {"Nature", "0200"},
                          {"Du", "20/07/2026"},
                          {"Au", "01/08/2026"},
                          { "Nombre",
                            "12" } }});

    // A day of leave is worth a tenth of last year's pay, by 30; that is more than a day's salary.
    const auto moreForLeave = [](double pay, int days) {
        return cents(days * 12 * pay / 10 / 30) - cents(days * pay / 26);
    };
    EXPECT_EQ(calculate(), "Bulletins calculés : 4.");
    const MonthOfPay withLeave = year("ROUX").pay(2200 + moreForLeave(2200, 11));
    expectPaid("0001", withLeave, 100);
    expectPaid("0002", year("MERCIER").pay(5200));
    constexpr double julyWorked = 15. / 23;
    expectPaid("0003", year("BONNET").pay(2800 * julyWorked, 1, julyWorked));
    expectPaid("0004", year("VIDAL").pay(2000));

    // 36 days a year in place of 30 are worth 12 % of it, and each of them as much (L3141-24).
    const auto earnEachMonth = [this](const QString& days) {
        user.command("Valeurs des constantes");
        user.fill("Congés par mois", days);
        user.click("Enregistrer");
        calculate();
    };
    earnEachMonth("3");
    expectPaid("0001", withLeave, 100);
    earnEachMonth("2,5");
    closeMonth("août 2026 est ouverte");

    leave("MERCIER", "31/08/2026");
    // Ten days of last year at a tenth of its pay by 30, and the 7.5 days of three months, due
    // whole, at the salary.
    const double ofLeave = 10 * 12 * 5200. / 10 / 30 + 8 * 5200. / 26;
    const MonthOfPay last = year("MERCIER").pay(5200 + ofLeave);
    expectPaid("0002", last);
    EXPECT_THAT(paper("Solde de tout compte"),
                AllOf(Holds("Salaire 5 200,00"), Holds("Congés payés 3 680,00")));
    EXPECT_THAT(paper("Certificat de travail"), Holds("du 15/09/2015 au 31/08/2026"));
    EXPECT_THAT(paper("Attestation pour l'assurance chômage"),
                AllOf(Holds("01/01/2026 31/01/2026 30/01/2026 151,67 21,00 5 200,00"),
                      Holds("01/06/2026 30/06/2026 30/06/2026 151,67 21,00 5 200,00"),
                      Holds("01/08/2026 31/08/2026 31/08/2026 151,67 21,00 5 200,00"),
                      Holds("Indemnité de congés payés 3 680,00")));
    company.leaveEverything();
    EXPECT_EQ(calculate(), "Bulletins calculés : 4.");
    expectPaid("0001", year("ROUX").pay(2200 + moreForLeave(2200, 1)), 100);
    expectPaid("0002", last);
    expectPaid("0003", year("BONNET").pay(2800));
    expectPaid("0004", year("VIDAL").pay(2000));
}

} // namespace
} // namespace ravo::test
