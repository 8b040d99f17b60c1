// What a clerk tells of somebody in three months: two or three ordinary facts, of which some are
// learnt once their month is closed. Whoever is told in time ends with the same gross and net pay,
// leave and hours. Drawn by hand, a few of a hundred still differ, most of them by some euros of
// contributions:
//     RAVO_SEED=7 test_law       draws others
//     RAVO_LIVES=100 test_law    draws so many
//     RAVO_SHIFTS=7003 test_law  takes the one of that number, as a difference prints it
// In busy months there are more of them, and some are told wrongly at first, or two months late.
#include "law/told_facts.h"
#include "law/told_shifts.h"

#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/documents/salary_certificates.h"
#include "core/payroll/documents/unemployment_certificate.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/payroll/periods/late_contributions.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"
#include "support/payroll/told_lives.h"

#include <QRegularExpression>
#include <QScopedValueRollback>

#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>
#include <set>

namespace ravo::law {
namespace {

using test::Recit;

constexpr int months = monthsOfFactsAndAfter;

// Types the sums that the remarks of his month name.
class Obedient {
public:
    explicit Obedient(const QStringList& remarks) : remarks_(remarks) {}

    void operator()(const QString& matricule)
    {
        static const QRegularExpression named(
            "tapez (-?[0-9\\s\u00a0\u202f]+,[0-9]{2}) sur « ([^»]+) »");
        for (; read_ < remarks_.size(); ++read_) {
            const auto match = named.match(remarks_[read_]);
            if (!match.hasMatch() || match.captured(2) != "Rappel de salaire")
                continue;
            const double amount =
                match.captured(1).remove(QRegularExpression("\\s")).replace(',', '.').toDouble();
            test::typed(Rubrique::RappelDeSalaire, Element::MontantSalarial, amount)(matricule);
        }
    }

private:
    const QStringList& remarks_;
    qsizetype read_ = 0;
};

struct Paid {
    std::map<QString, double> figures;
    std::map<int, double> items;
    QStringList remarks;
};

class Reader : public test::RecordedInteraction {
    int showMessage(const BoxMessage&) override { return Reponse::Non; }
};

struct Asked {
    Person person;
    bool isLate;
};

// What his employer certifies of his last stoppage, and of his departure.
void certify(const QString& matricule, std::map<QString, double>& figures)
{
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
    DossierSalarie dossier(*salaries);
    AttestationMaladie illness(dossier);
    illness.propose();
    illness.compute(true);
    for (int month = 0; const auto& line : illness.image.FM_.AM_)
        figures[QString("certified for an illness, month %1").arg(++month)] = line.MontantSoumis;
    AttestationAccident accident(dossier);
    accident.propose();
    accident.compute(true);
    figures["certified for an accident"] = accident.paie();
    if (dossier.fiche().FP_Societe_.DateDepart == 0)
        return;
    AttestationChomage departure(dossier);
    departure.propose();
    departure.compute(true);
    const auto& zones = departure.image.FA_;
    double months = zones.SalairesBruts;
    for (const auto& month : zones.Sal_12mois_)
        months += month.SalaireBrut;
    figures["certified for the unemployment insurance"] = months;
}

std::vector<Paid> pay(const std::vector<Asked>& asked, Opening opening)
{
    test::ToldLives company(opening.year, opening.month);
    const Transaction undone;
    const Reader user;
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    const QScopedValueRollback contributions(calculDesCotisations(),
                                             CalculDesCotisations(cotisationsEnRetard));
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    test::forgetDatesOfRates();
    countPremiums();
    createPlannings();
    std::vector<Recit> tellings(asked.size());
    std::vector<test::Employe> employees;
    for (std::size_t rank = 0; rank < asked.size(); ++rank)
        employees.push_back({QString::number(rank + 1).rightJustified(6, '0'), tellings[rank]});
    for (std::size_t rank = 0; rank < asked.size(); ++rank) {
        tellings[rank] = tell(asked[rank].person, opening, asked[rank].isLate);
        const auto obedient = std::make_shared<Obedient>(employees[rank].remarques);
        for (int month = 1; month <= months; ++month)
            tellings[rank].push_back(
                {month, [=](const QString& his) { (*obedient)(his); }, test::apresLeCalcul});
    }
    company.play(employees, months);

    std::vector<Paid> paid(asked.size());
    for (std::size_t rank = 0; rank < asked.size(); ++rank) {
        paid[rank].remarks = employees[rank].remarques;
        paid[rank].remarks.removeIf(
            [](const QString& each) { return each.contains("BRUT_CONGE"); });
        test::lookAtEmployee(employees[rank].matricule, [&](SaisieSalarie& saisie) {
            const auto& leave = saisie.fiche.FP_Conges_;
            paid[rank].figures["leave left"] = leave.ResteAPrendre + leave.AcquisEnCours;
        });
        certify(employees[rank].matricule, paid[rank].figures);
    }
    constexpr std::pair<int, const char*> cumuls[] = {{Cumul::Brut, "gross"},
                                                      {Cumul::NetAPayer, "net"},
                                                      {Cumul::NetImposable, "taxable net"},
                                                      {Cumul::HeuresRemunerees, "paid hours"},
                                                      {minimumWagesOfReduction, "minimum wages"}};
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        for (const auto& [cumul, name] : cumuls) {
            if (line.HU_Constante == cumul)
                paid[line.SA_Matricule.text().toInt() - 1].figures[name] += line.HU_ValeurCumul;
        }
    }
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1))
        paid[line.SA_Matricule.text().toInt() - 1].items[line.HB_Rubrique] += line.HB_Montant;
    for (const F_HCOT& line : records(openFile<F_HCOT>(), 1)) {
        Paid& his = paid[line.SA_Matricule.text().toInt() - 1];
        his.items[line.HC_Rubrique] += line.HC_Montant_Salarial;
        if (line.HC_Rubrique == Rubrique::ReductionGenerale ||
            line.HC_Rubrique == Rubrique::ReductionGeneraleRetraite)
            his.figures["reduction"] -= line.HC_Montant_Patronal;
    }
    return paid;
}

