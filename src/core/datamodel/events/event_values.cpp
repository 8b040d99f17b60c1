// Writes and deletes the valuation lines of events.
#include "core/datamodel/events/event_values.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/helpers/record_creation.h"
#include "core/datamodel/helpers/record_groups.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"

#include <algorithm>
#include <cmath>

namespace ravo {
namespace {

bool isGiven(const Operand& operand)
{
    return operand.kind != Operand::Literal || operand.value() != 0;
}

bool isNegligible(double valeur)
{
    return std::abs(valeur) < roundingStep(parametresPaie().PP_NbDecimales_Constante);
}

template <typename Condition>
bool deleteLines(const File<F_VALEURSGHRSAL>& valeurs, const F_GHRSAL& evenement,
                 Condition condition)
{
    const auto ofEvent = [&](const F_VALEURSGHRSAL& ligne) {
        return ligne.EV_IdGHrSal == evenement.IdGHrSal &&
               ligne.VG_Nature == evenement.NE_CodeNature;
    };
    PrepareCleValorisationEvenement(valeurs, evenement.IdGHrSal, evenement.NE_CodeNature);
    return changeGroup(valeurs, 1, ofEvent, [&](const F_VALEURSGHRSAL& ligne) {
        return !condition(ligne) || written(SDETRUIRE(valeurs));
    });
}

F_VALEURSGHRSAL lineOfDay(const F_GHRSAL& evenement, const F_ACUMULERGHR& cible, DayNumber jour,
                          DayNumber ouverture)
{
    const bool dayByDay = evenement.EV_DateValidite == evenement.EV_PeriodeFin;

    F_VALEURSGHRSAL ligne;
    PrepareCleValeurEvenementSalarie(ligne, evenement.SA_No_Salarie, evenement.NE_CodeNature, jour,
                                     cible.ACG_Rubrique, cible.ACG_Constante, cible.ACG_Type);
    ligne.VG_Element = cible.ACG_Element;
    ligne.VG_DateCreation = evenement.EV_DateCreation;
    ligne.VG_HeureCreation = evenement.EV_HeureCreation;
    ligne.VG_Utilisateur = evenement.EV_Utilisateur;
    ligne.VG_DateValidite = std::max(ouverture, dayByDay ? jour : evenement.EV_DateValidite.get());
    ligne.EV_IdGHrSal = evenement.IdGHrSal;
    return ligne;
}

struct DailyValues {
    double sum = 0;
    double last = 0;
};

std::optional<DailyValues> writeDays(const Valorisation& valorisation, const F_ACUMULERGHR& cible,
                                     Periode jours, const Operand& nombre, double signe)
{
    const F_GHRSAL evenement = valorisation.evenement; // constants may walk the events file
    const DayNumber ouverture = premierJourOuvert(valorisation.nature, valorisation.fiche);

    DailyValues values;
    for (int rank = dayRank(jours.debut); rank <= dayRank(jours.fin); ++rank) {
        F_VALEURSGHRSAL ligne = lineOfDay(evenement, cible, dayOfRank(rank), ouverture);
        *valorisation.valeurs = ligne;
        values.last = isGiven(nombre) ? signe * valorisation.evalue(nombre) : 0;
        if (isNegligible(values.last))
            continue;
        ligne.VG_Valeur = values.last;
        values.sum += values.last;
        // Index 1 is the event, the day and the target, so an exact match is this very line.
        if (!createIfMissing(valorisation.valeurs, ligne))
            return std::nullopt;
    }
    return values;
}

Periode daysOf(const F_GHRSAL& evenement, bool parJour, DayNumber jourUnique)
{
    return parJour ? Periode{evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin}
                   : Periode{jourUnique, jourUnique};
}

} // namespace

std::optional<double> GHR_ValoriseEvenement(const Valorisation& valorisation, Operand nombre)
{
    const F_GHRSAL& evenement = valorisation.evenement;
    const DayNumber ouverture = premierJourOuvert(valorisation.nature, valorisation.fiche);
    const auto isOpen = [&](const F_VALEURSGHRSAL& ligne) {
        return ligne.VG_DateValidite >= ouverture && ligne.SA_No_Salarie == evenement.SA_No_Salarie;
    };

    Transaction transaction(valorisation.valeurs);
    if (!deleteLines(valorisation.valeurs, evenement, isOpen))
        return std::nullopt;
    const Periode jours = daysOf(evenement, evenement.EV_NombreParJour, evenement.EV_DateValidite);
    const auto values = writeDays(valorisation, {}, jours, nombre, 1);
    return values && transaction.commit() ? std::optional(values->sum) : std::nullopt;
}

std::optional<double> GHR_EcritValorisations(const Valorisation& valorisation,
                                             const F_ACUMULERGHR& cible, Operand nombre,
                                             bool positif)
{
    const F_GHRSAL& evenement = valorisation.evenement;
    const bool parJour = isGiven(nombre) ? cible.ACG_NombreParJour : evenement.EV_NombreParJour;
    if (!isGiven(nombre))
        nombre = evenement.CT_Nombre;

    Transaction transaction(valorisation.valeurs);
    const Periode jours = daysOf(evenement, parJour, evenement.EV_PeriodeFin);
    const auto values = writeDays(valorisation, cible, jours, nombre, positif ? 1 : -1);
    return values && transaction.commit() ? std::optional(values->last) : std::nullopt;
}

bool SupprimeEvenementArret(const File<F_GHRSAL>& evenements, const File<F_VALEURSGHRSAL>& valeurs)
{
    Transaction transaction(evenements);
    return deleteLines(valeurs, evenements, [](const F_VALEURSGHRSAL&) { return true; }) &&
           written(SDETRUIRE(evenements)) && transaction.commit();
}

} // namespace ravo
