#include "core/payroll/calculation/split_leave.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/calculation/earned_leave.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {
namespace {

constexpr int april = 4, may = 5, november = 11;

// From 1 November to 30 April: the winter in which the day is, or in May the one before, whose last
// leave may be learnt then. June starts another leave year. Both days are 0 from June to October.
Periode winterOf(DayNumber day)
{
    const CalendarDate date = DateDepuisJour(day);
    if (date.mois > may && date.mois < november)
        return {};
    const int year = date.annee - (date.mois <= may);
    return {JourDepuisDate(1, november, year), JourDepuisDate(30, april, year + 1)};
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

// What a payslip took, wherever its days were.
struct Leave {
    DayNumber end = 0;
    double taken = 0;
    double winter = 0; // of its days,
    double before = 0; // and of those before that winter, learnt late
    double added = 0;  // below 0 when a departure settles his leave, or when days are taken back
    double earned = 0; // of the days that it settles, those of the year that goes on
    bool givesBack = false; // what a departure had settled, of somebody who stays after all
};

// Those that a departure paid together with what the years before had left.
double earnedAtDeparture(const ContexteEvaluation& contexte, const F_HAFF& bulletin, double added)
{
    const auto& presence = contexte.fiche->FP_Societe_;
    const DayNumber end = bulletin.HA_Date;
    if (added >= 0 || presence.DateDepart == 0 || isBefore(end, presence.DateDepart))
        return 0;
    const DayNumber debut = std::max(debutAnneeConges(contexte, end), presence.DateDEmbauche.get());
    return congesGagnes(*contexte.donnees, *contexte.salarie, {debut, end});
}

// Those of this contract that are closed, in order.
std::vector<Leave> closedLeave(const ContexteEvaluation& contexte, Periode periode)
{
    const int salarie = contexte.salarie->SA_No_Salarie;
    const auto bulletins = contexte.donnees->file<F_HAFF>();
    const auto cumuls = contexte.donnees->file<F_HCUM>();
    const auto lignes = contexte.donnees->file<F_HBNS>();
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
        const double added = valueOf(Cumul::CongesSupplementaires);
        PrepareCleHistoRubrique(*lignes, salarie, Rubrique::CongesAuDepart, bulletin.HA_Date,
                                bulletin.HA_TypeDuBulletin);
        const bool givesBack = added > 0 && found(SCHERCHER(lignes, 1)) && lignes->HB_Nombre < 0;
        leave.push_back({.end = bulletin.HA_Date,
                         .taken = valueOf(Cumul::CongesPris),
                         .added = added,
                         .earned = earnedAtDeparture(contexte, bulletin, added),
                         .givesBack = givesBack});
    }
    return leave;
}

// Those that this payslip gives back.
double rendusIci(const ContexteEvaluation& contexte)
{
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::CongesSupplementaires);
    return cumul && estRepris(cumul->VB_.ElementCum) ? cumul->VB_.ElementCum.value() : 0;
}

// The part of its days that is within the period, as the payslips of two months would share them.
double partWithin(ContexteEvaluation& contexte, const F_GHRSAL& evenement, Periode periode)
{
    const double nombre = valeurEvenement(evenement);
    return nombre == 0 ? contient(periode, evenement.EV_PeriodeDebut)
                       : joursDuMois(contexte, evenement, periode) / nombre;
}

// Leave is of the days on which he was away, and not of the payslip that learns it. What was typed
// without dates is of its payslip.
void tellByDays(ContexteEvaluation& contexte, Periode winter, std::vector<Leave>& payslips)
{
    constexpr int noItem = 0;
    for (Leave& leave : payslips)
        leave.winter = leave.end <= winter.fin ? leave.taken : 0;
    DonneesDePaie& donnees = *contexte.donnees;
    const EvenementsPris pris(donnees, *contexte.fiche, contexte.finPeriode);
    for (const F_GHRSAL& e :
         evenementsValides(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, winter.debut,
                           contexte.finPeriode)) {
        const auto payslip =
            std::ranges::lower_bound(payslips, DayNumber(e.EV_DateValidite), {}, &Leave::end);
        if (payslip == payslips.end())
            continue;
        const double days =
            EVT_SommeValorisations(donnees, e, VersCumul, Cumul::CongesPris, noItem);
        const Prise prise = days == 0 ? Prise::Annulee : pris.prise(e);
        if (prise != Prise::Ici && prise != Prise::Enregistree && prise != Prise::DejaPayee)
            continue;
        const double ofWinter = partWithin(contexte, e, winter);
        payslip->winter += days * (ofWinter - (payslip->end <= winter.fin));
        payslip->before += days * partWithin(contexte, e, {PremierJour, addDays(winter.debut, -1)});
    }
}

} // namespace

