#include "core/payroll/calculation/settled_leave.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/calculation/monthly_items_back.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {
namespace {

void putCumul(ContexteEvaluation& contexte, int numero, double valeur)
{
    F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
    if (!cumul || valeur == 0 || cumul->VB_.ElementCum.isTyped())
        return;
    cumul->VB_.ElementCum = operandeRepris(valeur);
    CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *cumul);
}

} // namespace

void suisLesAnnees(F_CONGESSOLDES& soldes, int cloture)
{
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    const DayNumber annee = debutAnneeConges(cloture, mois);
    for (DayNumber sienne = debutAnneeConges(cloture, soldes.SO_Mois); sienne < annee;
         sienne = AjouteMois(sienne, 12)) {
        soldes.SO_AcquisPrecedent = soldes.SO_AcquisEnCours + soldes.SO_PartDeJour;
        soldes.SO_BrutPrecedent = soldes.SO_BrutEnCours;
        soldes.SO_Jours = soldes.SO_Jours + soldes.SO_PartDeJour; // whole days are due
        soldes.SO_AcquisEnCours = soldes.SO_BrutEnCours = 0;
        soldes.SO_PartDeJour = soldes.SO_Marge = 0;
    }
    soldes.SO_Mois = mois;
}

std::optional<F_CONGESSOLDES> congesARendre(DonneesDePaie& donnees, const F_RENSSAL& fiche,
                                            DayNumber fin)
{
    const auto& presence = fiche.FP_Societe_;
    if (!(fiche.FP_Salaire_.Clot & IndicateurCloture::CongesSoldes) ||
        (presence.DateDepart != 0 && !isBefore(fin, presence.DateDepart)))
        return std::nullopt;
    const auto soldes = donnees.file<F_CONGESSOLDES>();
    PrepareCleCongesSoldes(*soldes, fiche.SA_No_Salarie);
    if (!found(SCHERCHER(soldes, 1)) || soldes->SO_Depart < presence.DateDEmbauche ||
        soldes->SO_Nombre == 0)
        return std::nullopt;
    F_CONGESSOLDES siens = *soldes;
    suisLesAnnees(siens, donnees.moisClotureConges(fiche));
    return siens;
}

std::optional<double> partReprise(DonneesDePaie& donnees, Class_BulletinSalarie& bulletin,
                                  const F_CONGESSOLDES& soldes)
{
    const F_RUB* rubrique = donnees.rubrique(Rubrique::CongesAuDepart);
    if (!rubrique)
        return std::nullopt;
    const LigneBulletin ligne(bulletin, *rubrique);
    if (!ligne.estActive() || !ligne.operande(Element::Nombre).isEntered())
        return std::nullopt;
    return std::clamp(-ligne.operande(Element::Nombre).value() / soldes.SO_Nombre, 0.0, 1.0);
}

void reprendLesCongesSoldes(ContexteEvaluation& contexte)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const auto soldes = congesARendre(donnees, *contexte.fiche, contexte.finPeriode);
    const F_RUB* rubrique = donnees.rubrique(Rubrique::CongesAuDepart);
    if (!soldes || !rubrique)
        return;
    const LigneBulletin ligne(*contexte.bulletin, *rubrique);
    if (!ligne.estActive())
        return;
    if (!ligne.operande(Element::Nombre).isEntered())
        ligne.operande(Element::Nombre) = operandeRepris(-soldes->SO_Nombre);
    if (!ligne.operande(Element::Base).isEntered())
        ligne.operande(Element::Base) = operandeRepris(soldes->SO_Montant / soldes->SO_Nombre);
    ligne.store();
    const double part = partReprise(donnees, *contexte.bulletin, *soldes).value_or(0);
    putCumul(contexte, Cumul::CongesSupplementaires, part * soldes->SO_Jours);
    putCumul(contexte, Cumul::PartDeJourAuDepart, -part * soldes->SO_PartDeJour);
    putCumul(contexte, Cumul::MargeAuDepart, -part * soldes->SO_Marge);
}

} // namespace ravo
