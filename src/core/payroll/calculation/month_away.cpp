#include "core/payroll/calculation/month_away.h"

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/corrected_months.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/leave_prices.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr double few = 0.15; // of a contract's hours, which a whole month of absence may leave

// On each day of the month that was planned.
bool estAbsentToutLeMois(ContexteEvaluation& contexte, Periode mois,
                         PostesConnus connus = PostesConnus::Aujourdhui)
{
    const auto away =
        joursDAbsence(contexte, evenementsConnus(contexte, mois, connus), mois, connus);
    const HeuresPrevues prevues(contexte, mois);
    return std::ranges::all_of(joursDe(mois), [&](DayNumber jour) {
        return away.contains(jour) || prevues.employe(jour) <= 0;
    });
}

} // namespace

bool estEnCongeToutLeMois(ContexteEvaluation& contexte)
{
    if (CALCCST_LitValeurCumul(contexte, Cumul::CongesPris) +
            CALCCST_LitValeurCumul(contexte, Cumul::CongesPris, ValeurCumul::Mois) <=
        0)
        return false;
    return estAbsentToutLeMois(
        contexte, {DonneDebutDeMois(contexte.debutPeriode), DonneFinDeMois(contexte.debutPeriode)});
}

bool estSansTrajet(ContexteEvaluation& contexte)
{
    constexpr double rounding = 0.01;
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    if (depart != 0 && depart < contexte.debutPeriode)
        return false;
    const auto heures = [&](int cumul, ValeurCumul bulletins = ValeurCumul::Intermediaire) {
        return CALCCST_LitValeurCumul(contexte, cumul, bulletins);
    };
    const bool isAbsent =
        fiche.FP_Salaire_.Type == TypeSalaire::Horaire
            ? heures(Cumul::HeuresPeriode) + heures(Cumul::HeuresPeriode, ValeurCumul::Mois) <
                  rounding
            : heures(Cumul::HeuresTravaillees) < few * heures(Cumul::HoraireContrat) &&
                  valueOrZero(contexte, "ABS_H_ICI") >
                      valueOrZero(contexte, "ABS_H_MOIS") - rounding;
    return isAbsent || estEnCongeToutLeMois(contexte);
}

namespace {

// By its closed payslips.
double passPaye(ContexteEvaluation& contexte, const F_RUB& pass, Periode mois)
{
    return UTILGA_CumulRubriquePeriode(contexte.fichiers, *contexte.salarie, pass,
                                       int(Element::MontantSalarial),
                                       {.periode = mois, .sansBulletinEnCours = true});
}

} // namespace

bool passDejaArrete(ContexteEvaluation& contexte, const F_RUB& pass)
{
    const DayNumber veille = addDays(DonneDebutDeMois(contexte.debutPeriode), -1);
    return contexte.fiche->FP_Salaire_.DateDeCloture != 0 &&
           passPaye(contexte, pass, {DonneDebutDeMois(veille), veille}) <= 0;
}

double passDesMoisPasses(ContexteEvaluation& contexte, const F_RUB& pass, double prix)
{
    const Periode tard = joursApprisTard(contexte);
    if (tard.debut == 0)
        return 0;
    const auto paye = [&](Periode mois) { return passPaye(contexte, pass, mois); };
    double ecart = 0;
    for (DayNumber debut = DonneDebutDeMois(tard.debut); debut <= tard.fin;
         debut = addDays(DonneFinDeMois(debut), 1)) {
        const Periode mois{debut, DonneFinDeMois(debut)};
        const bool sansTrajet = estAbsentToutLeMois(contexte, mois);
        if (sansTrajet == estAbsentToutLeMois(contexte, mois, PostesConnus::QuandPayes))
            continue;
        // Its payslip may have paid it less the one of a month before, which was learnt then.
        const DayNumber premier =
            sansTrajet ? moisDesLignesDejaPayees(contexte).debut : AjouteMois(debut, -12);
        const double siens = paye(mois);
        const double montant = siens > 0 ? siens : std::min(prix, paye({premier, mois.fin}));
        ecart += sansTrajet ? -montant : montant;
    }
    return ecart;
}

namespace {

// Whoever left earlier leaves days that would have come after his last month of work.
DayNumber moisDesCongesPayes(ContexteEvaluation& contexte)
{
    if (const DayNumber appris = moisDesCongesAppris(contexte); appris != 0)
        return appris;
    const DayNumber debut = joursDuBulletin(contexte).debut;
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    return DonneDebutDeMois(depart != 0 ? std::min(depart, debut) : debut);
}

// The last day that a payslip paid him for work, of those that end within the period; else 0.
DayNumber dernierTravail(ContexteEvaluation& contexte, Periode periode)
{
    const auto cumuls = contexte.donnees->file<F_HCUM>();
    const JoursPayes payes(contexte.donnees->file<F_HAFF>(), contexte.fiche->SA_No_Salarie,
                           periode.debut);
    DayNumber dernier = 0;
    for (const F_HAFF& bulletin : payes.bulletins()) {
        const auto heures = [&](int numero) {
            PrepareCleHistoConstante(*cumuls, contexte.fiche->SA_No_Salarie, numero,
                                     bulletin.HA_Date, bulletin.HA_TypeDuBulletin);
            return found(SCHERCHER(cumuls, 1)) ? cumuls->HU_ValeurCumul.get() : 0;
        };
        if (contient(periode, bulletin.HA_FinPaiement) &&
            heures(Cumul::HeuresTravaillees) > few * heures(Cumul::HoraireContrat))
            dernier = std::max(dernier, bulletin.HA_FinPaiement.get());
    }
    return dernier;
}

} // namespace

DayNumber moisApresSonTravail(ContexteEvaluation& contexte)
{
    constexpr int parentalLeave = 36; // article L1225-48
    const DayNumber mois = moisDesCongesPayes(contexte);
    for (const int months : {3, parentalLeave}) {
        const DayNumber dernier =
            dernierTravail(contexte, {AjouteMois(mois, -months), addDays(mois, -1)});
        if (dernier != 0)
            return months == parentalLeave ? addDays(DonneFinDeMois(dernier), 1) : mois;
    }
    return mois;
}

} // namespace ravo