std::optional<double> congesAjoutesTapes(const ContexteEvaluation& contexte)
{
    const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::CongesSupplementaires);
    if (!cumul || !cumul->VB_.ElementCum.isTyped() || estRepris(cumul->VB_.ElementCum))
        return std::nullopt;
    return cumul->VB_.ElementCum.value();
}

// The record has the dates of those that the payslip met: they may make up for each other.
bool prendDesConges(ContexteEvaluation& contexte)
{
    return CALCCST_LitValeurCumul(contexte, Cumul::CongesPris) != 0 ||
           contexte.fiche->FP_Conges_.DateDebutConges1 != 0;
}

int joursDeFractionnement(ContexteEvaluation& contexte)
{
    constexpr double mainLeave = 24, undivided = 12;
    const auto& conges = contexte.fiche->FP_Conges_;
    const Periode winter = winterOf(contexte.finPeriode);
    const double taken = CALCCST_LitValeurCumul(contexte, Cumul::CongesPris);
    if (!prendDesConges(contexte) || winter.debut == 0 ||
        contexte.donnees->moisClotureConges(*contexte.fiche) != may)
        return 0;
    // Who comes from another program has his days of a whole year unless the record says otherwise.
    const double acquired = valueOf(contexte, u"CP_DROITS", conges.AcquisPrecedent);
    if (acquired <= undivided)
        return 0;

    std::vector<Leave> payslips =
        closedLeave(contexte, {winter.debut, addDays(contexte.debutPeriode, -1)});
    payslips.push_back({.end = contexte.finPeriode, .taken = taken});
    tellByDays(contexte, winter, payslips);
    const Leave open = payslips.back();
    payslips.pop_back();
    if (open.winter == 0 && open.before == 0)
        return 0;
    double sinceNovember = 0, settled = 0;
    for (const Leave& leave : payslips) {
        // He had them on 1 November, unless a departure has settled them since.
        const double added = leave.givesBack ? std::min(leave.added, settled) : leave.added;
        settled = std::max(0.0, settled - added);
        sinceNovember += leave.taken - leave.before - added - leave.earned;
    }
    sinceNovember += std::max(0.0, rendusIci(contexte) - settled);
    // The fifth week gives no right, and is taken last.
    const double fifthWeek = std::max(0.0, acquired - mainLeave);
    const auto ofTheMonth = [&](int cumul) {
        return CALCCST_LitValeurCumul(contexte, cumul, ValeurCumul::Mois);
    };
    const double left = conges.ResteAPrendre + ofTheMonth(Cumul::CongesSupplementaires) -
                        ofTheMonth(Cumul::CongesPris);
    const double most = valueOf(contexte, u"CP_HIV_MAX", daysFor(mainLeave));
    const auto dueOf = [&](double days, double onNovember1) {
        const double mainLeaveLeft = std::min(onNovember1 - fifthWeek, mainLeave);
        return std::min<double>(most, daysFor(std::min(days, mainLeaveLeft)));
    };
    const double onNovember1 = left + sinceNovember; // as closed payslips knew it
    const auto due = [&](double days) { return dueOf(days, onNovember1); };

    // What he had so far: days that were added for another reason count too.
    double his = std::max(0.0, congesAjoutesTapes(contexte).value_or(0)), days = 0;
    for (const Leave& leave : payslips) {
        const double change = due(days + leave.winter) - due(days);
        days += leave.winter;
        his += leave.added < 0 || leave.givesBack ? change : leave.added;
    }
    // He did without those that an earlier payslip didn't give him.
    const double now = dueOf(days + open.winter, onNovember1 - open.before);
    const double change = now - due(days);
    return int(change > 0 ? std::clamp(now - his, 0.0, change)
                          : std::clamp(now - his, change, 0.0));
}

} // namespace ravo
