#include "law/told_facts.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"
#include "law/told_shifts.h"

#include <algorithm>

namespace ravo::law {
namespace {

using test::Geste;
using test::Recit;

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
        const DayNumber first = person_.hired == 0 ? opening_.firstDay(1) : person_.hired;
        isHired(first);
        if (person_.planned) {
            for (int month = 1; month <= monthsOfFactsAndAfter; ++month)
                on(std::max(first, opening_.firstDay(month)), generatesPlanning);
        }
        if (person_.forTheSeason)
            clocksHisDays();
        for (const Told& fact : person_.facts)
            tell(fact);
        const bool isHiredLate = isLate_ && person_.isHiredLate;
        if (isHiredLate)
            paysHisFirstDays(first);
        std::ranges::stable_sort(gestes_, {}, &Dated::day);
        Recit recit;
        for (const auto& [day, geste] : gestes_)
            recit.push_back({std::max(opening_.monthOf(day), isHiredLate ? 2 : 1), geste});
        return recit;
    }

private:
    void on(DayNumber day, const Geste& geste) { gestes_.push_back({day, geste}); }

    void isHired(DayNumber first)
    {
        const DayNumber hired = person_.hired != 0     ? person_.hired
                                : person_.forTheSeason ? AjouteMois(first, -8)
                                                       : JourDepuisDate(1, 3, 2021);
        on(first, test::hired(hired, 0, person_.salary));
        if (person_.hired == 0)
            hasLeave(first);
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

    // They have a payslip of their own, before that of the month.
    void paysHisFirstDays(DayNumber first)
    {
        const Periode days{first, addDays(opening_.firstDay(2), -1)};
        on(days.fin, test::periodIs(days));
        on(days.fin, [](const QString& matricule) { test::closesAloneOn(matricule, 0); });
    }

    void hasLeave(DayNumber first)
    {
        on(first, test::edited([&person = person_, first](SaisieSalarie& saisie) {
               auto& leave = saisie.fiche.FP_Conges_;
               leave.ResteAPrendre = 25;
               leave.AcquisPrecedent = 30;
               if (!person.forTheSeason)
                   leave.AcquisEnCours = daysEachMonth * ((DateDepuisJour(first).mois + 6) % 12);
               leave.CumulsBrutPrecedent =
                   12 * person.salary * (person.byTheHour() ? posts[person.post].hours : 1);
           }));
    }

    // A record that has another agreement of the same day asks from when on this one counts.
    enum class Typed { ItsPost, ItsFirstDay };
    Geste agrees(DayNumber from, std::size_t post, double salaryOrPrice, DayNumber until,
                 Typed typed = Typed::ItsPost) const
    {
        const bool isFirst = from == std::max(person_.hired, opening_.firstDay(1));
        const QString planning = codeDuPlanning(firstPlanning + int(post));
        return test::edited(
            [=, &person = person_](SaisieSalarie& saisie) {
                if (!isFirst) {
                    saisie.fiche.FP_Affectation_.DateEntree = from;
                    const bool isOther = saisie.lue.FP_GHR_CodePAM.text().trimmed() != planning;
                    EXPECT_TRUE(!isOther || gardeSesSemainesAvant(saisie.lue, from, planning));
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
            },
            typed == Typed::ItsFirstDay ? from : DayNumber(0));
    }

    void clocksHisDays()
    {
        const Shifts shifts = shiftsOf(person_, opening_);
        for (DayNumber day = opening_.firstDay(1);
             day < opening_.firstDay(monthsOfFactsAndAfter + 1); day = addDays(day, 1)) {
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
            isLate_ && fact.isLate ? opening_.firstDay(month + fact.monthsLate) : fact.days.debut;
        const auto begins = std::ranges::find(person_.facts, What::Amendment, &Told::what);
        return fact.what == What::AmendmentEnds ? std::max(day, toldOn(*begins)) : day;
    }

    void tell(const Told& fact)
    {
        const bool isLate = isLate_ && fact.isLate;
        const DayNumber told = toldOn(fact);
        const auto leaves = std::ranges::find(person_.facts, What::Leaves, &Told::what);
        const bool isGone = leaves != person_.facts.end() &&
                            opening_.monthOf(leaves->days.debut) < opening_.monthOf(told);
        if (isGone && fact.what != What::Leaves) {
            on(told, test::furtherPayslip(true));
            on(opening_.firstDay(opening_.monthOf(told) + 1), test::furtherPayslip(false));
        }
        if (isLate && fact.isCorrected && fact.what == What::Amendment)
            isProlonged(fact);
        else if (const auto mistake =
                     isLate && fact.isCorrected ? mistakenFor(fact) : std::nullopt) {
            on(fact.days.debut, happens(*mistake, false));
            on(told, corrects(fact, *mistake));
        } else
            on(told, happens(fact, isLate));
        if (fact.what == What::Leaves && isLate)
            on(told, test::furtherPayslip(true));
        if (fact.what == What::Leaves && isLate)
            on(opening_.firstDay(opening_.monthOf(told) + 1), test::furtherPayslip(false));
        if (person_.planned && isAgreement(fact) && fact.what != What::Raise)
            on(told, generatesPlanning);
    }

    // He went back to his own hours for a few days, as far as the clerk knew.
    void isProlonged(const Told& fact)
    {
        constexpr int days = 7;
        const DayNumber told = toldOn(fact),
                        end = std::max(fact.days.debut, addDays(fact.days.fin, -days)),
                        next = addDays(end, 1);
        on(fact.days.debut, agrees(fact.days.debut, fact.post, fact.amount, end));
        if (person_.planned)
            on(fact.days.debut, generatesPlanning);
        if (next < told) {
            on(next, agrees(next, person_.post, person_.salary, 0));
            if (person_.planned)
                on(next, generatesPlanning);
        }
        if (next < told)
            on(told, agrees(next, fact.post, fact.amount, fact.days.fin, Typed::ItsFirstDay));
        else
            on(told, agrees(fact.days.debut, fact.post, fact.amount, fact.days.fin));
    }

    // What the clerk believed until then. Of some facts he knows all or nothing.
    std::optional<Told> mistakenFor(const Told& fact) const
    {
        Told mistake = fact;
        switch (fact.what) {
        case What::Absence:
            if (fact.days.debut == fact.days.fin)
                return std::nullopt;
            mistake.days.fin = addDays(fact.days.fin, -1);
            return mistake;
        case What::Clocked:
            mistake.shift.end = (fact.shift.end + 90) % MinutesInADay;
            return mistake;
        case What::Bonus:
            mistake.amount = 50;
            return mistake;
        case What::Raise:
        case What::OtherHours: {
            constexpr int days = 4;
            mistake.days.debut = addDays(
                fact.days.debut, DateDepuisJour(fact.days.debut).jour > 2 * days ? -days : days);
            return mistake;
        }
        default:
            return std::nullopt;
        }
    }

    Geste corrects(const Told& fact, const Told& mistake) const
    {
        Told rest = fact;
        if (fact.what == What::Absence)
            rest.days.debut = addDays(mistake.days.fin, 1);
        if (fact.what == What::Bonus)
            rest.amount -= mistake.amount;
        return happens(rest, true);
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

} // namespace

Recit tell(const Person& person, Opening opening, bool isLate)
{
    return Telling(person, opening, isLate).everything();
}

} // namespace ravo::law
