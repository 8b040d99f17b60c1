#include "law/told_shifts.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/week_grid.h"
#include "core/payroll/periods/pay_arrears.h"
#include "core/payroll/periods/salary_raise.h"
#include "core/runtime/calendar.h"
#include "law/plannings.h"
#include "support/payroll/told_lives.h"

#include <QRegularExpression>
#include <QScopedValueRollback>

#include <algorithm>

namespace ravo::law {
namespace {

using test::Geste;
using test::Recit;

// What is learnt late is paid by the month after.
constexpr int months = monthsWithFacts + 2;

// The items of the standard plan.
enum Item {
    PayOfTheMonth = 190,
    LeaveTaken = 500,
    LeavePaid = 510,
    UntakenLeave = 520,
    MoreUntakenLeave = 527,
    Contributions = 1000,
    Meals = 8130
};

void createPlanning(int number, const Post& post)
{
    createWeek(number, post.name, post.onHolidays, post.week);
    if (!post.otherWeek)
        return;
    const int weeks[] = {number, number + int(posts.size())};
    createWeek(weeks[1], post.name, post.onHolidays, *post.otherWeek);
    takeTurns(number, weeks);
}

// --- What the user does

Geste clocks(DayNumber day, Shift shift)
{
    return test::clocked({{day, shift.start, shift.end}});
}

constexpr int partsAt = 60;
bool partsAfterMidnight(Shift shift)
{
    return shift.end < shift.start && shift.end > partsAt;
}

Geste clocksInTwo(DayNumber day, Shift shift)
{
    return partsAfterMidnight(shift)
               ? test::clocked({{day, shift.start, partsAt}, {day, partsAt, shift.end}})
               : clocks(day, shift);
}

// In the weekly grid.
Geste doesNotWork(DayNumber day)
{
    return [=](const QString& matricule) {
        test::onTime(matricule, [=](ContexteEvaluation& contexte) {
            constexpr int hoursWorked = 1;
            GrilleHebdomadaire week(GrilleHebdomadaire::Reelle);
            week.load(contexte, day);
            week.enter(contexte, hoursWorked, daysBetween(week.semaine().debut, day), 0);
            return week.save(contexte);
        });
    };
}

Geste isAway(const char* nature, Periode days, std::optional<double> number)
{
    return [=](const QString& matricule) { test::isAbsent(matricule, nature, days, number); };
}

Geste happens(const Fact& fact)
{
    return fact.nature == clocked ? clocks(fact.days.debut, fact.shift)
                                  : isAway(fact.nature, fact.days, fact.hours);
}

// Printing tells which payslips have changed.
void calculated(const QString& matricule)
{
    test::enterPayslip(matricule,
                       [](BulletinEnSaisie& payslip) { EXPECT_TRUE(payslip.compute()); });
}

void generatesPlanning(const QString& matricule)
{
    test::onTime(matricule, [](ContexteEvaluation& contexte) {
        const Periode month = SocieteCourante->DonnePAI().DonneMoisDePaie();
        GHR_GenereEtValoriseTemps(contexte, {.periode = month, .automatique = true});
        return true;
    });
}

// In Augmentation des salaires.
Geste raisesLate(Raise raise, GenreSalaire kind)
{
    return [=](const QString& matricule) {
        FileOwner owner;
        ASSERT_TRUE(found(ChercheSalarie(owner.files().add<F_SAL>(), matricule)));
        const RegleAugmentation rule{.taux = Operand::ofValue(raise.percent),
                                     .arrondi = ArrondiAugmentation::Aucun,
                                     .avecRappel = true};
        AugmentationDesSalaires raises(owner, rule,
                                       {.simulation = false, .dateEffet = addDays(raise.from, -1)});
        const Augmentation raised = raises.augmente(kind);
        EXPECT_TRUE(raised.issue == Augmentation::Augmente || raised.issue == Augmentation::Parti);
        EXPECT_TRUE(raises.commit());
    };
}

class Telling {
public:
    Telling(const ToldShifts& told, Opening opening)
        : shifts_(told.shifts), way_(told.way), opening_(opening),
          start_(std::max(opening.firstDay(1), told.shifts.hired)), end_(lastDayHere())
    {
    }

