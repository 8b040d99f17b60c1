#include "core/payroll/events/shift_times.h"

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/time_units.h"

#include <algorithm>

namespace ravo {

TravailDuJour travailDe(const THorairesJour& h)
{
    const auto following = [](int time, int previous) {
        return time < previous ? time + MinutesInADay : time;
    };
    const bool hasBreak = aUnePause(h);
    const int pause = following(hasBreak ? h.DebutDej : h.FinTrav, h.DebutTrav);
    const int reprise = hasBreak ? following(h.FinDej, pause) : pause;
    return {h.DebutTrav, pause, reprise, following(h.FinTrav, reprise)};
}

TravailDuJour travailDuPoste(const Poste& poste, const TravailDuJour& modele)
{
    const int duree = poste.fin - poste.debut;
    const int pause = duree - qRound(poste.pointees * 60);
    if (pause > 0 && poste.pause > poste.debut && poste.pause + pause < poste.fin)
        return {poste.debut, poste.pause, poste.pause + pause, poste.fin};
    const int prevue = std::max(modele.pause, poste.debut);
    const int reprise = std::min(modele.reprise, poste.fin);
    if (pause > 0 && pause == reprise - prevue)
        return {poste.debut, prevue, reprise, poste.fin};
    const int milieu = poste.debut + duree / 2;
    if (pause <= 0 || pause > duree / 2)
        return {poste.debut, milieu, milieu, poste.fin};
    return {poste.debut, milieu - pause / 2, milieu - pause / 2 + pause, poste.fin};
}

int minutesDeTravail(const TravailDuJour& travail, int debut, int fin)
{
    return fin - debut -
           std::max(0, std::min(fin, travail.reprise) - std::max(debut, travail.pause));
}

int midiDe(const TravailDuJour& travail)
{
    return travail.pause < travail.fin ? travail.pause : (travail.debut + travail.fin) / 2;
}

int finDuTravail(const TravailDuJour& travail, int debut, int minutes)
{
    const int pause = std::max(travail.pause, debut), fin = debut + minutes;
    return fin > pause ? fin + std::max(0, travail.reprise - pause) : fin;
}

TravailDuJour travailDe(const F_GHRSAL& pointage, const TravailDuJour& modele)
{
    return travailDuPoste({.debut = debutEnMinutes(pointage),
                           .fin = finEnMinutes(pointage),
                           .pointees = pointage.CT_Nombre.value(),
                           .pause = pointage.EV_DebutPause},
                          modele);
}

int minutesCommunes(const F_GHRSAL& pointage, const TravailDuJour& travail)
{
    const auto within = [&](int debut, int fin) {
        return std::max(0, std::min(fin, finEnMinutes(pointage)) -
                               std::max(debut, debutEnMinutes(pointage)));
    };
    return within(travail.debut, travail.pause) + within(travail.reprise, travail.fin);
}

namespace {

// Its hours from one of these minutes to the other.
F_GHRSAL partieDe(const F_GHRSAL& pointage, int debut, int fin)
{
    F_GHRSAL partie = pointage;
    const int duree = finEnMinutes(pointage) - debutEnMinutes(pointage);
    partie.CT_Nombre =
        Operand::ofValue(pointage.CT_Nombre.value() * (fin - debut) / duree, Operand::Entered);
    partie.EV_HeureDebut = Int16(debut % MinutesInADay);
    partie.EV_HeureFin = Int16(fin % MinutesInADay);
    partie.EV_DebutPause = 0;
    if (debut >= MinutesInADay)
        partie.EV_FlagsControl.set(EtatEvenement::FinDeNuit);
    if (debut >= MinutesInADay || fin <= MinutesInADay)
        partie.EV_PeriodeFin = partie.EV_PeriodeDebut;
    return partie;
}

} // namespace

std::vector<F_GHRSAL> horsDe(const F_GHRSAL& pointage, const TravailDuJour& travail)
{
    if (minutesCommunes(pointage, travail) <= 0)
        return {pointage};
    std::vector<F_GHRSAL> restent;
    int debut = debutEnMinutes(pointage);
    const int fin = finEnMinutes(pointage);
    const auto takeUntil = [&](int minute) {
        if (debut < std::min(minute, fin))
            restent.push_back(partieDe(pointage, debut, std::min(minute, fin)));
    };
    for (const auto& [commence, finit] :
         {std::pair(travail.debut, travail.pause), std::pair(travail.reprise, travail.fin)}) {
        takeUntil(commence);
        debut = std::max(debut, finit);
    }
    takeUntil(fin);
    return restent;
}

bool ditUnePartieDe(const F_GHRSAL& connue, const F_GHRSAL& pointage)
{
    if (connue.EV_HeureDebut == connue.EV_HeureFin ||
        pointage.EV_HeureDebut == pointage.EV_HeureFin)
        return false;
    F_GHRSAL poste = connue;
    poste.CT_Nombre = Operand::ofValue(valeurEvenement(connue), Operand::Entered);
    const auto [debut, pause, reprise, fin] = travailDe(poste, {});
    const int arrivee = debutEnMinutes(pointage), depart = finEnMinutes(pointage);
    // Shorter breaks make the longest one look longer than it was.
    return pause < reprise && ((arrivee == debut && depart == pause) ||
                               (arrivee > pause && arrivee <= reprise && depart == fin));
}

} // namespace ravo
