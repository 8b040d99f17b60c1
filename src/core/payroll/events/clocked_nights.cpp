#include "core/payroll/events/clocked_nights.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/shift_times.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <set>

namespace ravo {

namespace {

// Of a night, unless it was planned longer.
constexpr int longestBreak = 3 * 60;

// The nights with a longer one that his weeks have around these days: a guard sleeps on the site.
std::vector<TravailDuJour> nuitsPrevues(ContexteEvaluation& contexte,
                                        std::span<const F_GHRSAL> pointages)
{
    const auto [premier, dernier] = std::ranges::minmax(
        pointages, {}, [](const F_GHRSAL& e) { return e.EV_PeriodeDebut.get(); });
    const Periode jours{addDays(premier.EV_PeriodeDebut, -DaysInAWeek), dernier.EV_PeriodeDebut};
    const HeuresPrevues prevues(contexte, jours);
    std::vector<TravailDuJour> nuits;
    for (const DayNumber jour : joursDe(jours)) {
        const THorairesJour horaires = prevues.horairesDuModele(jour);
        const TravailDuJour travail = travailDe(horaires);
        if (horaires.FinTrav < horaires.DebutTrav && travail.reprise - travail.pause > longestBreak)
            nuits.push_back(travail);
    }
    return nuits;
}

// Hours as a file dates them.
class NuitsEnDeuxParties {
public:
    explicit NuitsEnDeuxParties(std::span<const F_GHRSAL> pointages,
                                std::vector<TravailDuJour> prevues = {})
        : soirs_(pointages.begin(), pointages.end()), prevues_(std::move(prevues))
    {
        std::ranges::copy_if(pointages, std::back_inserter(matins_),
                             [this](const F_GHRSAL& e) { return estDuMatin(e); });
    }

    // The nights before these mornings, where an earlier file gave them.
    void addStored(ContexteEvaluation& contexte)
    {
        std::set<DayNumber> lus;
        for (const F_GHRSAL& e : soirs_)
            lus.insert(e.EV_PeriodeDebut);
        for (const F_GHRSAL& matin : matins_) {
            const DayNumber veille = addDays(matin.EV_PeriodeDebut, -1);
            if (!lus.insert(veille).second)
                continue;
            for (const F_GHRSAL& e : pointagesDuJour(contexte, matin.NE_CodeNature, veille))
                (estFinDeNuit(e) ? finsConnues_ : soirs_).push_back(e);
        }
    }

    // As datesDesFinsDeNuit(): the first morning of a row of nights, or the last, tells.
    int dates() const
    {
        int dates = 0;
        for (const F_GHRSAL& matin : matins_)
            dates += suit(matin, veilleDe(matin)) - suit(matin, matin.EV_PeriodeDebut);
        return dates;
    }

    // Whether it is the first date that he has, and nobody clocked the night before.
    bool suitUneNuitInconnue(const F_GHRSAL& heures) const
    {
        return estDuMatin(heures) && std::ranges::none_of(soirs_, [&](const F_GHRSAL& soir) {
                   return soir.EV_PeriodeDebut < heures.EV_PeriodeDebut;
               });
    }

    // The day on which the night of these hours began; 0 when they are no second part of one.
    DayNumber nuitDe(const F_GHRSAL& heures, int dates) const
    {
        if (!estDuMatin(heures))
            return 0;
        const F_GHRSAL& matin = premierePartie(heures);
        const DayNumber jour = matin.EV_PeriodeDebut, veille = veilleDe(matin);
        const bool deLaVeille = suit(matin, veille), duJour = suit(matin, jour);
        if (deLaVeille && duJour) {
            const DayNumber premiere = premiereNuit(veille);
            const bool parMatin = dates != 0 ? dates > 0 : !aSaFin(premiere, premiere);
            return parMatin ? veille : jour;
        }
        if (deLaVeille)
            return dates < 0 && aSaFin(veille, veille) ? DayNumber(0) : veille;
        return duJour && !(dates > 0 && aSaFin(jour, addDays(jour, 1))) ? jour : DayNumber(0);
    }

    static std::vector<F_GHRSAL> pointagesDuJour(ContexteEvaluation& contexte,
                                                 const ShortString<4>& nature, DayNumber jour)
    {
        std::vector<F_GHRSAL> pointages = evenementsDuJour(
            contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, nature, jour);
        std::erase_if(pointages, [](const F_GHRSAL& e) {
            return isCancelled(e) || !e.EV_FlagsControl.test(EtatEvenement::Importe);
        });
        return pointages;
    }

private:
    bool estDuMatin(const F_GHRSAL& e) const
    {
        constexpr int endOfNight = 6 * 60, late = 60;
        const bool reprend = std::ranges::any_of(prevues_, [&](const TravailDuJour& nuit) {
            return e.EV_HeureDebut + MinutesInADay < nuit.reprise + late;
        });
        return (e.EV_HeureDebut < endOfNight || reprend) && e.EV_HeureFin > e.EV_HeureDebut &&
               e.EV_PeriodeFin == e.EV_PeriodeDebut && !estFinDeNuit(e);
    }

