#include "law/paid_lives.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/sheets/sheets.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/time_tables.h"
#include "core/runtime/calendar.h"
#include "law/life_text.h"
#include "law/workbooks.h"
#include "scenarios/lawful_year.h"
#include "support/payroll/told_lives.h"

#include <cmath>

namespace ravo::law {
namespace {

using std::chrono::days;
using test::edited;
using test::Geste;
using test::Recit;

// The items of the standard plan.
enum Item {
    Salary = 100,
    EquivalentHours = 104,
    SalaryOfBefore = 110,
    Commissions = 190,
    Overtime = 200,
    OvertimeBeyond = 210,
    ComplementaryHours = 220,
    ComplementaryBeyond = 230,
    MonthlyPremium = 300,
    SeniorityPremium = 301,
    VariablePay = 305,
    SingleBonus = 310,
    LeavePaid = 510,
    UntakenLeave = 520,
    LeaveOfNotice = 525,
    MoreUntakenLeave = 527,
    CompanyCar = 600,
    EndOfContract = 610,
    NegativeNet = 8550,
    GeneralReduction = 7600,
    ReductionOfPension = 7610,
};

// The hours that are typed each month.
constexpr int typedOvertime = 90, typedBeyond = 91, typedComplementary = 92;

constexpr Byte monthly = 0; // type of salary

DayNumber dayNumber(Day day)
{
    return fromQDate(dateOf(day));
}

Periode periodOf(Days days)
{
    return {dayNumber(days.first), dayNumber(days.last)};
}

Operand entered(double value)
{
    return Operand::ofValue(value, Operand::Entered);
}

double hundredths(double value)
{
    return std::round(value * 100) / 100;
}

// --- Plannings

// The weeks that people have, each with its weekly model.
class Plannings {
public:
    QString codeOf(const std::optional<Week>& week)
    {
        if (!week)
            return {};
        const auto known = std::ranges::find(weeks_, *week);
        const int rank = int(known - weeks_.begin());
        if (known == weeks_.end())
            create(*week);
        return codeDuPlanning(first + rank);
    }

    // The weeks of the context's employee that start in these days have those hours.
    bool frees(ContexteEvaluation& contexte, const std::vector<Days>& free, const Week& its)
    {
        const int light = codeOf(its).toInt();
        const QString code = contexte.fiche->FP_GHR_CodePAM.text();
        const PlanningAnnuel his{.type = TypeCalendrier::PlanningSalarie,
                                 .modeleHebdomadaire = code.toInt(),
                                 .code = code,
                                 .salarie = contexte.salarie->SA_No_Salarie};
        const auto calendars = openFile<F_GHRCAL>();
        CalendrierAnnuel weeks = GHR_ConstruitCalendrierAnnuel(calendars, his);
        for (SemaineCalendrier& week : weeks) {
            week.saisie = std::ranges::any_of(
                free, [&](const Days& days) { return contient(periodOf(days), week.debut); });
            week.modele = week.saisie ? light : week.modele;
        }
        return GHR_EnregistreCalendrier(calendars, his, weeks);
    }

private:
    void create(const Week& week)
    {
        const auto models = openFile<F_PARFOR_GHR_PSEM>();
        PARFOR_PrepareCleGHRPSEM(*models, first + int(weeks_.size()));
        auto& model = models->GS_.P_;
        model.Libelle = QString("Semaine %1").arg(weeks_.size() + 1);
        model.Jour_Ferie = model.Jour_Ferme = 1;
        for (int day = 0; day < int(week.size()); ++day)
            model.Jours_[(Lundi + day) % week.size()].HTrav = week[day];
        chomeSelonSesHeures(*models);
        EXPECT_TRUE(accordePlanningDuModele(*models, true) && written(SCREER(models)));
        weeks_.push_back(week);
    }

    static constexpr int first = 10;
    std::vector<Week> weeks_;
};

// --- What the user does

// By Nature, by Away and by Leaving.
constexpr const char* contracts[] = {"CDI", "CDD", "SAISON"};
constexpr const char* natures[] = {"0100", "0110", "0120", "0200"};
constexpr const char* reasons[] = {"DEM", "LIC", "FIN"};

bool goesOn(const Contract& before, const Contract& contract)
{
    return before.nature != Nature::Permanent && contract.nature == Nature::Permanent &&
           endOf(before) && *endOf(before) + days(1) == contract.hired;
}

class Telling {
public:
    // Without workbooks, everything is typed.
    Telling(const Life& life, Plannings& plannings, Workbooks* workbooks)
        : life_(life), due_(due(life)), plannings_(plannings), workbooks_(workbooks)
    {
    }

