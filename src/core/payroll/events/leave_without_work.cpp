#include "core/payroll/events/leave_without_work.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/days_to_settle.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/uneven_year.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace ravo {
namespace {

// Those of his present stay.
Periode joursEmployes(const ContexteEvaluation& contexte, Periode jours)
{
    const auto& presence = contexte.fiche->FP_Societe_;
    const DayNumber depart = presence.DateDepart == 0 ? DateSansFin : presence.DateDepart.get();
    return {std::max(jours.debut, presence.DateDEmbauche.get()), std::min(jours.fin, depart)};
}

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
    // A salary that is the same all year also pays the weeks in which he has no hours.
    return heures.conges > 0 && !aUneSemaineLibre(contexte, joursEmployes(contexte, jours))
               ? std::optional(heures)
               : std::nullopt;
}

// The days off after `fin` that this leave counts: he was on it on the last day before them that he
// would have worked. Somebody who typed its number has said what it takes.
int joursComptesApres(ContexteEvaluation& contexte, F_GHRSAL conge, DayNumber fin)
{
    const bool isTaken = !isCancelled(conge) && conge.CT_Nombre.isCode() &&
                         valeurEvenement(conge) > 0 &&
                         alimente(*contexte.donnees, conge, Cumul::CongesPris);
    if (!isTaken || (conge.EV_PeriodeFin <= fin &&
                     (conge.EV_Matin || jourDeReprise(contexte, conge) <= addDays(fin, 1))))
        return 0;
    conge.EV_PeriodeFin = fin;
    conge.EV_Matin = false;
    const int tous = joursOuvrablesDuConge(contexte, conge);
    conge.EV_Matin = true; // from date to date
    return tous - joursOuvrablesDuConge(contexte, conge);
}

// The days off, but for Sundays and holidays, that come before anything else in that month.
int joursLibresAuDebut(ContexteEvaluation& contexte, Periode mois, PostesConnus connus)
{
    const auto away =
        joursDAbsence(contexte, evenementsConnus(contexte, mois, connus), mois, connus);
    const HeuresPrevues prevues(contexte, mois);
    int libres = 0;
    for (const DayNumber jour : joursDe(mois)) {
        if (away.contains(jour) || prevues.employe(jour, HeuresPrevues::CommeLesAutresJours) > 0)
            break;
        libres += JourDeLaSemaine(jour) != Dimanche && !prevues.estFerieChome(jour);
    }
    return libres;
}

// Leave counts the days off that open a month in the one before, though each pays its own salary:
// how many of another month these days count, less their own that another payslip has, or that no
// leave counts.
int joursDAutresMois(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    constexpr int longestRest = 31;
    const auto comptesApres = [&](DayNumber fin) {
        int comptes = 0;
        for (const F_GHRSAL& conge :
             evenementsConnus(contexte, {addDays(fin, -longestRest), fin}, connus))
            comptes += joursComptesApres(contexte, conge, fin);
        return comptes;
    };
    const int apres = comptesApres(jours.fin), avant = comptesApres(addDays(jours.debut, -1));
    const int sansConge =
        apres <= avant ? 0 : std::max(0, joursLibresAuDebut(contexte, jours, connus) - avant);
    return apres - avant - std::min(std::max(0, apres - avant), sansConge);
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
    const double parJour = follows ? value("TAUX_JOUR") : value("SAL_JOUR");
    double nombre = -joursDAutresMois(contexte, jours, PostesConnus::Aujourdhui);
    for (const F_GHRSAL& conge : conges)
        nombre += valeurEvenement(conge);
    return (reste * part - nombre * parJour) * value("JOURSMOIS");
}

std::optional<double> retenueSansTravail(ContexteEvaluation& contexte, Periode mois,
                                         PostesConnus connus)
{
    // A month was paid by the dates of his stay that were known by then.
    const bool avant = connus == PostesConnus::QuandPayes;
    F_RENSSAL fiche = avant ? avecLeSejourConnu(contexte) : *contexte.fiche;
    const QScopedValueRollback known(contexte.fiche, avant ? &fiche : contexte.fiche);
    const std::optional<SansTravail> heures = joursSansTravail(contexte, mois, connus);
    if (!heures)
        return std::nullopt;
    const double part =
        heures->conges / heuresDuMois(contexte, mois.fin) +
        joursDAutresMois(contexte, mois, connus) / valueOrZero(contexte, "JOURSMOIS");
    return salaireDuMois(contratConvenu(contexte, mois.fin)) * part;
}

double congesSansPaie(ContexteEvaluation& contexte)
{
    std::vector<F_GHRSAL> conges = congesAPayer(contexte);
    const DayNumber mois = DonneDebutDeMois(joursDuBulletin(contexte).debut);
    std::erase_if(conges, [=](const F_GHRSAL& e) { return e.EV_PeriodeDebut >= mois; });
    if (conges.empty() || valueOrZero(contexte, "CP_RET_TOU") == 0)
        return 0;
    double jours = 0;
    for (const Periode& suspendus : joursSuspendus(*contexte.fiche)) {
        for (const F_GHRSAL& conge : conges)
            jours += joursDuMois(contexte, conge, suspendus);
    }
    return jours;
}

double retenueDesMoisSansTravail(ContexteEvaluation& contexte)
{
    const Periode tard = joursDesCongesAppris(contexte);
    const double joursDuMois = tard.debut == 0 ? 0 : valueOrZero(contexte, "JOURSMOIS");
    if (joursDuMois <= 0 || heuresTapees(contexte))
        return 0;
    // Nothing keeps the tenth of a leave year that is over: its days keep the price that they had.
    if (apprendSonDepart(contexte) && tard.debut < debutAnneeConges(contexte, contexte.finPeriode))
        return 0;
    double ecart = 0;
    for (DayNumber debut = DonneDebutDeMois(tard.debut); debut <= tard.fin;
         debut = addDays(DonneFinDeMois(debut), 1)) {
        const Periode mois{debut, DonneFinDeMois(debut)};
        const double parJour = salaireDuMois(contratConvenu(contexte, mois.fin)) / joursDuMois;
        // Beyond the part of each day.
        const auto enPlus = [&](PostesConnus connus) {
            const std::optional<double> retenue = retenueSansTravail(contexte, mois, connus);
            if (!retenue)
                return 0.0;
            double siens = *retenue;
            for (const F_GHRSAL& conge : congesDuMois(contexte, mois, connus))
                siens -= valeurEvenement(conge) * parJour;
            return siens;
        };
        ecart += enPlus(PostesConnus::Aujourdhui) - enPlus(PostesConnus::QuandPayes);
    }
    return ecart;
}

} // namespace ravo
