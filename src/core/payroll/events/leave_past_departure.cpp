#include "core/payroll/events/leave_past_departure.h"

#include "core/datamodel/events/open_days.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/settled_overtime.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

namespace ravo {

namespace {

constexpr int longestRest = 31; // after the last day of a leave

// Of that number, on the open payslip.
F_GHRSAL nouvelle(ContexteEvaluation& contexte, F_GHRSAL correction, double nombre)
{
    correction = copieAValoriser(contexte, correction);
    correction.CT_Nombre = Operand::ofValue(nombre, Operand::Entered);
    return correction;
}

F_GHRSAL rendu(ContexteEvaluation& contexte, const CongeEnTrop& conge)
{
    F_GHRSAL correction = conge.evenement;
    correction.EV_NumeroDeLaFicheDOrigine = conge.evenement.IdGHrSal;
    correction.EV_PeriodeDebut = conge.aRendre.debut;
    correction.EV_PeriodeFin = conge.aRendre.fin;
    return nouvelle(contexte, correction, -conge.nombre);
}

// Any other correction is about days of its leave.
bool estDuRepos(const F_GHRSAL& e, const std::vector<F_GHRSAL>& evenements)
{
    return estUneCorrection(e) && std::ranges::any_of(evenements, [&](const F_GHRSAL& conge) {
               return conge.IdGHrSal == e.EV_NumeroDeLaFicheDOrigine &&
                      conge.EV_PeriodeFin < e.EV_PeriodeDebut;
           });
}

// Somebody has given the same days back by hand, maybe with the dates of the leave that they end.
bool estTapeAussi(const F_GHRSAL& e, const std::vector<F_GHRSAL>& evenements)
{
    const auto finitSonConge = [&](const F_GHRSAL& autre) {
        return std::ranges::any_of(evenements, [&](const F_GHRSAL& conge) {
            return conge.IdGHrSal == e.EV_NumeroDeLaFicheDOrigine && sharesADay(autre, conge) &&
                   autre.EV_PeriodeFin >= conge.EV_PeriodeFin;
        });
    };
    return std::ranges::any_of(evenements, [&](const F_GHRSAL& autre) {
        return autre.NE_CodeNature == e.NE_CodeNature && nombreRendu(autre) > 0 &&
               !estUneCorrection(autre) && (sharesADay(autre, e) || finitSonConge(autre));
    });
}

} // namespace

ReposDApresLeDepart reposDApresLeDepart(ContexteEvaluation& contexte)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    ReposDApresLeDepart repos;
    if (depart != 0 && depart <= fiche.FP_Salaire_.DateDeCloture) {
        for (const CongeEnTrop& conge : congesApresLeDepart(contexte)) {
            if (conge.jours.fin <= depart)
                repos.aCreer.push_back(rendu(contexte, conge));
        }
    }
    const File<F_GHRSAL> file = contexte.donnees->file<F_GHRSAL>();
    const int salarie = contexte.salarie->SA_No_Salarie;
    const auto autour = [&](DayNumber jour) {
        return evenementsDeLaPeriode(file, salarie,
                                     {addDays(jour, -longestRest), addDays(jour, longestRest)});
    };
    const auto estPresent = [=](const F_GHRSAL& e) {
        return depart == 0 || e.EV_PeriodeDebut <= depart;
    };
    const DayNumber annule = departAnnule(fiche);
    for (const F_GHRSAL& e : evenementsValides(file, salarie, premierJourAPayer(fiche))) {
        if (isCancelled(e) || !estUneCorrection(e))
            continue;
        const std::vector<F_GHRSAL> siens = autour(e.EV_PeriodeDebut);
        const bool estPerimee =
            valeurEvenement(e) < 0 ? estPresent(e) || estTapeAussi(e, siens) : annule == 0;
        if (estPerimee && estDuRepos(e, siens))
            repos.aSupprimer.push_back(e);
    }
    if (annule == 0)
        return repos;
    // He stayed after all, and the payslip that gave them back is closed.
    std::vector<F_GHRSAL> evenements = autour(annule), corrections = evenements;
    std::erase_if(corrections, [&](const F_GHRSAL& e) {
        return isCancelled(e) || !estPresent(e) || !estDuRepos(e, evenements);
    });
    double rendus = 0;
    for (const F_GHRSAL& e : corrections)
        rendus -= valeurEvenement(e);
    if (rendus > NegligibleAbsence)
        repos.aCreer.push_back(nouvelle(contexte, corrections.front(), rendus));
    return repos;
}

bool regleLeRepos(ContexteEvaluation& contexte, const ReposDApresLeDepart& repos)
{
    for (const F_GHRSAL& e : repos.aSupprimer)
        deleteEvenement(contexte, e);
    return std::ranges::all_of(repos.aCreer,
                               [&](F_GHRSAL e) { return createEvenement(contexte, e); });
}

} // namespace ravo