    Recit everything()
    {
        for (const Contract& contract : life_.contracts)
            tell(contract);
        for (Month month = monthOf(life_.contracts.front().hired);
             life_.planned && month <= test::ToldLives::lastMonth; ++month)
            in(month, generatesPlanning);
        for (const Absence& absence : life_.absences)
            tell(absence);
        for (const Payment& payment : life_.payments)
            tell(payment);
        for (const MoreHours& more : life_.moreHours)
            tell(more);
        for (const Car& car : life_.cars) {
            has(monthOf(car.days.first), CompanyCar, Element::MontantSalarial, car.value);
            in(monthOf(car.days.last) + 1, givenUp(CompanyCar));
        }
        typeHoursAndRights();
        for (const Month month : life_.secondPayslips)
            in(month, paidUntil15(month));
        if (life_.contracts.front().hiredTold != 0)
            payLate(life_.contracts.front());
        return recit_;
    }

private:
    void in(Month month, const Geste& geste)
    {
        if (month <= test::ToldLives::lastMonth)
            recit_.push_back({month, geste});
    }

    // What happened before his hiring was known is told then, month by month.
    void payLate(const Contract& contract)
    {
        Recit late;
        for (Month month = monthOf(contract.hired); month < contract.hiredTold; ++month) {
            for (const test::Fait& fact : recit_) {
                if (fact.mois == month)
                    late.push_back({contract.hiredTold, fact.geste});
            }
            const Days paid{std::max(contract.hired, firstDay(month)),
                            firstDay(month + 1) - days(1)};
            late.push_back({contract.hiredTold, [paid](const QString& matricule) {
                                test::enterPayslip(matricule, [=](BulletinEnSaisie& payslip) {
                                    payslip.entete.debut = dayNumber(paid.first);
                                    payslip.entete.fin = dayNumber(paid.last);
                                });
                                test::closesAloneOn(matricule, 0);
                            }});
        }
        std::ranges::copy_if(recit_, std::back_inserter(late), [&](const test::Fait& fact) {
            return fact.mois >= contract.hiredTold;
        });
        recit_ = late;
    }

    // A payslip that is closed within the month has what was told before.
    bool isTyped(Month month) const
    {
        const auto& contracts = life_.contracts;
        return !workbooks_ || month <= contracts.front().hiredTold ||
               std::ranges::count(life_.secondPayslips, month) != 0 ||
               std::ranges::any_of(contracts, [&](const Contract& contract) {
                   return contract.leavingTold == month && &contract != &contracts.back();
               });
    }

    void has(Month month, int item, Element element, double value)
    {
        if (isTyped(month))
            return in(month, test::typed(item, element, value));
        in(month, [=, workbooks = workbooks_](const QString& matricule) {
            workbooks->add(ValueRow{matricule, element, item, value});
        });
    }

    // Among the variables of the month.
    void has(Month month, int cumul, double value)
    {
        if (isTyped(month))
            return in(month, test::typed(cumul, value));
        in(month, [=, workbooks = workbooks_](const QString& matricule) {
            workbooks->add(ValueRow{matricule, {}, cumul, value});
        });
    }

    void isAway(Month month, const char* nature, Days days, std::optional<double> number,
                bool half = false)
    {
        in(month, [=, workbooks = isTyped(month) ? nullptr : workbooks_](const QString& matricule) {
            if (!workbooks)
                test::isAbsent(matricule, nature, periodOf(days), number, half);
            else
                workbooks->add(AbsenceRow{matricule, nature, periodOf(days), number, half});
        });
    }

    static void generatesPlanning(const QString& matricule)
    {
        test::onTime(matricule, [](ContexteEvaluation& contexte) {
            const Periode month = SocieteCourante->DonnePAI().DonneMoisDePaie();
            GHR_GenereEtValoriseTemps(contexte, {.periode = month, .automatique = true});
            return true;
        });
    }

