#include "core/payroll/calculation/former_stay_gross.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hourly_stays.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {
namespace {

// The part of those hours of the payslip that absences have before his hire.
double partDesAbsences(ContexteEvaluation& contexte, DayNumber embauche, const char* heures)
{
    const F_CUMSAL* cumul = cumulNomme(contexte, heures);
    const double toutes = cumul ? CALCCST_LitValeurCumul(contexte, cumul->VB_Numero) : 0;
    if (toutes == 0)
        return 0;
    double siennes = 0;
    for (const F_GHRSAL& e : absencesPassees(contexte, embauche, compteEnHeures)) {
        if (alimente(*contexte.donnees, e, cumul->VB_Numero))
            siennes += Absence(contexte, e)
                           .nombreEntre({e.EV_PeriodeDebut,
                                         std::min(e.EV_PeriodeFin.get(), addDays(embauche, -1))});
    }
    return siennes / toutes;
}

// What his time clock told late of these days, if the payslip pays it with its own hours.
double heuresPointeesTard(ContexteEvaluation& contexte, Periode jours)
{
    if (!prendSesPointages(contexte) || premierJourALHeure(contexte, jours) > jours.debut)
        return 0;
    return somme(toutesSesHeures(contexte, jours, PostesConnus::Aujourdhui)) -
           somme(toutesSesHeures(contexte, jours, PostesConnus::QuandPayes));
}

} // namespace

double brutDUnAncienSejour(ContexteEvaluation& contexte)
{
    const DayNumber embauche = contexte.fiche->FP_Societe_.DateDEmbauche;
    const DayNumber premier = joursApprisTard(contexte).debut;
    if (premier == 0 || premier >= embauche)
        return 0;
    const F_RENSSAL ancien = sejourDu(*contexte.fiche, premier);
    const DayNumber depart = ancien.FP_Societe_.DateDepart;
    if (ancien.FP_Societe_.DateDEmbauche == 0 || depart == 0 || depart >= embauche)
        return 0;

    const double brut =
        heuresPointeesTard(contexte, {premier, depart}) *
            contratDuJour(contexte, depart).tauxHoraire -
        partDesAbsences(contexte, embauche, "H_ABSENCE") * valueOrZero(contexte, "CP_CPT_ABS") -
        partDesAbsences(contexte, embauche, "H_MALADIE") * valueOrZero(contexte, "CP_HORS_IC");
    const F_CUMSAL* marge = cumulNomme(contexte, "CP_MARGE");
    const double diviseur = valueOrZero(contexte, "CP_DIVIS");
    if (brut == 0 || !marge || diviseur == 0)
        return 0;
    const Periode sejour{debutAnneeConges(contexte, depart), DonneFinDeMois(depart)};
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, sejour);
    const double auDela = paie.cumul(marge->VB_Numero, sejour);
    return brut - diviseur * (std::max(brut / diviseur, auDela) - std::max(0.0, auDela));
}

} // namespace ravo