    Recit everything()
    {
        // Before what changes on that day.
        if (const DayNumber day = addDays(opening_.firstDay(2), 15);
            way_ == WayToTell::InTwoPayslips && day <= end_)
            endPayslipBefore(day);
        tellContract();
        for (const auto& [month, bonus] : shifts_.bonuses)
            on(addDays(opening_.firstDay(month + 1), -1),
               test::typed(PayOfTheMonth, Element::MontantSalarial, bonus));
        if (way_ == WayToTell::AsPlanned || shifts_.forTheSeason)
            clockPlannedDays();
        if (hasNightsInTwo())
            bringFiles();
        if (isByTheMonth())
            bringCallOuts();
        if (way_ == WayToTell::WithAMistake) {
            on(shifts_.mistake.days.debut, happens(shifts_.mistake));
            late(shifts_.mistake, takesBack(shifts_.mistake));
        }
        for (const Fact& fact : shifts_.facts)
            tell(fact);
        if (way_ == WayToTell::PlannedWrong)
            planWrongFirst();
        std::ranges::stable_sort(gestes_, {}, &Dated::day);
        Recit recit;
        for (const auto& [day, geste, isAfterwards] : gestes_)
            recit.push_back({opening_.monthOf(day), geste, isAfterwards});
        return recit;
    }

private:
    // As far as payroll knows, until it learns better.
    DayNumber lastDayHere() const
    {
        if (shifts_.left == 0)
            return addDays(opening_.firstDay(months + 1), -1);
        return way_ == WayToTell::GoneLate
                   ? addDays(opening_.firstDay(opening_.monthOf(shifts_.left) + 2), -1)
                   : shifts_.left;
    }

    void on(DayNumber day, const Geste& geste) { gestes_.push_back({day, geste}); }
    void late(const Fact& fact, const Geste& geste, int monthsLater = 1)
    {
        const int month = opening_.monthOf(fact.days.debut) + monthsLater;
        if (month > opening_.monthOf(end_)) {
            on(opening_.firstDay(month), test::furtherPayslip(true));
            on(opening_.firstDay(month + 1), test::furtherPayslip(false));
        }
        on(opening_.firstDay(month), geste);
    }

    void tellContract()
    {
        const double salary = shifts_.agreed.front().salary;
        on(start_, test::hired(shifts_.hired, 0, salary));
        on(start_, [](const QString& matricule) {
            test::enterPayslip(matricule, [](BulletinEnSaisie& payslip) {
                payslip.addRubrique(test::itemOf(Meals));
            });
        });
        if (shifts_.hired < start_)
            on(start_, test::edited([=](SaisieSalarie& saisie) {
                   auto& leave = saisie.fiche.FP_Conges_;
                   leave.ResteAPrendre = 25;
                   leave.AcquisPrecedent = 30;
                   leave.CumulsBrutPrecedent = 12 * salary;
               }));
        for (const Agreed& agreed : shifts_.agreed) {
            if (agreed.from != start_ && isAmendedLate()) {
                isAmendedAfterTheClosing(agreed);
                continue;
            }
            const bool isAmended =
                agreed.from != start_ && (shifts_.amended || way_ == WayToTell::InOnePayslip);
            if (agreed.from != start_ && !isAmended)
                endPayslipBefore(agreed.from);
            on(agreed.from, agrees(agreed, isAmended));
            if (shifts_.planned)
                on(agreed.from, generatesPlanning);
        }
        if (shifts_.raise)
            isRaised(*shifts_.raise);
        if (way_ == WayToTell::GoneLate) {
            on(addDays(end_, 1), test::leavesOn(shifts_.left));
            on(addDays(end_, 1), test::furtherPayslip(true));
        } else if (shifts_.left != 0) {
            on(shifts_.left, test::leavesOn(shifts_.left));
        }
        for (int month = opening_.monthOf(start_) + 1;
             shifts_.planned && month <= opening_.monthOf(end_); ++month)
            on(opening_.firstDay(month), generatesPlanning);
    }

    bool isAmendedLate() const
    {
        return way_ == WayToTell::AmendedLate || way_ == WayToTell::AmendedLateAndClocked ||
               way_ == WayToTell::AmendedOnceClocked || way_ == WayToTell::AmendedAndCorrected ||
               way_ == WayToTell::AmendedOnceTold;
    }