    void tell(const Contract& contract)
    {
        const Month hired = monthOf(contract.hired);
        if (&contract == &life_.contracts.front())
            in(hired, test::hired(dayNumber(contract.hired), 0, contract.terms.front().pay));
        else if (!goesOn(*(&contract - 1), contract))
            returns(hired, contract);
        in(hired, edited([&contract, hasFund = life_.hasFund](SaisieSalarie& saisie) {
               saisie.fiche.FP_Contrat_.Nature =
                   codeDeTableComplet(TypeTable::NatureContrat, contracts[int(contract.nature)]);
               saisie.fiche.FP_Contrat_.DateFint = contract.term ? dayNumber(*contract.term) : 0;
               saisie.fiche.FP_CodeCaisseDeCongesPayes = hasFund;
           }));
        if (life_.formerLeave && &contract == &life_.contracts.front())
            in(hired, edited([leave = *life_.formerLeave](SaisieSalarie& saisie) {
                   auto& conges = saisie.fiche.FP_Conges_;
                   conges.ResteAPrendre = leave.left;
                   conges.AcquisPrecedent = 30;
                   conges.CumulsBrutPrecedent = leave.pay;
               }));
        for (const Terms& terms : contract.terms) {
            in(terms.from, agreed(contract, terms));
            if (terms.drives)
                in(terms.from, given(EquivalentHours));
        }
        if (!contract.free.empty())
            in(hired, [&plannings = plannings_, &contract](const QString& matricule) {
                test::onTime(matricule, [&](ContexteEvaluation& contexte) {
                    return plannings.frees(contexte, contract.free, contract.freeWeek);
                });
            });
        if (contract.prolonged)
            in(monthOf(*contract.term), edited([&](SaisieSalarie& saisie) {
                   saisie.fiche.FP_Contrat_.DateFint = dayNumber(*contract.prolonged);
               }));
        const bool last = &contract == &life_.contracts.back();
        const std::optional<Day> end = endOf(contract);
        if (end && (last || !goesOn(contract, *(&contract + 1)))) {
            const Leaving reason = contract.left ? contract.reason : Leaving::EndOfTerm;
            const Month told = contract.leavingTold != 0 ? contract.leavingTold : monthOf(*end);
            in(told, test::leavesOn(dayNumber(*end), reasons[int(reason)]));
            givesLeaveBack(contract, told);
            // His next contract has a payslip of its own.
            if (!last && told == monthOf(*end) && monthOf((&contract + 1)->hired) == told)
                in(told, [](const QString& matricule) { test::closesAloneOn(matricule, 0); });
            if (told > monthOf(*end)) {
                in(told, test::furtherPayslip(true));
                if (hasPremium(told))
                    has(told, premiumItem(), Element::MontantSalarial, 0);
                // Who comes back in that month is paid the end of his former contract first.
                const bool isBack = !last && monthOf((&contract + 1)->hired) == told;
                if (isBack && !life_.cars.empty())
                    in(told, givenUp(CompanyCar));
                if (isBack || contract.settledAlone)
                    in(told, [](const QString& matricule) { test::closesAloneOn(matricule, 0); });
                in(isBack ? told : told + 1, test::furtherPayslip(false));
            }
            // What he is paid later has a payslip of its own.
            for (Month month = told + 1; last && month <= test::ToldLives::lastMonth; ++month) {
                if (!learnsMore(month) && !learnsMore(month - 1))
                    continue;
                in(month, test::furtherPayslip(learnsMore(month)));
                if (hasPremium(month))
                    has(month, premiumItem(), Element::MontantSalarial, 0);
            }
        }
    }

    // The calculation asks for the days of leave that closed months counted after the departure.
    // For his employer those that a fund pays are an absence, which withheld them.
    void givesLeaveBack(const Contract& contract, Month told)
    {
        if (life_.hasFund)
            return;
        for (const Absence& absence : life_.absences) {
            Life alone{.contracts = {contract}, .absences = {absence}};
            alone.contracts.front().leavingTold = 1;
            double days = 0;
            for (const int sign : {-1, 1}) {
                const std::vector<Due> months = due(alone);
                for (Month month = 1; month < told; ++month)
                    days += sign * months[month - 1].taken;
                alone.contracts.front().left = {};
            }
            if (days > 0)
                isAway(told, natures[int(Away::PaidLeave)], absence.days, -days);
        }
    }