    // In minutes from the midnight before the night.
    bool estUnePause(int depart, int retour, int longest = longestBreak) const
    {
        return depart <= retour && (retour - depart <= longest ||
                                    std::ranges::any_of(prevues_, [=](const TravailDuJour& nuit) {
                                        return depart > nuit.debut && depart < nuit.reprise &&
                                               retour > nuit.pause && retour < nuit.fin;
                                    }));
    }

    static DayNumber veilleDe(const F_GHRSAL& matin) { return addDays(matin.EV_PeriodeDebut, -1); }

    // A night may have several breaks.
    const F_GHRSAL& premierePartie(const F_GHRSAL& heures) const
    {
        const F_GHRSAL* premiere = &heures;
        for (bool found = true; std::exchange(found, false);) {
            for (const F_GHRSAL& matin : matins_) {
                if (matin.EV_PeriodeDebut == heures.EV_PeriodeDebut &&
                    estUnePause(matin.EV_HeureFin + MinutesInADay,
                                premiere->EV_HeureDebut + MinutesInADay)) {
                    premiere = &matin;
                    found = true;
                }
            }
        }
        return *premiere;
    }

    // Whether that morning goes on with the night of that day.
    bool suit(const F_GHRSAL& matin, DayNumber jour) const
    {
        return std::ranges::any_of(soirs_, [&](const F_GHRSAL& soir) {
            if (soir.EV_PeriodeDebut != jour || soir.NE_CodeNature != matin.NE_CodeNature ||
                soir.EV_HeureDebut == soir.EV_HeureFin || dernierJourDuPoste(soir) != jour)
                return false;
            // On one date, a morning and an evening are two posts unless that one ends at night.
            constexpr int shortBreak = 60;
            const int fin = finEnMinutes(soir);
            return estUnePause(fin, matin.EV_HeureDebut + MinutesInADay,
                               jour != matin.EV_PeriodeDebut || fin >= MinutesInADay ? longestBreak
                                                                                     : shortBreak);
        });
    }

    // Of the row of nights to which it belongs: all have their ends dated in one way.
    DayNumber premiereNuit(DayNumber nuit) const
    {
        for (DayNumber veille = addDays(nuit, -1); aSaFin(veille, nuit); veille = addDays(nuit, -1))
            nuit = veille;
        return nuit;
    }

    // Whether hours of that date go on with this night, or an earlier file gave its end.
    bool aSaFin(DayNumber nuit, DayNumber date) const
    {
        return std::ranges::any_of(matins_,
                                   [=, this](const F_GHRSAL& matin) {
                                       return matin.EV_PeriodeDebut == date && suit(matin, nuit);
                                   }) ||
               std::ranges::any_of(
                   finsConnues_, [=](const F_GHRSAL& fin) { return fin.EV_PeriodeDebut == nuit; });
    }