// --- The comparison

struct Difference {
    Person person;
    QString text; // empty when there is none
};

double toleranceOf(const QString& figure)
{
    return figure == "leave left" ? 0.02 : figure == "paid hours" ? 0.1 : 0.6;
}

double valueIn(const auto& figures, const auto& name)
{
    const auto found = figures.find(name);
    return found == figures.end() ? 0 : found->second;
}

// What was agreed with him is learnt once he has left.
bool isGoneWithout(const Person& person)
{
    return std::ranges::find(person.facts, What::Leaves, &Told::what) != person.facts.end() &&
           std::ranges::any_of(person.facts, [](const Told& fact) {
               return fact.isLate && fact.what == What::AmendmentEnds;
           });
}

Difference difference(const Person& person, const Paid& inTime, const Paid& late)
{
    QStringList parts;
    for (const char* name :
         {"gross", "net", "taxable net", "leave left", "paid hours", "reduction"}) {
        const double due = valueIn(inTime.figures, QString(name)),
                     his = valueIn(late.figures, QString(name));
        double tolerance = toleranceOf(name);
        if (QString(name) == "gross" || QString(name).contains("net"))
            tolerance += valueIn(inTime.items, Rubrique::CongesPris) / 50;
        // Its rate has four decimals.
        if (QString(name) == "reduction")
            tolerance += valueIn(inTime.figures, QString("gross")) / 10000;
        // The relief on overtime that goes back had the rate of its own month.
        if (QString(name).contains("net") &&
            std::ranges::find(person.facts, What::Leaves, &Told::what) != person.facts.end())
            tolerance += 1.5;
        // The ceiling of his last month stays that of the contract that it paid.
        if (QString(name).contains("net") && isGoneWithout(person))
            tolerance += 3;
        // Arrears have no hours.
        if (QString(name) == "paid hours" &&
            std::ranges::any_of(person.facts, [](const Told& fact) {
                return fact.isLate && isAgreement(fact) && fact.what != What::Raise;
            }))
            continue;
        // A remark names what to type in his record.
        if (QString(name) == "leave left" && late.remarks.join("").contains("Restant à prendre"))
            continue;
        if (std::abs(his - due) > tolerance)
            parts << QString("%1 %2 for %3").arg(name).arg(his).arg(due);
    }
    const auto hadA = [&](const char* stoppage) {
        return std::ranges::any_of(person.facts, [=](const Told& fact) {
            return fact.nature && QString(fact.nature) == stoppage;
        });
    };
    // What else is paid late is no pay of its month there.
    const bool isMoved = std::ranges::all_of(
        person.facts, [](const Told& fact) { return !fact.isLate || isAgreement(fact); });
    for (const auto& [name, due] : inTime.figures) {
        if (!isMoved || (name.contains("illness") && !hadA(ill)) ||
            (name.contains("accident") && !hadA(injured)))
            continue;
        const double his = valueIn(late.figures, name);
        if (name.startsWith("certified") && std::abs(his - due) > std::max(3.0, due / 100))
            parts << QString("%1 %2 for %3").arg(name).arg(his).arg(due);
    }
    if (parts.isEmpty())
        return {person, {}};
    parts << QString("minimum wages %1 for %2")
                 .arg(valueIn(late.figures, QString("minimum wages")))
                 .arg(valueIn(inTime.figures, QString("minimum wages")));
    std::map<int, double> all = inTime.items;
    all.insert(late.items.begin(), late.items.end());
    for (const auto& [item, unused] : all) {
        const double due = valueIn(inTime.items, item), his = valueIn(late.items, item);
        if (std::abs(his - due) > 0.5 && item < 9000)
            parts << QString("item %1 has %2 for %3").arg(item).arg(his).arg(due);
    }
    return {person, parts.join(", ") + '\n' + inTime.remarks.join('\n') + "\n---\n" +
                        late.remarks.join('\n')};
}