    Life upTo(const Contract& contract) const
    {
        Life former = life_;
        former.contracts.resize(&contract - life_.contracts.data() + 1);
        return former;
    }

    // His former premium, which the calculation names, isn't his any more.
    void returns(Month month, const Contract& contract)
    {
        in(month, test::hireDateIs(dayNumber(contract.hired)));
        if (hasPremium(month))
            has(month, premiumItem(), Element::MontantSalarial, 0);
    }

    Geste agreed(const Contract& contract, const Terms& terms)
    {
        const QString planning = plannings_.codeOf(terms.week);
        return edited([&, planning](SaisieSalarie& saisie) {
            ValeursSalaire& salary = saisie.valeurs.salaire;
            saisie.changeTypeDeSalaire(contract.byTheHour ? TypeSalaire::Horaire : monthly);
            (contract.byTheHour ? salary.SalaireHoraire : salary.SalaireBase) = entered(terms.pay);
            salary.HoraireBase = saisie.valeurs.horaireReference = entered(terms.hours);
            saisie.fiche.FP_GHR_CodePAM = planning;
        });
    }

    // Of an unpaid absence the hours are typed. Those of a contract that is still to change aren't
    // known: its dates suffice.
    void tell(const Absence& absence)
    {
        std::optional<double> number;
        const Contract& contract = contractOn(absence.days.first);
        if (absence.kind == Away::UnpaidAbsence &&
            &termsOf(contract, monthOf(absence.days.first)) ==
                &termsOf(contract, monthOf(absence.days.last))) {
            number = 0;
            for (Day day = absence.days.first; day <= absence.days.last; day += days(1))
                *number += hundredths(hoursOn(contractOn(day), day)) / (absence.halfDay ? 2 : 1);
        }
        isAway(absence.told != 0 ? absence.told : monthOf(absence.days.first),
               natures[int(absence.kind)], absence.days, number,
               absence.halfDay && absence.days.first == absence.days.last);
    }

    void tell(const Payment& payment)
    {
        const int item = payment.kind == Extra::Bonus         ? VariablePay
                         : payment.kind == Extra::Commission  ? Commissions
                         : payment.kind == Extra::YearlyBonus ? SingleBonus
                                                              : premiumItem();
        has(payment.month, item, Element::MontantSalarial, payment.amount);
    }

    void tell(const MoreHours& more)
    {
        if (more.hours < 0) // they aren't among those that are typed
            return;
        const bool partTime = termsIn(more.month).hours < legalHours;
        has(more.month, partTime ? typedComplementary : typedOvertime, more.hours);
        if (more.stillMore != 0)
            has(more.month, typedBeyond, more.stillMore);
    }

    static Geste given(int item)
    {
        return [=](const QString& matricule) {
            test::enterPayslip(matricule, [=](BulletinEnSaisie& payslip) {
                EXPECT_TRUE(payslip.addRubrique(test::itemOf(item)));
            });
        };
    }

    static Geste givenUp(int item)
    {
        return [=](const QString& matricule) {
            test::enterPayslip(matricule, [=](BulletinEnSaisie& payslip) {
                payslip.removeRubrique(test::itemOf(item));
            });
        };
    }

    // What comes in full each month is on both payslips, unless he takes it off the second. Each
    // has half of the hours that are typed.
    Geste paidUntil15(Month month) const
    {
        const Periode half{dayNumber(firstDay(month)), dayNumber(firstDay(month) + days(14))};
        const bool hours = isEmployedByTheHour(month);
        const double rest = hundredths(due_[month - 1].hours) - ofFirstPayslip(month);
        const bool premium = hasPremium(month);
        const bool car = std::ranges::any_of(life_.cars, [=](const Car& car) {
            return monthOf(car.days.first) <= month && month <= monthOf(car.days.last);
        });
        return [=, item = premiumItem()](const QString& matricule) {
            test::periodIs(half)(matricule);
            test::closesAloneOn(matricule, 0);
            if (hours)
                test::typed(Cumul::HeuresPeriode, rest)(matricule);
            if (premium)
                test::typed(item, Element::MontantSalarial, 0)(matricule);
            if (car)
                test::typed(CompanyCar, Element::MontantSalarial, 0)(matricule);
        };
    }

