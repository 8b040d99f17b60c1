#include "core/payroll/calculation/split_leave.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {
namespace {

constexpr int may = 5, november = 11;

// 1 November of the winter in which the day is; 0 from May to October.
DayNumber startOfWinter(DayNumber day)
{
    const CalendarDate date = DateDepuisJour(day);
    const bool isSummer = date.mois >= may && date.mois < november;
    return isSummer ? 0 : JourDepuisDate(1, november, date.annee - (date.mois < may));
}

int daysFor(double split)
{
    constexpr double one = 3, two = 6;
    return split >= two ? 2 : split >= one ? 1 : 0;
}

double valueOf(ContexteEvaluation& contexte, QStringView code, double otherwise)
{
    return contexte.donnees->BSEL_D_LitConstante(code.toString())
               ? CALCCST_CalculUneConstante(contexte, Operand::ofCode(code))
               : otherwise;
}

// Of a closed payslip
struct Leave {
    double taken = 0;
    double added = 0; // below 0 when a departure settles his leave, or when days are taken back
};

// Those of this contract, in order.
std::vector<Leave> closedLeave(const ContexteEvaluation& contexte, Periode periode)
{
    const int salarie = contexte.salarie->SA_No_Salarie;
    const auto bulletins = contexte.donnees->file<F_HAFF>();
    const auto cumuls = contexte.donnees->file<F_HCUM>();
    std::vector<Leave> leave;
    PrepareCleHistoAffectation(*bulletins, salarie, periode.debut, 0);
    for (const F_HAFF& bulletin : recordsOf(bulletins, 1, &F_HAFF::SA_No_Salarie)) {
        if (bulletin.HA_Date > periode.fin)
            break;
        if (estDUnAncienSejour(bulletin, contexte.fiche->FP_Societe_.DateDEmbauche))
            continue;
        const auto valueOf = [&](int cumul) {
            PrepareCleHistoConstante(*cumuls, salarie, cumul, bulletin.HA_Date,
                                     bulletin.HA_TypeDuBulletin);
            return found(SCHERCHER(cumuls, 1)) ? cumuls->HU_ValeurCumul.get() : 0;
        };
        leave.push_back({valueOf(Cumul::CongesPris), valueOf(Cumul::CongesSupplementaires)});
    }
    return leave;
}

} // namespace

std::optional<double> congesAjoutesTapes(const ContexteEvaluation& contexte)
{
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::CongesSupplementaires);
    if (!cumul || !cumul->VB_.ElementCum.isEntered() || cumul->VB_.ElementCum.isCode())
        return std::nullopt;
    return cumul->VB_.ElementCum.value();
}

int joursDeFractionnement(ContexteEvaluation& contexte)
{
    constexpr double mainLeave = 24, undivided = 12;
    const auto& conges = contexte.fiche->FP_Conges_;
    const DayNumber winter = startOfWinter(contexte.finPeriode);
    const double taken = CALCCST_LitValeurCumul(contexte, Cumul::CongesPris);
    if (taken == 0 || winter == 0 || contexte.donnees->moisClotureConges(*contexte.fiche) != may)
        return 0;
    // Who comes from another program has his days of a whole year unless the record says otherwise.
    const double acquired = valueOf(contexte, u"CP_DROITS", conges.AcquisPrecedent);
    if (acquired <= undivided)
        return 0;

    const std::vector<Leave> closed =
        closedLeave(contexte, {winter, addDays(contexte.debutPeriode, -1)});
    Leave before;
    for (const Leave& leave : closed) {
        before.taken += leave.taken;
        before.added += leave.added;
    }
    // The fifth week gives no right, and is taken last.
    const double fifthWeek = std::max(0.0, acquired - mainLeave);
    const auto ofTheMonth = [&](int cumul) {
        return CALCCST_LitValeurCumul(contexte, cumul, ValeurCumul::Mois);
    };
    const double left = conges.ResteAPrendre + ofTheMonth(Cumul::CongesSupplementaires) -
                        ofTheMonth(Cumul::CongesPris);
    const double onNovember1 = left + before.taken - before.added;
    const double mainLeaveLeft = std::min(onNovember1 - fifthWeek, mainLeave);
    const double most = valueOf(contexte, u"CP_HIV_MAX", daysFor(mainLeave));
    const auto due = [&](double days) {
        return std::min<double>(most, daysFor(std::min(days, mainLeaveLeft)));
    };

    // What he had so far: days that were added for another reason count too.
    double his = std::max(0.0, congesAjoutesTapes(contexte).value_or(0)), days = 0;
    for (const Leave& leave : closed) {
        const double change = due(days + leave.taken) - due(days);
        days += leave.taken;
        his += leave.added < 0 ? change : leave.added;
    }
    // He did without those that an earlier payslip didn't give him.
    const double now = due(days + taken), change = now - due(days);
    return int(change > 0 ? std::clamp(now - his, 0.0, change)
                          : std::clamp(now - his, change, 0.0));
}

} // namespace ravo
