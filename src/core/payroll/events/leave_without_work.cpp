#include "core/payroll/events/leave_without_work.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {
namespace {

// On days of which he works none, as that is known: the hours of his leave, and those of the public
// holidays that he is paid. Nothing when he works on one, or has another leave that is paid.
struct SansTravail {
    double conges = 0, fetes = 0;
};
std::optional<SansTravail> joursSansTravail(ContexteEvaluation& contexte, Periode jours,
                                            PostesConnus connus)
{
    const auto away =
        joursDAbsence(contexte, evenementsConnus(contexte, jours, connus), jours, connus);
    const HeuresPrevues prevues(contexte, jours);
    SansTravail heures;
    for (const DayNumber jour : joursDe(jours)) {
        const auto absence = away.find(jour);
        const bool isOff = absence == away.end();
        if (isOff && prevues.employe(jour) > 0)
            return std::nullopt;
        if (!isOff && !estUnConge(*contexte.donnees, *absence->second))
            continue;
        F_GHRSAL conge{};
        if (!isOff)
            conge.NE_CodeNature = absence->second->NE_Code;
        if (!isOff && !alimente(*contexte.donnees, conge, Cumul::CongesPris))
            return std::nullopt;
        const double siennes = isOff ? 0 : prevues.employe(jour, HeuresPrevues::MemeFermee);
        heures.conges += siennes;
        heures.fetes += prevues.employe(jour, HeuresPrevues::CommeLesAutresJours) - siennes;
    }
    return heures.conges > 0 ? std::optional(heures) : std::nullopt;
}

} // namespace

// Days of leave cost a part of a month, and hours of absence theirs of the hours planned: beside
// each other they would take more or less than there is. With no day worked they take all of it.
std::optional<double> ecartSansTravail(ContexteEvaluation& contexte,
                                       const std::vector<F_GHRSAL>& conges)
{
    const Periode jours = joursDuBulletin(contexte);
    const bool isTaken = std::ranges::all_of(conges, [&](const F_GHRSAL& conge) {
        return contient(jours, conge.EV_PeriodeDebut) && valeurEvenement(conge) > 0;
    });
    if (conges.empty() || !isTaken || !contexte.donnees->BSEL_D_LitConstante("PRIME_SSMA"))
        return std::nullopt;
    const std::optional<SansTravail> heures =
        joursSansTravail(contexte, jours, PostesConnus::Aujourdhui);
    if (!heures)
        return std::nullopt;
    const double part = heures->conges / (heures->conges + heures->fetes);
    const auto value = [&](const char* code) { return valueOrZero(contexte, code); };
    // A bonus that is typed as an amount isn't lowered by absences.
    const bool follows = value("PRIME_BASE") != 0;
    const double dePasses = value("ABS_TAUX") * value("H_PAS_PRIX");
    const double reste = value("PRIME_SSMA") + dePasses + (follows ? value("PRIME_ICI") : 0);
    double parJour = follows ? value("TAUX_JOUR") : value("SAL_JOUR"), nombre = 0;
    for (const F_GHRSAL& conge : conges)
        nombre += valeurEvenement(conge);
    return (reste * part - nombre * parJour) * value("JOURSMOIS");
}

