// Walks and deletes what hangs on a work stoppage.
#include "core/datamodel/links/stoppages.h"

#include "core/database/transaction.h"
#include "core/datamodel/helpers/record_marks.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <bit>

namespace ravo {
namespace {

// Calls `visit` on each event that the stoppage itself generated, while it answers true.
template <typename Visit>
bool forEachEvent(const F_ArretDeTravail& arret, const File<F_GHRSAL>& evenements, Visit visit)
{
    if (!evenements)
        return true;
    const auto sameNature = [&](const F_GHRSAL& evenement) {
        return evenement.SA_No_Salarie == arret.SA_NumeroSal &&
               evenement.NE_CodeNature == arret.NE_CodeNature;
    };
    PrepareCleEvenementSalarie(evenements, arret.SA_NumeroSal, arret.NE_CodeNature, 0, 0);
    return changeGroup(evenements, 1, sameNature, [&](const F_GHRSAL& evenement) {
        const int origine = evenement.EV_TypeDeLaFicheDOrigine;
        const bool generated =
            (origine == OrigineEvenement::Arret || origine == OrigineEvenement::ArretIndemnise) &&
            evenement.EV_NumeroDeLaFicheDOrigine == arret.IdArretDeTravail;
        return !generated || visit(evenement);
    });
}

template <typename Condition>
bool hasEvent(const F_ArretDeTravail& arret, const File<F_GHRSAL>& evenements, Condition condition)
{
    bool seen = false;
    forEachEvent(arret, evenements, [&](const F_GHRSAL& evenement) {
        seen = condition(evenement);
        return !seen;
    });
    return seen;
}

bool deleteRegularisationEvents(int salarie, int regularisation, const File<F_GHRSAL>& evenements,
                                const File<F_VALEURSGHRSAL>& valeurs)
{
    const auto isHis = [&](const F_GHRSAL& evenement) {
        return evenement.SA_No_Salarie == salarie;
    };
    PrepareCleEvenementSalarie(evenements, salarie, {}, 0, 0);
    return changeGroup(evenements, 1, isHis, [&](const F_GHRSAL& evenement) {
        return evenement.EV_TypeDeLaFicheDOrigine != OrigineEvenement::Regularisation ||
               evenement.EV_NumeroDeLaFicheDOrigine != regularisation ||
               SupprimeEvenementArret(evenements, valeurs);
    });
}

} // namespace

int DonneEtatArret(int flags)
{
    constexpr int stateCount = 5;
    const unsigned states = flags & ((1 << stateCount) - 1);
    return states == 0 ? stateCount : int(std::bit_width(states)) - 1;
}

bool SupprimeRemboursementsArret(const File<F_ArretRembo>& remboursements, int arret)
{
    const auto ofStoppage = [&](const F_ArretRembo& rembo) {
        return rembo.ARE_IdArretDeTravail == arret;
    };
    PrepareCleRemboursementArret(remboursements, arret, 0);
    return deleteTogether(remboursements, 1, ofStoppage);
}

bool SupprimeEvenementsArret(const F_ArretDeTravail& arret, const File<F_GHRSAL>& evenements,
                             const File<F_VALEURSGHRSAL>& valeurs)
{
    return SupprimeEvenementsArretApres(arret, evenements, valeurs, 0);
}

bool SupprimeEvenementsArretApres(const F_ArretDeTravail& arret, const File<F_GHRSAL>& evenements,
                                  const File<F_VALEURSGHRSAL>& valeurs, DayNumber date)
{
    if (!valeurs)
        return true;
    const auto deleteIfLater = [&](const F_GHRSAL& evenement) {
        const bool kept = date != 0 && !isBefore(date, evenement.EV_DateValidite);
        return kept || SupprimeEvenementArret(evenements, valeurs);
    };
    Transaction transaction(evenements);
    return forEachEvent(arret, evenements, deleteIfLater) && transaction.commit();
}

bool SupprimeRegularisationsArret(const F_ArretDeTravail& arret,
                                  const File<F_ArretRegul>& regularisations,
                                  const File<F_GHRSAL>& evenements,
                                  const File<F_VALEURSGHRSAL>& valeurs)
{
    if (!regularisations || !evenements || !valeurs)
        return true;
    const auto ofStoppage = [&](const F_ArretRegul& regul) {
        return regul.ARG_IdArretDeTravail == arret.IdArretDeTravail;
    };
    const auto deleteWithEvents = [&](const F_ArretRegul& regul) {
        return deleteRegularisationEvents(arret.SA_NumeroSal, regul.IdArretRegul, evenements,
                                          valeurs) &&
               written(SDETRUIRE(regularisations));
    };
    PrepareCleRegularisationArret(regularisations, arret.IdArretDeTravail, 0);
    return changeTogether(regularisations, 1, ofStoppage, deleteWithEvents);
}

bool ArretAEvenementValideAvant(const F_ArretDeTravail& arret, const File<F_GHRSAL>& evenements,
                                DayNumber date)
{
    return date != 0 && hasEvent(arret, evenements, [date](const F_GHRSAL& evenement) {
               return !isBefore(date, evenement.EV_DateValidite);
           });
}

bool ArretAEvenementType3(const F_ArretDeTravail& arret, const File<F_GHRSAL>& evenements)
{
    return hasEvent(arret, evenements, [](const F_GHRSAL& evenement) {
        return evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::ArretIndemnise;
    });
}

TotauxArret TotaliseEvenementsArret(const F_ArretDeTravail& arret, const File<F_GHRSAL>& evenements,
                                    DayNumber date)
{
    TotauxArret totaux;
    if (date == 0)
        return totaux;
    forEachEvent(arret, evenements, [&](const F_GHRSAL& evenement) {
        if (isBefore(date, evenement.EV_DateValidite))
            return true;
        totaux.valeur += evenement.EV_Valeur;
        totaux.joursIndemnises += evenement.EV_JoursIndemnisesArret;
        // The events come in the order of their first days.
        if (totaux.premierJour == 0)
            totaux.premierJour = evenement.EV_PeriodeDebut;
        totaux.dernierJour = std::max(totaux.dernierJour, evenement.EV_PeriodeFin.get());
        return true;
    });
    return totaux;
}

} // namespace ravo