    void isAmendedAfterTheClosing(const Agreed& agreed)
    {
        const int months = 1 + int(shifts_.seed % 2);
        const DayNumber told = opening_.firstDay(opening_.monthOf(agreed.from) + months);
        on(told, agrees(agreed, true));
        if (shifts_.planned)
            on(told, generatesPlanning);
        if (way_ == WayToTell::AmendedLate || way_ == WayToTell::AmendedOnceTold)
            return;
        const DayNumber brought = way_ == WayToTell::AmendedOnceClocked ? addDays(told, -1) : told;
        std::vector<test::ClockedLine> lines;
        for (DayNumber day = agreed.from; day < told; day = addDays(day, 1)) {
            const Shift shift = clockedOn(day);
            const bool isAway = std::ranges::any_of(shifts_.facts, [=](const Fact& fact) {
                return fact.nature != clocked && contient(fact.days, day);
            });
            if (way_ == WayToTell::AmendedAndCorrected && !isAway && plannedBefore(day) != off)
                on(day, clocks(day, plannedBefore(day)));
            if (shift != off)
                lines.push_back({day, shift.start, shift.end});
            else if (!isAway && plannedBefore(day) != off)
                on(brought, doesNotWork(day));
        }
        on(brought, test::clocked(lines));
    }

    // By what payroll knew then.
    Shift plannedBefore(DayNumber day) const
    {
        Shifts known = shifts_;
        known.agreed.resize(1);
        return plannedOn(known, day);
    }

    void isRaised(Raise raise)
    {
        const int month = opening_.monthOf(raise.from);
        if (way_ == WayToTell::RaisedLate)
            return on(opening_.firstDay(month + 1),
                      raisesLate(raise, shifts_.byTheHour ? GenreSalaire::Horaire
                                                          : GenreSalaire::Mensuel));
        const bool isLate = way_ == WayToTell::RaisedOnceTold;
        const bool isDated = isLate || raise.from != opening_.firstDay(month);
        const double salary = shifts_.agreed.front().salary * (1 + raise.percent / 100.0);
        const DayNumber told = isLate ? opening_.firstDay(month + 2) : raise.from;
        on(told, test::edited([=, byTheHour = shifts_.byTheHour](SaisieSalarie& saisie) {
               if (isDated)
                   saisie.fiche.FP_Affectation_.DateEntree = raise.from;
               auto& his = saisie.valeurs.salaire;
               (byTheHour ? his.SalaireHoraire : his.SalaireBase) =
                   Operand::ofValue(salary, Operand::Entered);
           }));
    }

    Geste agrees(const Agreed& agreed, bool isAmended) const
    {
        return test::edited([=, isPlanned = way_ != WayToTell::WithoutPlanning,
                             byTheHour = shifts_.byTheHour,
                             isForTheSeason = shifts_.forTheSeason](SaisieSalarie& saisie) {
            if (isAmended) {
                saisie.fiche.FP_Affectation_.DateEntree = agreed.from;
                EXPECT_TRUE(gardeSesSemainesAvant(
                    saisie.lue, agreed.from, codeDuPlanning(firstPlanning + int(agreed.post))));
            }
            auto& salary = saisie.valeurs.salaire;
            if (byTheHour)
                saisie.changeTypeDeSalaire(TypeSalaire::Horaire);
            (byTheHour ? salary.SalaireHoraire : salary.SalaireBase) =
                Operand::ofValue(agreed.salary, Operand::Entered);
            salary.HoraireBase = Operand::ofValue(posts[agreed.post].hours, Operand::Entered);
            saisie.fiche.FP_GHR_CodePAM =
                isPlanned ? codeDuPlanning(firstPlanning + int(agreed.post)) : QString();
            if (isForTheSeason)
                saisie.fiche.FP_Contrat_.Nature =
                    codeDeTableComplet(TypeTable::NatureContrat, "SAISON");
        });
    }

    // What is told of its days comes first.
    void endPayslipBefore(DayNumber day)
    {
        const Periode paid{std::max(start_, opening_.firstDay(opening_.monthOf(day))),
                           addDays(day, -1)};
        if (paid.debut > paid.fin)
            return;
        on(day, test::periodIs(paid));
        on(day, [](const QString& matricule) { test::closesAloneOn(matricule, 0); });
    }