namespace {

// What the leave of a closed month takes of its salary, and how many days it has.
struct CongesDUnMois {
    double jours = 0, retenue = 0;
    bool sansTravail = false;
};
CongesDUnMois congesDuMois(ContexteEvaluation& contexte, Periode mois, double salaire,
                           PostesConnus connus)
{
    CongesDUnMois conges;
    for (F_GHRSAL e : evenementsConnus(contexte, mois, connus)) {
        if (isCancelled(e) || !alimente(*contexte.donnees, e, Cumul::CongesPris))
            continue;
        const Periode siens = joursComptes(e);
        e.EV_PeriodeDebut = siens.debut;
        e.EV_PeriodeFin = siens.fin;
        conges.jours += joursDuMois(contexte, e, mois);
    }
    const std::optional<SansTravail> heures = joursSansTravail(contexte, mois, connus);
    conges.sansTravail = heures.has_value();
    conges.retenue = heures ? salaire * heures->conges / heuresDuMois(contexte, mois.fin)
                            : conges.jours * salaire / valueOrZero(contexte, "JOURSMOIS");
    return conges;
}

struct MoisCorrige {
    Periode jours;
    CongesDUnMois avant, apres;
    double parJour = 0; // what a day of leave takes beside others of work
};
std::vector<MoisCorrige> moisSansTravail(ContexteEvaluation& contexte)
{
    std::vector<MoisCorrige> corriges;
    const Periode tard = joursApprisTard(contexte);
    const double joursDuMois = tard.debut == 0 ? 0 : valueOrZero(contexte, "JOURSMOIS");
    if (joursDuMois <= 0 || soldeSonDepart(contexte) || heuresTapees(contexte))
        return corriges;
    for (DayNumber debut = DonneDebutDeMois(tard.debut); debut <= tard.fin;
         debut = addDays(DonneFinDeMois(debut), 1)) {
        const Periode mois{debut, DonneFinDeMois(debut)};
        const double salaire = salaireDuMois(contratConvenu(contexte, mois.fin));
        const auto conges = [&](PostesConnus connus) {
            return congesDuMois(contexte, mois, salaire, connus);
        };
        const MoisCorrige corrige{mois, conges(PostesConnus::QuandPayes),
                                  conges(PostesConnus::Aujourdhui), salaire / joursDuMois};
        if (corrige.avant.sansTravail || corrige.apres.sansTravail)
            corriges.push_back(corrige);
    }
    return corriges;
}

// The tenth of a day: what is paid for one that he takes now, or was then, if it is worth more than
// the salary; else what the plan says.
double dixiemeDe(ContexteEvaluation& contexte, const MoisCorrige& mois, double prix)
{
    constexpr double aCent = 0.01;
    if (mois.apres.jours > mois.avant.jours && prix > mois.parJour + aCent)
        return prix;
    const double paye = mois.avant.jours > 0 ? prixPaye(contexte, mois.jours).value_or(0) : 0;
    if (paye > 0 && paye > mois.avant.retenue / mois.avant.jours + aCent)
        return paye;
    const double selonLePlan =
        std::max(valueOrZero(contexte, "CP_DIX_PR"), valueOrZero(contexte, "CP_DIX_P1"));
    return paye > 0 ? std::min(paye, selonLePlan) : selonLePlan;
}

} // namespace

double retenueDesMoisSansTravail(ContexteEvaluation& contexte)
{
    double ecart = 0;
    for (const auto& [mois, avant, apres, parJour] : moisSansTravail(contexte))
        ecart += apres.retenue - avant.retenue - (apres.jours - avant.jours) * parJour;
    return ecart;
}

double indemniteDesMoisSansTravail(ContexteEvaluation& contexte, double prixCommun,
                                   const PrixParMois& parMois)
{
    double ecart = 0;
    for (const MoisCorrige& mois : moisSansTravail(contexte)) {
        const auto sien = parMois.find(mois.jours.debut);
        const bool isPriced = sien != parMois.end() && mois.avant.jours == 0;
        const double prix = sien == parMois.end() ? prixCommun : sien->second.prix;
        const double dixieme = isPriced ? prix : dixiemeDe(contexte, mois, prix);
        const auto due = [=](const CongesDUnMois& conges) {
            return std::max(dixieme * conges.jours, conges.retenue);
        };
        const double jours = mois.apres.jours - mois.avant.jours;
        ecart += due(mois.apres) - due(mois.avant) -
                 jours * (jours < 0 ? prix : std::max(dixieme, mois.parJour));
    }
    return ecart;
}

} // namespace ravo