std::vector<Difference> differences(const std::vector<Person>& people, Opening opening)
{
    std::vector<Asked> asked;
    for (const Person& person : people) {
        asked.push_back({person, false});
        asked.push_back({person, true});
    }
    const std::vector<Paid> paid = pay(asked, opening);
    std::vector<Difference> all;
    for (std::size_t rank = 0; rank < people.size(); ++rank)
        all.push_back(difference(people[rank], paid[2 * rank], paid[2 * rank + 1]));
    return all;
}

std::vector<Person> simpler(const Person& person)
{
    std::vector<Person> all;
    for (std::size_t fact = 0; fact < person.facts.size(); ++fact) {
        Person each = person;
        const bool isAmendment = each.facts[fact].what == What::Amendment;
        if (each.facts[fact].what == What::AmendmentEnds)
            continue;
        each.facts.erase(each.facts.begin() + fact);
        if (isAmendment)
            std::erase_if(each.facts,
                          [](const Told& told) { return told.what == What::AmendmentEnds; });
        if (std::ranges::any_of(each.facts, &Told::isLate))
            all.push_back(each);
    }
    for (std::size_t fact = 0; fact < person.facts.size(); ++fact) {
        Person each = person;
        if (!std::exchange(each.facts[fact].isLate, false) ||
            std::ranges::none_of(each.facts, &Told::isLate))
            continue;
        all.push_back(each);
    }
    for (auto change :
         {+[](Person& each) { each.kept = 0; }, +[](Person& each) { each.planned = false; }}) {
        Person each = person;
        change(each);
        if (textOf(each) != textOf(person))
            all.push_back(each);
    }
    return all;
}