    void planWrongFirst()
    {
        const std::size_t right = shifts_.agreed.front().post;
        const auto follows = [](std::size_t post) {
            return test::edited([=](SaisieSalarie& saisie) {
                saisie.fiche.FP_GHR_CodePAM = codeDuPlanning(firstPlanning + int(post));
            });
        };
        for (int month = opening_.monthOf(start_); month <= opening_.monthOf(end_); ++month) {
            const DayNumber day = std::max(start_, opening_.firstDay(month));
            on(day, follows((right + 1) % posts.size()));
            on(day, generatesPlanning);
            gestes_.push_back({day, follows(right), test::apresLeCalcul});
            gestes_.push_back({day, generatesPlanning, test::apresLeCalcul});
        }
    }

    void clockPlannedDays()
    {
        const int its = shifts_.forTheSeason ? months : monthsWithFacts;
        const DayNumber last = std::min(end_, addDays(opening_.firstDay(its + 1), -1));
        for (DayNumber day = start_; day <= last; day = addDays(day, 1)) {
            const Shift planned = plannedOn(shifts_, day);
            if (planned != off && std::ranges::none_of(shifts_.facts, [=](const Fact& fact) {
                    return fact.days.debut <= day && day <= fact.days.fin;
                }))
                on(day, clocks(day, planned));
        }
    }

    bool hasNightsInTwo() const
    {
        return way_ == WayToTell::DatedByNight || way_ == WayToTell::DatedByMorning;
    }

    bool isByTheMonth() const
    {
        return way_ == WayToTell::InOneFile || way_ == WayToTell::LastOneLate;
    }

    void bringCallOuts()
    {
        std::map<int, std::vector<test::ClockedLine>> files;
        for (const Fact& fact : shifts_.facts) {
            if (fact.nature == clocked && !isLate(fact))
                files[opening_.monthOf(fact.days.debut)].push_back(
                    {fact.days.debut, fact.shift.start, fact.shift.end});
        }
        for (const auto& [month, lines] : files)
            on(addDays(opening_.firstDay(month + 1), -1), test::clocked(lines, true));
    }

    bool isLate(const Fact& fact) const
    {
        return way_ == WayToTell::Late || way_ == WayToTell::GoneLate ||
               way_ == WayToTell::RaisedOnceTold || way_ == WayToTell::AmendedOnceTold ||
               (way_ == WayToTell::LastOneLate && &fact == &shifts_.facts.back());
    }

    Shift clockedOn(DayNumber day) const
    {
        const auto fact = std::ranges::find_if(shifts_.facts, [=](const Fact& each) {
            return each.days.debut <= day && day <= each.days.fin;
        });
        return fact == shifts_.facts.end() ? plannedOn(shifts_, day) : fact->shift;
    }

    // Of his last month all is in one file.
    void bringFiles()
    {
        const DayNumber last = std::min(end_, addDays(opening_.firstDay(monthsWithFacts + 1), -1));
        std::map<int, std::vector<test::ClockedLine>> files;
        for (DayNumber day = start_; day <= last; day = addDays(day, 1)) {
            const Shift shift = clockedOn(day);
            if (shift == off)
                continue;
            const bool inTwo = partsAfterMidnight(shift);
            files[opening_.monthOf(day)].push_back({day, shift.start, inTwo ? partsAt : shift.end});
            const DayNumber date = way_ == WayToTell::DatedByMorning ? addDays(day, 1) : day;
            if (inTwo)
                files[std::min(opening_.monthOf(date), opening_.monthOf(end_))].push_back(
                    {date, partsAt, shift.end});
        }
        for (const auto& [month, lines] : files)
            on(std::min(end_, addDays(opening_.firstDay(month + 1), -1)), test::clocked(lines));
    }

    void tell(const Fact& fact)
    {
        if (fact.nature == clocked && (hasNightsInTwo() || (isByTheMonth() && !isLate(fact))))
            return;
        if (way_ == WayToTell::Corrected && fact.nature == clocked) {
            on(fact.days.debut,
               clocks(fact.days.debut, {fact.shift.start, (fact.shift.end + 90) % (24 * 60)}));
            late(fact, happens(fact));
        } else if (const double hours = extraHours(shifts_, fact);
                   way_ == WayToTell::AsExtraHours && hours > 0) {
            on(fact.days.debut, isAway("0320", fact.days, hours));
        } else if (way_ == WayToTell::GivenAgain && fact.days.debut == fact.days.fin &&
                   fact.nature != onLeave) {
            const DayNumber day = fact.days.debut;
            const bool isWork = fact.nature == clocked;
            const Geste given = isWork ? clocksInTwo(day, fact.shift) : happens(fact);
            on(day, given);
            late(fact, isWork ? doesNotWork(day) : takesBack(fact));
            late(fact, given, 2);
        } else if (fact.nature != clocked && !fact.hours && isAboutAbsences()) {
            tellAbsence(fact);
        } else if (way_ == WayToTell::OnceCalculated) {
            gestes_.push_back({fact.days.debut, happens(fact), test::apresLeCalcul});
            gestes_.push_back({fact.days.debut, calculated, test::apresLeCalcul});
        } else if (isLate(fact)) {
            late(fact,
                 fact.nature == clocked && isByTheMonth()
                     ? test::clocked({{fact.days.debut, fact.shift.start, fact.shift.end}}, true)
                     : happens(fact));
        } else {
            on(fact.days.debut, happens(fact));
        }
    }

