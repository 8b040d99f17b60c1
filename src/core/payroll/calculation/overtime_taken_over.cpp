#include "core/payroll/calculation/overtime_taken_over.h"

#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <cmath>

namespace ravo {
namespace {

// Other overtime may be on the same lines, and a payslip may stand for several months.
double partDuContrat(const BulletinPaye& bulletin, double parMois)
{
    const F_HAFF& paye = bulletin.affectation;
    double duContrat =
        parMois * std::max(1.0, std::round(moisDe({{paye.HA_DebutPaiement, paye.HA_FinPaiement}})));
    double montant = 0;
    for (const int rubrique :
         {Rubrique::HeuresSup10, Rubrique::HeuresSup25, Rubrique::HeuresSup50}) {
        const LignePayee* ligne = bulletin.ligne(rubrique);
        const double heures = ligne ? ligne->colonne(int(Element::Nombre)) : 0;
        if (heures <= 0)
            continue;
        const double siennes = std::min(heures, duContrat);
        montant += ligne->colonne(int(Element::MontantSalarial)) * siennes / heures;
        duContrat -= siennes;
    }
    return montant;
}

double heuresSupParMois(ContexteEvaluation& contexte)
{
    return CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat) -
           valueOrZero(contexte, "H_LEGALES");
}

} // namespace

double heuresSupDuContratReprises(ContexteEvaluation& contexte, const BulletinPaye& bulletin)
{
    return isRepris(bulletin.affectation)
               ? partDuContrat(bulletin, std::max(0.0, heuresSupParMois(contexte)))
               : 0;
}

double heuresSupDuContratReprises(ContexteEvaluation& contexte, int mois)
{
    const DayNumber courant = DonneDebutDeMois(contexte.debutPeriode);
    const Periode avant{AjouteMois(courant, -mois), addDays(courant, -1)};
    if (heuresSupParMois(contexte) <= 0 || avant.debut >= premierMoisPaye())
        return 0;
    const auto compute = [&] {
        HistoriqueDePaie paie;
        paie.readEarlier(*contexte.salarie, avant);
        double montant = 0;
        for (const BulletinPaye& bulletin : paie.bulletins())
            montant += heuresSupDuContratReprises(contexte, bulletin);
        return std::optional(montant);
    };
    return contexte.garderResultats()
               ? contexte.donnees->cache.value(QString("overtime taken over %1").arg(mois), compute)
               : *compute();
}

} // namespace ravo
