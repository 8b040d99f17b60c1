#include "core/payroll/calculation/closed_stoppages.h"

#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/events_taken.h"
#include "core/runtime/dates.h"

#include <algorithm>

namespace ravo {

Periode joursDe(const BulletinPaye& paye)
{
    return {paye.affectation.HA_DebutPaiement, paye.affectation.HA_FinPaiement};
}

double montantPaye(std::span<const BulletinPaye> bulletins, int rubrique, Element element)
{
    double sum = 0;
    for (const BulletinPaye& paye : bulletins) {
        if (const LignePayee* ligne = paye.ligne(rubrique))
            sum += ligne->valeurs[std::size_t(element)];
    }
    return sum;
}

double montantDesRubriques(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletins,
                           const char* constante, Element element)
{
    double sum = 0;
    for (const F_CST_RUBRIQUE& each : donnees.rubriquesSommees(constante))
        sum += montantPaye(bulletins, each.CRB_CodeRubrique, element);
    return sum;
}

double salairePerdu(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletins)
{
    constexpr Element montant = Element::MontantSalarial;
    return montantDesRubriques(donnees, bulletins, "CP_ARRETS", montant) -
           montantDesRubriques(donnees, bulletins, "CP_REGUL", montant);
}

double prixMoyenDesArrets(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletin)
{
    const double heures = montantDesRubriques(donnees, bulletin, "CP_ARRETS", Element::Nombre);
    return heures > 0
               ? montantDesRubriques(donnees, bulletin, "CP_ARRETS", Element::MontantSalarial) /
                     heures
               : 1;
}

std::vector<F_GHRSAL> arretsDejaPayes(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    std::vector<F_GHRSAL> evenements =
        evenementsDeLaPeriode(donnees.file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {PremierJour, contexte.finPeriode});
    const EvenementsPris pris(donnees, *contexte.fiche, contexte.finPeriode);
    std::erase_if(evenements, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        return !nature || nature->NE_ArretsDeTravail == 0 || pris.prise(e) != Prise::DejaPayee;
    });
    return evenements;
}

bool isGivenBack(const F_GHRSAL& e)
{
    return valeurEvenement(e) < 0;
}

Retenu retenuDe(const std::vector<F_GHRSAL>& retenus, const Periode& arret)
{
    DayNumber premier = DateSansFin;
    for (const F_GHRSAL& e : retenus) {
        if (valeurEvenement(e) >= 0 &&
            contient({arret.debut, arret.fin == 0 ? DateSansFin : arret.fin}, e.EV_PeriodeDebut))
            premier = std::min(premier, e.EV_PeriodeDebut.get());
    }
    return premier == DateSansFin  ? Retenu::Rien
           : premier > arret.debut ? Retenu::LaSuite
                                   : Retenu::Tout;
}

} // namespace ravo
