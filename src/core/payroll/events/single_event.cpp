// The treatment of one event: its value, the control of what was entered, and what it gives the
// open history.
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_EVTPOS.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/event_run.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/open_history.h"
#include "core/runtime/amounts.h"

#include <QScopedValueRollback>

#include <cmath>

namespace ravo {

namespace {

// What a mode does to an event.
struct Treatment {
    enum Value { Untouched, Marked, ComputedUnlessFixed, Computed };

    Value value;
    bool controlsEntry;
    bool writesHistory;
};

Treatment treatmentOf(ModeEvenements mode)
{
    using enum ModeEvenements;
    switch (mode) {
    case Cloture:
        return {Treatment::Marked, false, true};
    case Calcul:
        return {Treatment::ComputedUnlessFixed, true, true};
    case HeuresSupplementaires:
    case ReposCompensateur:
    case HeuresEtRepos:
        return {Treatment::Computed, true, true};
    case ControleEvenements:
    case ControleFeuilleDeTemps:
        return {Treatment::Untouched, true, false};
    default:
        return {Treatment::Marked, true, false};
    }
}

class TUnEvenement {
public:
    TUnEvenement(ContexteEvaluation& contexte, Treatment treatment, const F_GHR& nature,
                 F_GHRSAL& evenement, BilanEvenements& bilan, bool valoriser)
        : contexte_(contexte), treatment_(treatment), nature_(nature), evenement_(evenement),
          bilan_(bilan), valoriser_(valoriser),
          computes_(
              valoriser && !gardeSaValeur(evenement, nature) &&
              (treatment.value == Treatment::Computed ||
               (treatment.value == Treatment::ComputedUnlessFixed && !hasFixedValue(evenement))))
    {
    }

    void Traite()
    {
        if (valoriser_ && treatment_.value != Treatment::Untouched &&
            !gardeSaValeur(evenement_, nature_))
            ValoriseEvenement();
        contexte_.evenements.valeurEvenement = evenement_.EV_Valeur;
        if (valoriser_ && treatment_.controlsEntry && hasJournal(contexte_))
            ControleSaisie();
        if (treatment_.writesHistory &&
            std::abs(evenement_.EV_Valeur) >= roundingStep(contexte_.decimales.constante))
            MetAJourHistorique();
    }

private:
    // Events that come from a paid work stoppage, or from its correction, say themselves how they
    // count.
    bool countsAsItsNature() const
    {
        const int origin = evenement_.EV_TypeDeLaFicheDOrigine;
        return treatment_.value == Treatment::Computed ||
               (origin != OrigineEvenement::Regularisation &&
                origin != OrigineEvenement::ArretIndemnise);
    }

    void ValoriseEvenement()
    {
        const F_GHRSAL stored = evenement_;
        evenement_.EV_FlagsControl.set(EtatEvenement::Valorise);
        if (computes_) {
            if (countsAsItsNature())
                evenement_.EV_NombreParJour = nature_.NE_NombreParJour;
            evenement_.EV_Valeur = valueEvenement(contexte_, nature_, evenement_);
        }
        if (evenement_ != stored)
            reecritEvenement(contexte_, evenement_);
    }

    void ControleSaisie()
    {
        const Operand& controle = nature_.NE_LeControle;
        if (controle.kind == Operand::Literal)
            return;
        const auto planning = contexte_.donnees->file<F_EVTPOS>().as<F_GHRSAL>();
        const auto prevu =
            evenementsDuJour(planning, evenement_.SA_No_Salarie, parametresTemps().NatureHTrav,
                             evenement_.EV_PeriodeDebut);
        contexte_.evenements.valeurs[EtatEvenements::TravailPrevu] =
            prevu.empty() ? 0 : prevu.front().EV_Valeur.get();

        const QScopedValueRollback date(contexte_.dateDePaie, evenement_.EV_PeriodeDebut.get());
        const F_CST* constante = contexte_.donnees->BSEL_D_LitConstante(controle.code());
        if (valeurPour(contexte_, evenement_, controle) != 0 && constante)
            EVT_AjouteLigneJournal(contexte_, GenreDeLigne::Jour, constante->CT_Intitule);
    }

    // What the event gives one target of its nature, with the sign of that line.
    double valueFor(const F_ACUMULERGHR& cible)
    {
        if (computes_)
            writeValorisations(contexte_, nature_, evenement_, cible);
        return sensDeLAccumulation(cible) *
               EVT_SommeValorisations(*contexte_.donnees, evenement_, cible.ACG_Type,
                                      cible.ACG_Constante, cible.ACG_Rubrique);
    }

    void MetAJourHistorique()
    {
        for (const F_ACUMULERGHR& cible : contexte_.donnees->accumulations(nature_.NE_Code)) {
            const int cumul = cible.ACG_Constante;
            if (cible.ACG_Type != VersCumul || cumul == 0 || sensDeLAccumulation(cible) == 0)
                continue;
            bilan_.traite = true;
            if (computes_)
                bilan_.operandes[cumul] = operandeDeLaCible(*contexte_.donnees, cible);
            const double value = valueFor(cible);
            bilan_.cumuls[cumul] += value;
            addToOpenCumul(contexte_, cumul, value, valoriser_);
        }
        if (const F_ACUMULERGHR* cible = premiereRubrique(*contexte_.donnees, nature_.NE_Code))
            feedItem(*cible);
    }

    void feedItem(const F_ACUMULERGHR& cible)
    {
        const F_RUB* rubrique =
            rubriqueAlimentee(*contexte_.donnees, cible.ACG_Rubrique, cible.ACG_Element);
        if (!rubrique)
            return;
        bilan_.traite = true;
        addToOpenRubrique(contexte_, *rubrique, Element(cible.ACG_Element.get()), valueFor(cible),
                          valoriser_);
    }

    ContexteEvaluation& contexte_;
    const Treatment treatment_;
    const F_GHR& nature_;
    F_GHRSAL& evenement_;
    BilanEvenements& bilan_;
    const bool valoriser_;
    const bool computes_;
};

} // namespace

void EVT_TraiteUnEvenement(ContexteEvaluation& contexte, ModeEvenements mode, const F_GHR& nature,
                           F_GHRSAL& evenement, BilanEvenements& bilan, bool valoriser)
{
    TUnEvenement(contexte, treatmentOf(mode), nature, evenement, bilan, valoriser).Traite();
}

} // namespace ravo