    // The guide asks for the hours of who is paid by the hour, and for the days of leave that an
    // absence learnt late takes off a leave year that is over: they are in his record.
    void typeHoursAndRights()
    {
        Life always = life_;
        std::erase_if(always.absences,
                      [](const Absence& each) { return each.kind != Away::PaidLeave; });
        const std::vector<Due> usual = due(always);
        for (Month month = 1; month <= int(due_.size()); ++month) {
            const Due& his = due_[month - 1];
            if (isEmployedByTheHour(month)) {
                has(month, Cumul::HeuresPeriode, ofFirstPayslip(month));
                // Hours of another rate leave a difference.
                const double rest = his.salary - paidFor(termsIn(month), hundredths(his.hours));
                if (std::abs(rest) > 0.05)
                    has(month, SalaryOfBefore, Element::MontantSalarial, hundredths(rest));
            }
            const double before = his.earnedBefore - usual[month - 1].earnedBefore;
            if (before != 0)
                in(month, edited([=](SaisieSalarie& saisie) {
                       auto& conges = saisie.fiche.FP_Conges_;
                       conges.AcquisPrecedent += before;
                       conges.ResteAPrendre += before;
                   }));
        }
    }

    // Of the hours that are typed for him, when his month may be paid in two parts.
    double ofFirstPayslip(Month month) const
    {
        const double hours = due_[month - 1].hours;
        const bool isHalf = std::ranges::count(life_.secondPayslips, month) != 0;
        return hundredths(isHalf ? hours / 2 : hours);
    }

    static bool isPremium(const Payment& payment)
    {
        return payment.kind == Extra::Premium || payment.kind == Extra::Seniority;
    }

    int premiumItem() const
    {
        return std::ranges::count(life_.payments, Extra::Seniority, &Payment::kind) != 0
                   ? SeniorityPremium
                   : MonthlyPremium;
    }

    bool hasPremium(Month month) const
    {
        return std::ranges::any_of(life_.payments, [=](const Payment& payment) {
            return isPremium(payment) && payment.month <= month;
        });
    }

    bool hasBonus(Month month) const
    {
        return std::ranges::any_of(life_.payments, [=](const Payment& payment) {
            return !isPremium(payment) && payment.month == month;
        });
    }

    // After his last payslip.
    bool learnsMore(Month month) const
    {
        return hasBonus(month) || std::ranges::count(life_.absences, month, &Absence::told) != 0;
    }

    bool isEmployedByTheHour(Month month) const
    {
        return std::ranges::any_of(life_.contracts, [=, this](const Contract& contract) {
            return contract.byTheHour && monthOf(contract.hired) <= month &&
                   (!endOf(contract) || month <= monthOf(*endOf(contract)) ||
                    (&contract == &life_.contracts.back() && learnsMore(month)));
        });
    }

    const Terms& termsIn(Month month) const
    {
        return termsOf(contractOn(firstDay(month + 1) - days(1)), month);
    }

    const Contract& contractOn(Day day) const
    {
        const Contract* found = &life_.contracts.front();
        for (const Contract& contract : life_.contracts) {
            if (contract.hired <= day)
                found = &contract;
        }
        return *found;
    }

