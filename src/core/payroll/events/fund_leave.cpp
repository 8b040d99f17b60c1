#include "core/payroll/events/fund_leave.h"

#include "core/datamodel/events/open_days.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/absence_checks.h"
#include "core/payroll/events/event_records.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int uniteHeures = 1; // NE_UniteCaisseCP

bool estPayeParLaCaisse(DonneesDePaie& donnees, const F_GHR& nature)
{
    return nature.NE_ImprimableBulletin && nature.NE_UniteCaisseCP == uniteHeures &&
           compteEnHeures(donnees, nature);
}

bool estPayeParLEmployeur(DonneesDePaie& donnees, const F_GHR& nature)
{
    return nature.NE_ImprimableBulletin &&
           std::ranges::any_of(donnees.accumulations(nature.NE_Code), [](const auto& cible) {
               return cible.ACG_Type == VersCumul && cible.ACG_Constante == Cumul::CongesPris;
           });
}

// The part of a day that the leave takes.
double partDuJour(const F_GHRSAL& conge, DayNumber jour)
{
    return 1 - (jour == conge.EV_PeriodeDebut && conge.EV_ApresMidi ? 0.5 : 0) -
           (jour == conge.EV_PeriodeFin && conge.EV_Matin ? 0.5 : 0);
}

struct Duree {
    double heures = 0, jours = 0;
};

Duree dureeDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    const HeuresPrevues prevues(contexte, {conge.EV_PeriodeDebut, conge.EV_PeriodeFin});
    Duree duree;
    for (int rang = conge.EV_PeriodeDebut; rang <= conge.EV_PeriodeFin; ++rang) {
        const auto jour = DayNumber(rang);
        const double heures = prevues.employe(jour, HeuresPrevues::MemeFermee);
        duree.heures += heures * partDuJour(conge, jour);
        duree.jours += heures > 0 ? partDuJour(conge, jour) : 0;
    }
    return duree;
}

// A number that was typed for a part of its days, as half of one, or that gives some back, stays
// such a part. Any other follows from the dates.
void convertitLeNombre(ContexteEvaluation& contexte, const Operand& saisi, bool enHeures,
                       F_GHRSAL& conge)
{
    if (saisi.isCode() || saisi.value() == 0)
        return;
    const Duree duree = dureeDuConge(contexte, conge);
    const double avant = enHeures ? duree.jours : duree.heures;
    const double apres = enHeures ? duree.heures : duree.jours;
    if (avant > 0 && saisi.value() < avant)
        conge.CT_Nombre =
            Operand::ofValue(ArrondiDecimales(2, saisi.value() * apres / avant), saisi.flags);
}

} // namespace

bool confieLesConges(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const bool caisse = contexte.fiche->FP_CodeCaisseDeCongesPayes != 0;
    const auto isHis = [&](const F_GHR& nature) {
        return caisse ? estPayeParLaCaisse(donnees, nature) : estPayeParLEmployeur(donnees, nature);
    };
    const auto isOther = [&](const F_GHR& nature) {
        return caisse ? estPayeParLEmployeur(donnees, nature) : estPayeParLaCaisse(donnees, nature);
    };
    bool some = false;
    for (const F_GHRSAL& evenement : evenements) {
        const F_GHR* avant = donnees.nature(evenement.NE_CodeNature);
        if (!avant || !isOther(*avant) || isCancelled(evenement) || hasFixedValue(evenement) ||
            evenement.EV_PeriodeDebut == 0 ||
            evenement.EV_DateValidite < premierJourOuvert(avant, *contexte.fiche))
            continue;
        const auto& natures = donnees.natures();
        const auto apres = std::ranges::find_if(natures, isHis);
        if (apres == natures.end())
            return some;
        F_GHRSAL conge = evenement;
        giveNatureTo(conge, *apres);
        if (evenement.EV_Commentaire != commentaireParDefaut(*avant))
            conge.EV_Commentaire = evenement.EV_Commentaire;
        conge.EV_NombreParJour = 0;
        convertitLeNombre(contexte, evenement.CT_Nombre, caisse, conge);
        conge.EV_FlagsControl.set(EtatEvenement::Valorise, false);
        conge.EV_Valeur = 0;
        if (!deleteValorisations(contexte, evenement) || !reecritEvenement(contexte, conge))
            return some;
        some = true;
    }
    return some;
}

double heuresDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    return dureeDuConge(contexte, conge).heures;
}

} // namespace ravo
