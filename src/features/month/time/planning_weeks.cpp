#include "features/month/time/planning_weeks.h"

#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

namespace {

constexpr int WeeksInAYear = 53;

DayNumber firstDayOf(int annee)
{
    return JourDepuisDate(1, 1, annee);
}

} // namespace

IntervalleDePlanning::IntervalleDePlanning(int premiereAnnee, Periode premierMois)
    : premiereAnnee_(premiereAnnee), auPlusTot_(premierMois.debut),
      auPlusTard_(JourDepuisDate(31, 12, premiereAnnee + 1)), jours_(premierMois),
      finChoisie_(premierMois.fin)
{
}

SemaineDePlanning IntervalleDePlanning::GHR_SemaineDeDate(DayNumber jour) const
{
    const int annee = premiereAnnee_ + (jour >= firstDayOf(premiereAnnee_ + 1) ? 1 : 0);
    const int weeks =
        daysBetween(DonneLundiDeLaSemaine(firstDayOf(annee)), DonneLundiDeLaSemaine(jour)) / 7;
    return {weeks + 1, annee};
}

// The first week of the second year starts on its Monday, which may be in the first.
DayNumber IntervalleDePlanning::premierJourDe(SemaineDePlanning semaine) const
{
    const DayNumber lundi =
        addDays(DonneLundiDeLaSemaine(firstDayOf(semaine.annee)), 7 * (semaine.numero - 1));
    return semaine.annee == premiereAnnee_ ? std::max(lundi, firstDayOf(semaine.annee)) : lundi;
}

DayNumber IntervalleDePlanning::dernierJourDe(SemaineDePlanning semaine) const
{
    return std::min(DonneDimancheDeLaSemaine(premierJourDe(semaine)), auPlusTard_);
}

SemaineDePlanning IntervalleDePlanning::admise(SemaineDePlanning semaine) const
{
    return {std::clamp(semaine.numero, 1, WeeksInAYear),
            std::clamp(semaine.annee, premiereAnnee_, premiereAnnee_ + 1)};
}

bool IntervalleDePlanning::setDebut(DayNumber jour)
{
    if (jour < auPlusTot_)
        return false;
    jours_.debut = std::min(jour, auPlusTard_);
    jours_.fin = std::max(finChoisie_, jours_.debut);
    anneeDeduite_ = false;
    return true;
}

bool IntervalleDePlanning::setFin(DayNumber jour)
{
    if (jour < jours_.debut)
        return false;
    jours_.fin = finChoisie_ = std::min(jour, auPlusTard_);
    return true;
}

void IntervalleDePlanning::setDebut(SemaineDePlanning semaine)
{
    semaine = admise(semaine);
    if (anneeDeduite_)
        semaine.annee = premiereAnnee_;
    // A week that is past is that of the year to come.
    anneeDeduite_ = premierJourDe(semaine) < auPlusTot_ && dernierJourDe(semaine) < auPlusTot_;
    if (anneeDeduite_)
        semaine.annee = premiereAnnee_ + 1;
    jours_.debut = std::max(premierJourDe(semaine), auPlusTot_);
    jours_.fin = finChoisie_ < jours_.debut ? dernierJourDe(semaine) : finChoisie_;
}

void IntervalleDePlanning::setFin(SemaineDePlanning semaine)
{
    semaine = admise(semaine);
    if (dernierJourDe(semaine) < jours_.debut)
        semaine.annee = premiereAnnee_ + 1;
    jours_.fin = finChoisie_ = std::max(dernierJourDe(semaine), auPlusTot_);
    jours_.debut = std::min(jours_.debut, std::max(premierJourDe(semaine), auPlusTot_));
}

} // namespace ravo
