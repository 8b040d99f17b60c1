#include "core/payroll/documents/first_month_overtime.h"

#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/documents/employee_document.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

namespace ravo {
namespace {

// The items that pay the hours of a cumul.
struct HeuresEnPlusPayees {
    const char* cumul;
    std::vector<int> rubriques;
};
const HeuresEnPlusPayees genres[] = {
    {"H_SUP10", {Rubrique::HeuresSup10}},
    {"H_SUP25", {Rubrique::HeuresSup25}},
    {"H_SUP50", {Rubrique::HeuresSup50}},
    {"H_COMPL", {Rubrique::HeuresCompl10, Rubrique::HeuresCompl25}},
};

double valeurDe(const BulletinPaye& bulletin, const std::vector<int>& rubriques, Element element)
{
    double valeur = 0;
    for (const int rubrique : rubriques) {
        if (const LignePayee* ligne = bulletin.ligne(rubrique))
            valeur += ligne->valeurs[std::size_t(element)];
    }
    return valeur;
}

Periode moisDe(DayNumber jour)
{
    return {DonneDebutDeMois(jour), DonneFinDeMois(jour)};
}

// Of what he works in that month, these days before the stoppage.
double partAvant(ContexteEvaluation& contexte, const Periode& jours, const Periode& arret)
{
    const Periode mois = moisDe(jours.debut);
    if (arret.fin == 0 || arret.fin >= mois.fin)
        return 1;
    const HeuresPrevues prevues(contexte, mois);
    const double avant = prevues.somme(jours, HeuresPrevues::CommeLesAutresJours);
    const double apres =
        prevues.somme({addDays(arret.fin, 1), mois.fin}, HeuresPrevues::CommeLesAutresJours);
    return avant + apres == 0 ? 1 : avant / (avant + apres);
}

} // namespace

void ajouteSesHeuresEnPlus(DossierSalarie& dossier, const BulletinPaye& bulletin,
                           const Periode& arret, SalaireDeJours& gagne)
{
    ContexteEvaluation contexte(dossier);
    const Periode& jours = gagne.jours;
    const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, moisDe(jours.debut));
    double heures = 0, montant = 0;
    for (const auto& [code, rubriques] : genres) {
        const double payees = valeurDe(bulletin, rubriques, Element::Nombre);
        const F_CUMSAL* cumul = cumulNomme(contexte, code);
        if (payees <= 0 || !cumul)
            continue;
        double datees = 0, siennes = 0;
        for (const F_GHRSAL& e : evenements) {
            if (isCancelled(e) || !alimente(*contexte.donnees, e, cumul->VB_Numero))
                continue;
            datees += valeurEvenement(e);
            if (e.EV_PeriodeDebut <= jours.fin && jours.debut <= e.EV_PeriodeFin)
                siennes += valeurEvenement(e);
        }
        if (payees > datees)
            siennes += (payees - datees) * partAvant(contexte, jours, arret);
        siennes = std::clamp(siennes, 0.0, payees);
        heures += siennes;
        montant += valeurDe(bulletin, rubriques, Element::MontantSalarial) * siennes / payees;
    }
    if (heures == 0)
        return;
    // His clock has them all, and his planning some.
    const bool isHourly = dossier.fiche().FP_Salaire_.Type == TypeSalaire::Horaire;
    const double comptees = isHourly && sontPointes(contexte, jours, PostesConnus::Aujourdhui)
                                ? heures
                                : std::min(heures, HeuresSupPrevues(contexte, jours).somme(jours));
    gagne.heures += heures - comptees;
    if (isHourly)
        montant -= comptees * contratConvenu(contexte, jours.debut).tauxHoraire;
    gagne.salaire += ArrondiDecimales(2, montant);
}

double heuresEnPlusDuMois(DossierSalarie& dossier, const BulletinPaye& bulletin, DayNumber mois)
{
    ContexteEvaluation contexte(dossier);
    double montant = 0;
    for (const auto& genre : genres)
        montant += valeurDe(bulletin, genre.rubriques, Element::MontantSalarial);
    for (const F_GHRSAL& absence : evenementsDeLaPeriode(
             contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, moisDe(mois)))
        montant += heuresSupPerdues(contexte, absence, moisDe(mois));
    return ArrondiDecimales(2, montant);
}

} // namespace ravo