    bool isAboutAbsences() const
    {
        return way_ == WayToTell::InParts || way_ == WayToTell::WithHours ||
               way_ == WayToTell::TooShort || way_ == WayToTell::TooLong;
    }

    void tellAbsence(const Fact& fact)
    {
        const auto [first, last] = fact.days;
        if (way_ == WayToTell::WithHours) {
            Fact typed = fact;
            if (fact.nature == unpaid)
                typed.hours = hoursOfAbsence(shifts_, fact.days);
            return on(first, happens(typed));
        }
        if (way_ == WayToTell::TooLong && canBeLonger(shifts_, fact)) {
            const DayNumber more = addDays(last, 1);
            on(first, isAway(fact.nature, {first, more}, {}));
            const Fact back{.nature = fact.nature, .days = {more, more}};
            return late(back, takesBack(back));
        }
        if (first == last || way_ == WayToTell::TooLong)
            return on(first, happens(fact));
        const DayNumber cut = way_ == WayToTell::TooShort
                                  ? addDays(last, -1)
                                  : addDays(first, daysBetween(first, last) / 2);
        on(first, isAway(fact.nature, {first, cut}, {}));
        const Fact rest{.nature = fact.nature, .days = {addDays(cut, 1), last}};
        if (way_ == WayToTell::TooShort)
            late(rest, happens(rest));
        else
            on(rest.days.debut, happens(rest));
    }

    Geste takesBack(const Fact& fact) const
    {
        const DayNumber day = fact.days.debut;
        const Shift planned = plannedOn(shifts_, day);
        if (fact.nature == clocked)
            return planned == off ? doesNotWork(day) : clocks(day, planned);
        const double hours = fact.hours.value_or(planned.hours());
        return isAway(fact.nature, fact.days, fact.nature == onLeave ? -1 : -hours);
    }

