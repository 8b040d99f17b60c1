#include "core/payroll/events/days_given_back.h"

#include "core/database/company/bases.h"
#include "core/datamodel/links/stoppages.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/fund_leave.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/runtime/calendar.h"

#include <cmath>
#include <ranges>
#include <set>

namespace ravo {
namespace {

constexpr double negligible = 0.005;

struct AbsenceRetenue {
    Periode jours;
    bool arret = false;
    double heures = 0;
    double rendues = 0; // of them, before
    bool entiere = false;
    std::set<DayNumber> fetes = {}; // among its days, that were paid

    std::vector<DayNumber> joursRetenus() const
    {
        std::vector<DayNumber> retenus;
        std::ranges::copy_if(joursDe(jours), std::back_inserter(retenus),
                             [this](DayNumber jour) { return !fetes.contains(jour); });
        return retenus;
    }
};

std::set<DayNumber> fetesPayees(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    return evenement.CT_Nombre.isCode() || evenement.EV_PeriodeDebut == evenement.EV_PeriodeFin
               ? std::set<DayNumber>()
               : Absence(contexte, evenement).fetesLaissees();
}

bool estUnArret(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    return nature && nature->NE_ArretsDeTravail;
}

// Of an absence of several days that takes only a part of their hours.
double joursEnPartie(bool arret, double jours, double part)
{
    constexpr double almostAll = 0.9;
    return arret ? jours * part : part < almostAll ? 0 : std::floor(jours * part);
}

// The events of the stoppage that `rendu` regularises, else those of its nature, by date.
std::vector<F_GHRSAL> evenementsCorriges(const F_GHRSAL& rendu)
{
    const int arret = arretRegularise(rendu);
    const auto corrects = [&](const F_GHRSAL& evenement) {
        if (arret == 0)
            return evenement.NE_CodeNature == rendu.NE_CodeNature;
        return (evenement.EV_TypeDeLaFicheDOrigine == OrigineEvenement::Arret &&
                evenement.EV_NumeroDeLaFicheDOrigine == arret) ||
               arretRegularise(evenement) == arret;
    };
    const auto evenements = openFile<F_GHRSAL>();
    PrepareCleEvenementSalarie(*evenements, rendu.SA_No_Salarie, {}, 0, 0);
    std::vector<F_GHRSAL> corriges;
    for (const F_GHRSAL& evenement :
         recordsOf(evenements, IndexEvenement::Nature, &F_GHRSAL::SA_No_Salarie)) {
        if (!isCancelled(evenement) && evenement.IdGHrSal != rendu.IdGHrSal &&
            evenement.EV_PeriodeDebut <= rendu.EV_PeriodeFin && corrects(evenement))
            corriges.push_back(evenement);
    }
    std::ranges::stable_sort(corriges, {},
                             [](const F_GHRSAL& e) { return e.EV_PeriodeDebut.get(); });
    return corriges;
}

// The parts that two payslips have of one are together again, and so are whole days that follow
// each other: an hour's lateness is no part of the absence of the day before.
std::vector<AbsenceRetenue> absencesDe(ContexteEvaluation& contexte,
                                       const std::vector<F_GHRSAL>& evenements)
{
    const auto isWhole = [&](const AbsenceRetenue& absence) {
        double prevues = 0;
        for (const DayNumber jour : absence.joursRetenus())
            prevues += heuresDAbsence(contexte, jour);
        return absence.heures > prevues - negligible;
    };
    std::vector<AbsenceRetenue> absences;
    for (const F_GHRSAL& evenement : evenements) {
        const Periode jours{evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin};
        const double heures = valeurEvenement(evenement);
        if (heures > 0) {
            AbsenceRetenue retenue{.jours = jours,
                                   .arret = estUnArret(contexte, evenement),
                                   .heures = heures,
                                   .fetes = fetesPayees(contexte, evenement)};
            retenue.entiere = isWhole(retenue);
            const bool isPart = evenement.EV_FlagsControl.test(EtatEvenement::Suite) ||
                                evenement.EV_TypeDeLaFicheDOrigine != 0;
            if (absences.empty() || jours.debut > addDays(absences.back().jours.fin, 1) ||
                !(isPart || (retenue.entiere && absences.back().entiere))) {
                absences.push_back(retenue);
                continue;
            }
            absences.back().jours.fin = std::max(absences.back().jours.fin, jours.fin);
            absences.back().heures += heures;
            absences.back().fetes.merge(retenue.fetes);
        } else if (!absences.empty()) {
            absences.back().rendues -= heures;
        }
    }
    return absences;
}

// The days that it takes with those hours of it.
double joursPour(ContexteEvaluation& contexte, const AbsenceRetenue& absence, double heures)
{
    if (heures < negligible)
        return 0;
    const std::vector<DayNumber> retenus = absence.joursRetenus();
    const int tous = int(retenus.size());
    double prevues = 0;
    int jours = 0; // that hold those hours
    for (int rang = 0; rang < tous; ++rang) {
        if (prevues < heures - negligible)
            jours = rang + 1;
        prevues += heuresDAbsence(contexte, retenus[rang]);
    }
    if (tous == 1)
        return heures < prevues - negligible ? 0 : 1;
    if (absence.heures < prevues - negligible)
        return joursEnPartie(absence.arret, tous, heures / prevues);
    return heures > absence.heures - negligible ? tous : jours;
}

// Another program knew the absence: it had the dates and the hours that are given back, or as many
// days from there on as hold them.
AbsenceRetenue absenceInconnue(ContexteEvaluation& contexte, const F_GHRSAL& rendu, double heures)
{
    constexpr int longest = 366;
    AbsenceRetenue absence{.jours = {rendu.EV_PeriodeDebut, rendu.EV_PeriodeFin},
                           .arret = estUnArret(contexte, rendu),
                           .heures = heures};
    double prevues = 0;
    for (int rang = 0; rang < longest && prevues < heures - negligible; ++rang) {
        const DayNumber jour = addDays(absence.jours.debut, rang);
        prevues += heuresDAbsence(contexte, jour);
        absence.jours.fin = std::max(absence.jours.fin, jour);
    }
    return absence;
}

} // namespace

int arretRegularise(const F_GHRSAL& evenement)
{
    if (evenement.EV_TypeDeLaFicheDOrigine != OrigineEvenement::Regularisation)
        return 0;
    const auto regularisations = openFile<F_ArretRegul>();
    PrepareCleRegularisationArretId(*regularisations, evenement.EV_NumeroDeLaFicheDOrigine);
    return found(SCHERCHER(regularisations, 2)) ? regularisations->ARG_IdArretDeTravail.get() : 0;
}

double joursRendus(ContexteEvaluation& contexte, const F_GHRSAL& rendu)
{
    const double heures = -valeurEvenement(rendu);
    if (heures <= 0)
        return 0;
    const std::vector<AbsenceRetenue> absences = absencesDe(contexte, evenementsCorriges(rendu));
    for (const AbsenceRetenue& absence : absences | std::views::reverse) {
        const double restantes = absence.heures - absence.rendues;
        if (restantes > heures - negligible)
            return joursPour(contexte, absence, restantes - heures) -
                   joursPour(contexte, absence, restantes);
    }
    return -joursPour(contexte, absenceInconnue(contexte, rendu, heures), heures);
}

double joursSansPaie(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    const double heures = absence.EV_Valeur;
    if (heures < 0)
        return joursRendus(contexte, absence);
    const int jours =
        joursDeLAbsence(contexte, absence) - int(fetesPayees(contexte, absence).size());
    const double prevues = heuresDeSesJours(contexte, true);
    if (heures > prevues - negligible)
        return jours;
    if (jours <= 1)
        return 0;
    // He went at noon on the first day, or came back at noon on the last.
    const int demis = (absence.EV_ApresMidi != 0) + (absence.EV_Matin != 0);
    const bool arret = estUnArret(contexte, absence);
    constexpr int unweighted = 0;
    if (demis != 0 && !arret && heures > CALCCST_HeuresEvenement(contexte, unweighted) - negligible)
        return jours - demis;
    return joursEnPartie(arret, jours, heures / prevues);
}

Periode joursComptes(const F_GHRSAL& evenement)
{
    Periode jours{evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin};
    if (arretRegularise(evenement) == 0)
        return jours;
    const DayNumber mois = DonneDebutDeMois(jours.debut);
    double heures = std::abs(valeurEvenement(evenement));
    bool some = false;
    for (const F_GHRSAL& retenu : evenementsCorriges(evenement) | std::views::reverse) {
        if (retenu.EV_TypeDeLaFicheDOrigine != OrigineEvenement::Arret ||
            retenu.EV_DateValidite >= mois || heures < negligible)
            continue;
        jours = {retenu.EV_PeriodeDebut, some ? jours.fin : retenu.EV_PeriodeFin.get()};
        some = true;
        heures -= valeurEvenement(retenu);
    }
    return jours;
}

} // namespace ravo