    std::vector<F_GHRSAL> soirs_, matins_, finsConnues_;
    std::vector<TravailDuJour> prevues_;
};

// The start of that night isn't on the clock: he worked as planned.
bool aTravailleLaNuitPrevue(ContexteEvaluation& contexte, DayNumber jour)
{
    const HeuresPrevues prevues(contexte, {jour, jour});
    const THorairesJour horaires = prevues.jourModele(jour).horaires;
    return prevues(jour) > 0 && horaires.FinTrav < horaires.DebutTrav &&
           std::ranges::none_of(
               evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                     contexte.salarie->SA_No_Salarie, {jour, jour}),
               [&](const F_GHRSAL& e) { return estUneAbsence(*contexte.donnees, e); });
}

// A morning that came before its night was known has had its own day.
void takeBackMatins(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& pointages,
                    std::span<const F_GHRSAL> lus)
{
    std::set<DayNumber> jours;
    for (const F_GHRSAL& e : pointages)
        jours.insert(e.EV_PeriodeDebut);
    for (const F_GHRSAL& lu : lus) {
        if (jours.contains(lu.EV_PeriodeDebut))
            continue;
        for (F_GHRSAL e :
             NuitsEnDeuxParties::pointagesDuJour(contexte, lu.NE_CodeNature, lu.EV_PeriodeDebut)) {
            if (estFinDeNuit(e) || e.EV_HeureDebut != lu.EV_HeureDebut || e.EV_Valeur <= 0)
                continue;
            e.CT_Nombre = Operand::ofValue(0, Operand::Entered);
            pointages.push_back(e);
        }
    }
}

// The last night of a file may go on in the next one, which came before and dated its morning.
void addFinConnue(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& pointages, DayNumber dernier)
{
    const F_GHRSAL soir = *std::ranges::max_element(pointages, {}, [](const F_GHRSAL& e) {
        return std::pair(e.EV_PeriodeDebut.get(), debutEnMinutes(e));
    });
    if (estFinDeNuit(soir) || soir.EV_PeriodeDebut < dernier)
        return;
    const std::vector<F_GHRSAL> connus =
        NuitsEnDeuxParties::pointagesDuJour(contexte, soir.NE_CodeNature, soir.EV_PeriodeDebut);
    if (std::ranges::none_of(connus, [&](const F_GHRSAL& e) {
            return !estFinDeNuit(e) && finEnMinutes(e) == finEnMinutes(soir);
        }))
        return;
    for (F_GHRSAL fin : connus) {
        if (!estFinDeNuit(fin) || !fin.EV_FlagsControl.test(EtatEvenement::DateeDuMatin))
            continue;
        fin.CT_Nombre = Operand::ofValue(fin.EV_Valeur, Operand::Entered);
        pointages.push_back(fin);
    }
}

// Whether his planning has him again on his last day, after a night that ended on it. That of a
// night watchman would go on beyond his contract; that of somebody who came for one night, or who
// worked at other times than it says and had no rest since, isn't his.
bool revientApresSaNuit(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                        DayNumber depart, const std::vector<F_GHRSAL>& soirs, const F_GHRSAL& nuit)
{
    constexpr int dailyRest = 11 * 60; // article L3131-1
    const DayNumber veille = addDays(depart, -1);
    if (contexte.fiche->FP_Societe_.DateDEmbauche >= veille)
        return false;
    const THorairesJour horaires = prevues.horairesDuModele(depart);
    const TravailDuJour prevu =
        minutesTravaillees(horaires) != 0 ? travailDe(horaires) : travailDe(nuit, {});
    const int repos = prevu.debut + MinutesInADay - finEnMinutes(nuit);
    if (repos < 0 || prevu.fin - MinutesInADay >= MinutesInADay - prevu.debut)
        return false;
    const TravailDuJour duSoir =
        travailDe(HeuresPrevues(contexte, {veille, veille}).horairesDuModele(veille));
    return repos >= dailyRest || std::ranges::any_of(soirs, [&](const F_GHRSAL& soir) {
               return minutesCommunes(soir, duSoir) > 0;
           });
}

} // namespace

DayNumber finDeSaDerniereNuit(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                              Periode jours)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    if (depart == 0 || !contient(jours, depart))
        return 0;
    std::vector<F_GHRSAL> soirs;
    for (const F_GHRSAL& e :
         evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.fiche->SA_No_Salarie,
                               {addDays(depart, -1), depart})) {
        if (e.EV_PeriodeDebut == depart && !isCancelled(e) && estUneAbsence(*contexte.donnees, e))
            return 0; // from the night that he had on it
        if (isCancelled(e) || estCommePrevu(e) || e.EV_Valeur <= 0 ||
            e.NE_CodeNature != parametresTemps().NatureHTrav)
            continue;
        if (e.EV_PeriodeDebut == depart)
            return 0;
        if (e.EV_FlagsControl.test(EtatEvenement::Importe))
            soirs.push_back(e);
    }
    const auto nuit = std::ranges::max_element(soirs, {}, finEnMinutes);
    if (nuit == soirs.end() || finEnMinutes(*nuit) <= MinutesInADay)
        return 0;
    return revientApresSaNuit(contexte, prevues, depart, soirs, *nuit) ? DayNumber(0) : depart;
}

int datesDesFinsDeNuit(std::span<const F_GHRSAL> pointages)
{
    return NuitsEnDeuxParties(pointages).dates();
}

void rattacheLesFinsDeNuit(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& pointages,
                           const FichierDePointages& fichier)
{
    if (pointages.empty())
        return;
    NuitsEnDeuxParties nuits(pointages, nuitsPrevues(contexte, pointages));
    nuits.addStored(contexte);
    const int siennes = nuits.dates(), dates = siennes != 0 ? siennes : fichier.dates;
    const std::vector<F_GHRSAL> lus = pointages;
    int parMatin = 0;
    for (F_GHRSAL& e : pointages) {
        const DayNumber veille = addDays(e.EV_PeriodeDebut, -1);
        const bool inconnue =
            dates > 0 && nuits.suitUneNuitInconnue(e) && aTravailleLaNuitPrevue(contexte, veille);
        const DayNumber nuit = inconnue ? veille : nuits.nuitDe(e, dates);
        if (nuit == 0)
            continue;
        parMatin += nuit == veille ? 1 : -1;
        if (e.EV_DateValidite == e.EV_PeriodeDebut)
            e.EV_DateValidite = nuit;
        e.EV_PeriodeDebut = e.EV_PeriodeFin = nuit;
        e.EV_FlagsControl.set(EtatEvenement::FinDeNuit);
        e.EV_FlagsControl.set(EtatEvenement::DateeDuMatin, nuit == veille);
    }
    takeBackMatins(contexte, pointages, lus);
    if (parMatin >= 0)
        addFinConnue(contexte, pointages, fichier.dernier);
}

} // namespace ravo