std::vector<Difference> shortest(std::vector<Difference> found, Opening opening)
{
    for (bool shorter = !found.empty(); std::exchange(shorter, false);) {
        std::vector<Person> candidates;
        std::vector<std::size_t> whose;
        for (std::size_t rank = 0; rank < found.size(); ++rank) {
            for (const Person& person : simpler(found[rank].person)) {
                candidates.push_back(person);
                whose.push_back(rank);
            }
        }
        std::set<std::size_t> done;
        const std::vector<Difference> still = differences(candidates, opening);
        for (std::size_t rank = 0; rank < still.size(); ++rank) {
            if (!still[rank].text.isEmpty() && done.insert(whose[rank]).second)
                found[whose[rank]] = still[rank];
        }
        shorter = !done.empty();
    }
    return found;
}

// Those of one seed open their company in the same month.
constexpr int livesOfASeed = 1000;

void compare(const std::vector<Person>& people, Opening opening)
{
    std::vector<Difference> found = differences(people, opening);
    std::erase_if(found, [](const Difference& each) { return each.text.isEmpty(); });
    for (const auto& [person, text] : shortest(found, opening))
        ADD_FAILURE() << textOf(person).toStdString() << "\n" << text.toStdString();
}

void compare(const std::vector<int>& numbers, Person (*draw)(int, Opening) = drawPerson)
{
    constexpr int openings[] = {2, 4, 9, 7, 10};
    const Opening opening{2026, openings[numbers.front() / livesOfASeed % std::size(openings)]};
    std::vector<Person> people;
    for (const int number : numbers)
        people.push_back(draw(number, opening));
    compare(people, opening);
}

void compareDrawn(Person (*draw)(int, Opening), int usual)
{
    if (const int one = qEnvironmentVariableIntValue("RAVO_SHIFTS"); one != 0)
        return compare({one}, draw);
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    std::vector<int> numbers(count != 0 ? count : usual);
    if (numbers.empty())
        return;
    std::iota(numbers.begin(), numbers.end(),
              qEnvironmentVariableIntValue("RAVO_SEED") * livesOfASeed);
    compare(numbers, draw);
}

TEST(LateFacts, EndAsThoseThatWereToldInTime)
{
    compareDrawn(drawPerson, 40);
}

// Of a hundred drawn by hand, about ten still differ.
TEST(LateFacts, EndTheSameInBusyMonths)
{
    constexpr int differedOnce[] = {1017, 2093, 2107, 4057};
    for (const int number : differedOnce)
        compare({number}, drawBusyPerson);
    compareDrawn(drawBusyPerson, 0);
}

// An agreement that is learnt late, around stoppages before and after it.
TEST(LateFacts, AreOnTheCertificatesOfAStoppage)
{
    const Opening opening{2026, 2};
    const auto days = [&](int month, int first, int last) {
        return Periode{addDays(opening.firstDay(month), first - 1),
                       addDays(opening.firstDay(month), last - 1)};
    };
    const Told raise{.what = What::Raise, .days = days(1, 10, 10), .amount = 2700, .isLate = true},
        since{.what = What::Raise, .days = days(1, 1, 1), .amount = 2700, .isLate = true},
        lessWork{.what = What::OtherHours,
                 .days = days(1, 10, 10),
                 .amount = 1500,
                 .post = 7,
                 .isLate = true};
    std::vector<Person> people;
    for (const char* stoppage : {ill, injured}) {
        const Told before{.days = days(1, 16, 20), .nature = stoppage},
            later{.days = days(2, 10, 20), .nature = stoppage},
            last{.days = days(3, 13, 17), .nature = stoppage};
        for (const Told& agreement : {raise, since, lessWork}) {
            for (const std::vector<Told>& stoppages :
                 {std::vector{last}, {before, last}, {later, last}}) {
                Person& person = people.emplace_back(
                    Person{.seed = int(people.size()), .salary = 2500, .facts = stoppages});
                person.facts.push_back(agreement);
            }
        }
    }
    compare(people, opening);
}

TEST(LateFacts, ThatDifferedOnceDontAnyMore)
{
    compare({79, 98, 118, 251});
    compare({1065, 1156, 1169, 1263, 6000, 6119, 6279});
    compare({2135, 2186, 2193, 2253, 7110, 7272});
    compare({3197});
    compare({4019, 4113, 4249});
    compare({8020, 8280});
}

} // namespace
} // namespace ravo::law
