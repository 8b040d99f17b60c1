#include "core/payroll/calculation/month_away.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/memo_codes.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"

namespace ravo {

bool estEnCongeToutLeMois(ContexteEvaluation& contexte)
{
    if (CALCCST_LitValeurCumul(contexte, Cumul::CongesPris) +
            CALCCST_LitValeurCumul(contexte, Cumul::CongesPris, ValeurCumul::Mois) <=
        0)
        return false;
    const Periode mois{DonneDebutDeMois(contexte.debutPeriode),
                       DonneFinDeMois(contexte.debutPeriode)};
    const auto away = joursDAbsence(contexte,
                                    evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                          contexte.salarie->SA_No_Salarie, mois),
                                    mois);
    const HeuresPrevues prevues(contexte, mois);
    for (const DayNumber jour : joursDe(mois)) {
        if (!away.contains(jour) && prevues.employe(jour) > 0)
            return false;
    }
    return true;
}

bool estSansTrajet(ContexteEvaluation& contexte)
{
    constexpr double few = 0.15; // of a contract's hours, which a whole month of absence may leave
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

} // namespace ravo
