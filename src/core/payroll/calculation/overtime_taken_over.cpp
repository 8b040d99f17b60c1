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

struct HeuresSup {
    int rubrique;
    double prix; // in hours of salary
};
constexpr HeuresSup heuresSup[] = {
    {Rubrique::HeuresSup10, 1.1}, {Rubrique::HeuresSup25, 1.25}, {Rubrique::HeuresSup50, 1.5}};

// Whether its salary is that of more hours than the legal ones, by the price of an hour of its
// overtime: then all of this is beyond the contract. Bonuses may raise that price a little.
bool estDansLeSalaire(const BulletinPaye& bulletin, double legales, double parMois)
{
    const LignePayee* salaire = bulletin.ligne(Rubrique::SalaireDeBase);
    return salaire && std::ranges::any_of(heuresSup, [&](const HeuresSup& each) {
               const LignePayee* ligne = bulletin.ligne(each.rubrique);
               const double heures = ligne ? ligne->colonne(int(Element::Nombre)) : 0;
               return heures > 0 &&
                      salaire->colonne(int(Element::MontantSalarial)) * heures * each.prix >
                          ligne->colonne(int(Element::MontantSalarial)) * (legales + parMois / 4);
           });
}

// Other overtime may be on the same lines, and a payslip may stand for several months.
double partDuContrat(const BulletinPaye& bulletin, double legales, double parMois)
{
    const F_HAFF& paye = bulletin.affectation;
    const double mois =
        std::max(1.0, std::round(moisDe({{paye.HA_DebutPaiement, paye.HA_FinPaiement}})));
    if (estDansLeSalaire(bulletin, mois * legales, mois * parMois))
        return 0;
    double duContrat = mois * parMois;
    double montant = 0;
    for (const auto& [rubrique, prix] : heuresSup) {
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
               ? partDuContrat(bulletin, valueOrZero(contexte, "H_LEGALES"),
                               std::max(0.0, heuresSupParMois(contexte)))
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