    struct Dated {
        DayNumber day;
        Geste geste;
        bool isAfterwards = false; // once the month is calculated
    };
    const Shifts& shifts_;
    const WayToTell way_;
    const Opening opening_;
    const DayNumber start_, end_; // his days here
    std::vector<Dated> gestes_;
};

// That a remark tells to type. Nobody does, so each month names again all that is owed.
double arrearsIn(const QStringList& remarks)
{
    static const QRegularExpression named("tapez (-?[0-9\\s\u00a0\u202f]+,[0-9]{2}) sur « Rappel");
    double owed = 0;
    for (const QString& remark : remarks) {
        if (const auto match = named.match(remark); match.hasMatch())
            owed = match.captured(1).remove(QRegularExpression("\\s")).replace(',', '.').toDouble();
    }
    return owed;
}

// Reads what the program says without minding the transaction around the whole company.
class Reader : public test::RecordedInteraction {
    int showMessage(const BoxMessage&) override { return Reponse::Non; }
};

} // namespace

void countPremiums()
{
    for (const char* premium : {"TX_DIMANCH", "TX_FERIE", "TX_NUIT"})
        test::constantIs(premium, 25);
    test::constantIs("PAN_PRIX", 1);
    for (const char* isCounted : {"DIM_COMPTE", "FER_COMPTE", "NUI_COMPTE"})
        test::constantIs(isCounted, 1);
}

void createPlannings()
{
    for (std::size_t rank = 0; rank < posts.size(); ++rank)
        createPlanning(firstPlanning + int(rank), posts[rank]);
}

double extraHours(const Shifts& shifts, const Fact& fact)
{
    constexpr double fullTime = 151.67;
    constexpr int night = 21 * 60, morning = 6 * 60;
    const Post& post = posts[shifts.agreed.front().post];
    const DayNumber day = fact.days.debut;
    const Periode week{DonneLundiDeLaSemaine(day), DonneDimancheDeLaSemaine(day)};
    const bool isWhole =
        shifts.agreed.front().from <= week.debut && (shifts.left == 0 || shifts.left >= week.fin);
    if (fact.nature != clocked || fact.shift.end > night || fact.shift.start < morning ||
        shifts.agreed.size() > 1 || post.hours >= fullTime || !isWhole || post.otherWeek ||
        std::ranges::any_of(post.week, [](Shift shift) { return shift.end > night; }) ||
        std::ranges::any_of(shifts.facts, [&](const Fact& other) {
            return other.days.debut != day && other.days.debut <= week.fin &&
                   week.debut <= other.days.fin;
        }))
        return 0;
    for (int rank = 0; rank < int(post.week.size()); ++rank) {
        if (plannedOn(shifts, addDays(week.debut, rank)) != post.week[rank])
            return 0; // a public holiday that he has off
    }
    return fact.shift.hours() - plannedOn(shifts, day).hours();
}

double hoursOfAbsence(const Shifts& shifts, Periode days)
{
    double hours = 0;
    for (DayNumber day = days.debut; day <= days.fin; day = addDays(day, 1))
        hours += weekdayOf(shifts, day).hours();
    return hours;
}

bool canBeLonger(const Shifts& shifts, const Fact& fact)
{
    const DayNumber more = addDays(fact.days.fin, 1);
    return plannedOn(shifts, more) != off && (shifts.left == 0 || more <= shifts.left) &&
           (fact.nature != onLeave || plannedOn(shifts, addDays(more, 1)) != off) &&
           std::ranges::none_of(shifts.agreed,
                                [=](const Agreed& agreed) { return agreed.from == more; }) &&
           std::ranges::none_of(shifts.facts, [=](const Fact& other) {
               return other.days.debut <= more && more <= other.days.fin;
           });
}

std::vector<PaidShifts> pay(const std::vector<ToldShifts>& told, Opening opening)
{
    test::ToldLives company(opening.year, opening.month);
    // Nothing has to outlive this company, so nothing waits for the disk.
    const Transaction undone;
    const Reader user;
    const QScopedValueRollback<CalculDuRappel> program(calculDuRappel(), rappelDeSalaire);
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    countPremiums();
    createPlannings();
    if (std::ranges::any_of(told, [](const ToldShifts& each) { return each.shifts.inPairs; })) {
        constexpr int pair = 2;
        countOvertimeTogether(pair);
        for (std::size_t rank = teams; rank < posts.size(); ++rank)
            countsTogether(firstPlanning + int(rank), pair);
    }
    std::vector<Recit> tellings;
    for (const ToldShifts& each : told)
        tellings.push_back(Telling(each, opening).everything());
    std::vector<test::Employe> employees;
    for (const Recit& telling : tellings)
        employees.push_back(
            {QString::number(employees.size() + 1).rightJustified(6, '0'), telling});
    company.play(employees, months);

    std::vector<PaidShifts> paid(told.size());
    for (std::size_t rank = 0; rank < told.size(); ++rank) {
        paid[rank].remarks = employees[rank].remarques;
        paid[rank].arrears = arrearsIn(paid[rank].remarks);
    }
    const auto of = [&](const auto& line) -> PaidShifts& {
        return paid[line.SA_Matricule.text().toInt() - 1];
    };
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        if (line.HU_Constante == Cumul::Brut)
            of(line).gross += line.HU_ValeurCumul;
    }
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        PaidShifts& his = of(line);
        if (line.HB_Rubrique == Meals)
            his.meals += line.HB_Montant;
        if (line.HB_Rubrique >= Contributions)
            continue;
        his.items[line.HB_Rubrique] += line.HB_Montant;
        if (line.HB_Rubrique == LeavePaid || line.HB_Rubrique == UntakenLeave ||
            line.HB_Rubrique == MoreUntakenLeave)
            his.leavePaid += line.HB_Montant;
        if (line.HB_Rubrique == LeaveTaken)
            his.leave -= line.HB_Montant;
    }
    for (PaidShifts& his : paid)
        his.leave += his.leavePaid;
    return paid;
}

} // namespace ravo::law
