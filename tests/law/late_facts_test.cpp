// What a clerk tells of somebody in three months: two or three ordinary facts, of which some are
// learnt once their month is closed. Whoever is told in time ends with the same gross and net pay,
// leave and hours. Drawn by hand, a few of a hundred still differ, most of them by some euros of
// contributions:
//     RAVO_SEED=7 test_law       draws others
//     RAVO_LIVES=100 test_law    draws so many
//     RAVO_SHIFTS=7003 test_law  takes the one of that number, as a difference prints it
#include "law/drawn_facts.h"
#include "law/told_shifts.h"

#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/item_numbers.h"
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

using test::Geste;
using test::Recit;

constexpr int months = 5;
constexpr double daysEachMonth = 2.5; // of leave, since June
constexpr int singleBonus = 310, meals = 8130;

// --- What the clerk does

void generatesPlanning(const QString& matricule)
{
    test::onTime(matricule, [](ContexteEvaluation& contexte) {
        const Periode month = SocieteCourante->DonnePAI().DonneMoisDePaie();
        GHR_GenereEtValoriseTemps(contexte, {.periode = month, .automatique = true});
        return true;
    });
}

class Telling {
public:
    Telling(const Person& person, Opening opening, bool isLate)
        : person_(person), opening_(opening), isLate_(isLate)
    {
    }

    Recit everything()
    {
        const DayNumber first = opening_.firstDay(1);
        isHired(first);
        if (person_.planned) {
            for (int month = 1; month <= months; ++month)
                on(opening_.firstDay(month), generatesPlanning);
        }
        if (person_.forTheSeason)
            clocksHisDays();
        for (const Told& fact : person_.facts)
            tell(fact);
        std::ranges::stable_sort(gestes_, {}, &Dated::day);
        Recit recit;
        for (const auto& [day, geste] : gestes_)
            recit.push_back({opening_.monthOf(day), geste});
        return recit;
    }

private:
    void on(DayNumber day, const Geste& geste) { gestes_.push_back({day, geste}); }

    void isHired(DayNumber first)
    {
        const DayNumber hired =
            person_.forTheSeason ? AjouteMois(first, -8) : JourDepuisDate(1, 3, 2021);
        on(first, test::hired(hired, 0, person_.salary));
        on(first, test::edited([&person = person_, first](SaisieSalarie& saisie) {
               auto& leave = saisie.fiche.FP_Conges_;
               leave.ResteAPrendre = 25;
               leave.AcquisPrecedent = 30;
               if (!person.forTheSeason)
                   leave.AcquisEnCours = daysEachMonth * ((DateDepuisJour(first).mois + 6) % 12);
               leave.CumulsBrutPrecedent =
                   12 * person.salary * (person.byTheHour() ? posts[person.post].hours : 1);
           }));
        on(first, [kept = person_.kept](const QString& matricule) {
            test::enterPayslip(matricule, [=](BulletinEnSaisie& payslip) {
                payslip.addRubrique(test::itemOf(meals));
                if (kept != 0) {
                    for (const int item : {420, kept, kept == 430 ? 8200 : 8210})
                        payslip.addRubrique(test::itemOf(item));
                }
            });
        });
        on(first, agrees(first, person_.post, person_.salary, 0));
    }

    Geste agrees(DayNumber from, std::size_t post, double salaryOrPrice, DayNumber until) const
    {
        const bool isFirst = from == opening_.firstDay(1);
        const QString planning = codeDuPlanning(firstPlanning + int(post));
        return test::edited([=, &person = person_](SaisieSalarie& saisie) {
            if (!isFirst) {
                saisie.fiche.FP_Affectation_.DateEntree = from;
                EXPECT_TRUE(gardeSesSemainesAvant(saisie.lue, from, planning));
            }
            if (until != 0)
                saisie.finAvenant = until;
            auto& salary = saisie.valeurs.salaire;
            if (person.byTheHour())
                saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            (person.byTheHour() ? salary.SalaireHoraire : salary.SalaireBase) =
                Operand::ofValue(salaryOrPrice, Operand::Entered);
            salary.HoraireBase = Operand::ofValue(posts[post].hours, Operand::Entered);
            saisie.proposeExercice(salary.HoraireBase);
            saisie.fiche.FP_GHR_CodePAM = planning;
            if (person.forTheSeason)
                saisie.fiche.FP_Contrat_.Nature =
                    codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
        });
    }

    void clocksHisDays()
    {
        const Shifts shifts = shiftsOf(person_, opening_);
        for (DayNumber day = opening_.firstDay(1); day < opening_.firstDay(months + 1);
             day = addDays(day, 1)) {
            const Shift planned = plannedOn(shifts, day);
            const bool isOther = std::ranges::any_of(person_.facts, [=](const Told& fact) {
                const bool isElsewhere = fact.what == What::Clocked ||
                                         (fact.what == What::Absence && fact.nature != overtime &&
                                          fact.nature != complementary);
                return (isElsewhere && contient(fact.days, day)) ||
                       (fact.what == What::Leaves && day > fact.days.debut);
            });
            if (planned != off && !isOther)
                on(day, test::clocked({{day, planned.start, planned.end}}));
        }
    }