    const Life& life_;
    const std::vector<Due> due_;
    Plannings& plannings_;
    Workbooks* const workbooks_;
    Recit recit_;
};

// --- What he was paid

// Of the gross pay; the rest is his salary.
double Due::*partOf(int item)
{
    switch (item) {
    case LeavePaid:
        return &Due::leave;
    case UntakenLeave:
    case LeaveOfNotice:
    case MoreUntakenLeave:
        return &Due::untaken;
    case EndOfContract:
        return &Due::endOfContract;
    case Overtime:
    case OvertimeBeyond:
    case ComplementaryHours:
    case ComplementaryBeyond:
    case Commissions:
    case MonthlyPremium:
    case SeniorityPremium:
    case VariablePay:
    case SingleBonus:
    case CompanyCar:
        return &Due::extras;
    default:
        return nullptr;
    }
}

Month monthOf(DayNumber date)
{
    const CalendarDate day = DateDepuisJour(date);
    return (day.annee - 2026) * 12 + day.mois;
}

class Company : public test::ToldLives {
public:
    explicit Company(Told told)
    {
        if (told != Told::ByHand)
            workbooks.emplace(told);
    }
    std::optional<Workbooks> workbooks;

private:
    void endTelling(int month) override
    {
        if (workbooks)
            workbooks->arrive(month);
    }
    void endClosing(int /*month*/) override
    {
        if (workbooks)
            workbooks->arriveAfterTheClosing();
    }
};

// Reads what the program says without minding the transaction around the whole company.
class Reader : public test::RecordedInteraction {
    int showMessage(const BoxMessage&) override { return Reponse::Non; }
};

} // namespace

std::vector<PaidLife> pay(const std::vector<Life>& lives, const std::function<void()>& atTheEnd,
                          Told told, const std::function<void(const Life&, test::Recit&)>& more)
{
    Company company(told);
    // Nothing has to outlive this company, so nothing waits for the disk.
    const Transaction undone;
    const Reader user;
    EXPECT_TRUE(GHRCAL_VerifieCalendrier(true));
    Plannings plannings;
    std::vector<Recit> tellings;
    for (const Life& life : lives) {
        tellings.push_back(
            Telling(life, plannings, company.workbooks ? &*company.workbooks : nullptr)
                .everything());
        if (more)
            more(life, tellings.back());
    }
    const int digits = told == Told::ByHand ? 6 : 4; // as the company's codes are
    std::vector<test::Employe> employees;
    for (const Recit& telling : tellings)
        employees.push_back(
            {QString::number(employees.size() + 1).rightJustified(digits, '0'), telling});
    company.play(employees);
    if (atTheEnd)
        atTheEnd();

    std::vector<PaidLife> paid;
    for (const test::Employe& employee : employees)
        paid.push_back({.payslips = std::vector<Due>(test::ToldLives::lastMonth),
                        .nets = {},
                        .remarks = employee.remarques,
                        .reported = company.workbooks
                                        ? company.workbooks->reportedOf(employee.matricule)
                                        : QStringList()});
    const auto payslipOf = [&](const auto& line, DayNumber date) -> Due& {
        return paid[line.SA_Matricule.text().toInt() - 1].payslips[monthOf(date) - 1];
    };
    std::map<std::tuple<int, DayNumber, int>, Net> nets;
    for (const F_HCUM& line : records(openFile<F_HCUM>(), 1)) {
        Net& net = nets[{line.SA_Matricule.text().toInt(), line.HU_Date, line.HU_TypeDuBulletin}];
        if (line.HU_Constante == Cumul::Brut)
            payslipOf(line, line.HU_Date).salary += line.HU_ValeurCumul;
        else if (line.HU_Constante == Cumul::NetAPayer)
            net.paid = line.HU_ValeurCumul;
        else if (line.HU_Constante == Cumul::AvantagesEnNature)
            net.inKind = line.HU_ValeurCumul;
    }
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        if (line.HB_Rubrique == NegativeNet)
            nets[{line.SA_Matricule.text().toInt(), line.HB_Date, line.HB_TypeDuBulletin}]
                .takenBack = line.HB_Montant;
        if (double Due::*part = partOf(line.HB_Rubrique)) {
            Due& payslip = payslipOf(line, line.HB_Date);
            payslip.*part += line.HB_Montant;
            payslip.salary -= line.HB_Montant;
        }
    }
    for (const F_HCOT& line : records(openFile<F_HCOT>(), 1)) {
        Due& payslip = payslipOf(line, line.HC_Date);
        payslip.employee += line.HC_Montant_Salarial;
        if (line.HC_Rubrique == GeneralReduction || line.HC_Rubrique == ReductionOfPension)
            payslip.reduction -= line.HC_Montant_Patronal;
        else
            payslip.employer += line.HC_Montant_Patronal;
    }
    for (auto& [payslip, net] : nets) {
        net.month = monthOf(std::get<1>(payslip));
        paid[std::get<0>(payslip) - 1].nets.push_back(net);
    }
    return paid;
}

} // namespace ravo::law