    // Nobody tells the end of what he doesn't know.
    DayNumber toldOn(const Told& fact) const
    {
        const int month = opening_.monthOf(fact.days.debut);
        const DayNumber day =
            isLate_ && fact.isLate ? opening_.firstDay(month + 1) : fact.days.debut;
        const auto begins = std::ranges::find(person_.facts, What::Amendment, &Told::what);
        return fact.what == What::AmendmentEnds ? std::max(day, toldOn(*begins)) : day;
    }

    void tell(const Told& fact)
    {
        const bool isLate = isLate_ && fact.isLate;
        const DayNumber told = toldOn(fact);
        const int month = opening_.monthOf(fact.days.debut);
        const auto leaves = std::ranges::find(person_.facts, What::Leaves, &Told::what);
        const bool isGone = leaves != person_.facts.end() &&
                            opening_.monthOf(leaves->days.debut) < opening_.monthOf(told);
        if (isGone && fact.what != What::Leaves) {
            on(told, test::furtherPayslip(true));
            on(opening_.firstDay(opening_.monthOf(told) + 1), test::furtherPayslip(false));
        }
        on(told, happens(fact, isLate));
        if (fact.what == What::Leaves && isLate)
            on(told, test::furtherPayslip(true));
        if (fact.what == What::Leaves && isLate)
            on(opening_.firstDay(month + 2), test::furtherPayslip(false));
        if (person_.planned && isAgreement(fact) && fact.what != What::Raise)
            on(told, generatesPlanning);
    }

    Geste happens(const Told& fact, bool isLate) const
    {
        switch (fact.what) {
        case What::Absence:
            return [=](const QString& matricule) {
                test::isAbsent(matricule, fact.nature, fact.days, fact.hours);
            };
        case What::Clocked:
        case What::CallOut:
            return test::clocked({{fact.days.debut, fact.shift.start, fact.shift.end}},
                                 fact.what == What::CallOut);
        case What::Bonus:
            return test::typed(singleBonus, Element::MontantSalarial, fact.amount);
        case What::Raise: {
            const bool isDated = isLate || DateDepuisJour(fact.days.debut).jour != 1;
            return test::edited([=](SaisieSalarie& saisie) {
                if (isDated)
                    saisie.fiche.FP_Affectation_.DateEntree = fact.days.debut;
                saisie.valeurs.salaire.SalaireBase =
                    Operand::ofValue(fact.amount, Operand::Entered);
            });
        }
        case What::OtherHours:
            return agrees(fact.days.debut, fact.post, fact.amount, 0);
        case What::Amendment:
            return agrees(fact.days.debut, fact.post, fact.amount, fact.days.fin);
        case What::AmendmentEnds:
            return agrees(fact.days.debut, person_.post, person_.salary, 0);
        case What::Leaves:
            return test::leavesOn(fact.days.debut);
        }
        return {};
    }

    struct Dated {
        DayNumber day;
        Geste geste;
    };
    const Person& person_;
    const Opening opening_;
    const bool isLate_;
    std::vector<Dated> gestes_;
};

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
        tellings[rank] = Telling(asked[rank].person, opening, asked[rank].isLate).everything();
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
    }
    constexpr std::pair<int, const char*> cumuls[] = {{Cumul::Brut, "gross"},
                                                      {Cumul::NetAPayer, "net"},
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

Difference difference(const Person& person, const Paid& inTime, const Paid& late)
{
    QStringList parts;
    for (const char* name : {"gross", "net", "leave left", "paid hours", "reduction"}) {
        const double due = valueIn(inTime.figures, QString(name)),
                     his = valueIn(late.figures, QString(name));
        double tolerance = toleranceOf(name);
        if (QString(name) == "gross" || QString(name) == "net")
            tolerance += valueIn(inTime.items, Rubrique::CongesPris) / 50;
        // Its rate has four decimals.
        if (QString(name) == "reduction")
            tolerance += valueIn(inTime.figures, QString("gross")) / 10000;
        // The relief on overtime that goes back had the rate of its own month.
        if (QString(name) == "net" &&
            std::ranges::find(person.facts, What::Leaves, &Told::what) != person.facts.end())
            tolerance += 1.5;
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

void compare(const std::vector<int>& numbers)
{
    constexpr int openings[] = {2, 4, 9, 7, 10};
    const Opening opening{2026, openings[numbers.front() / livesOfASeed % std::size(openings)]};
    std::vector<Person> people;
    for (const int number : numbers)
        people.push_back(drawPerson(number, opening));
    std::vector<Difference> found = differences(people, opening);
    std::erase_if(found, [](const Difference& each) { return each.text.isEmpty(); });
    for (const auto& [person, text] : shortest(found, opening))
        ADD_FAILURE() << textOf(person).toStdString() << "\n" << text.toStdString();
}

TEST(LateFacts, EndAsThoseThatWereToldInTime)
{
    constexpr int usual = 40;
    if (const int one = qEnvironmentVariableIntValue("RAVO_SHIFTS"); one != 0)
        return compare({one});
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    std::vector<int> numbers(count != 0 ? count : usual);
    std::iota(numbers.begin(), numbers.end(),
              qEnvironmentVariableIntValue("RAVO_SEED") * livesOfASeed);
    compare(numbers);
}

TEST(LateFacts, ThatDifferedOnceDontAnyMore)
{
    compare({79, 98, 251});
    compare({1065, 1156, 1169, 1263, 6119, 6279});
    compare({2135, 2186, 2193, 2253, 7110, 7272});
    compare({3197});
    compare({4019, 4113, 4249});
    compare({8020, 8280});
}

} // namespace
} // namespace ravo::law
