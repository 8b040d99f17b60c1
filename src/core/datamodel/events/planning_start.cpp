// The day on which somebody began to follow his planning, which may turn out to be another.
#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {
namespace {

// What is kept of the planning that he followed before this one.
std::vector<F_GHRCAL> semainesDAvant(const File<F_GHRCAL>& calendriers, const F_RENSSAL& fiche)
{
    PrepareCleCalendrier(calendriers, TypeCalendrier::PlanningSalarie, fiche.SA_No_Salarie, 0, 0);
    std::vector<F_GHRCAL> gardees;
    DayNumber fin = 0;
    for (const F_GHRCAL& semaine :
         recordsOf(calendriers, 1, &F_GHRCAL::CL_TypeCalendrier, &F_GHRCAL::SA_No_Salarie)) {
        if (!groupeGarde(semaine))
            continue;
        gardees.push_back(semaine);
        fin = std::max(fin, semaine.CL_Critere_.FinDuPlanning.get());
    }
    std::erase_if(
        gardees, [=](const F_GHRCAL& semaine) { return semaine.CL_Critere_.FinDuPlanning != fin; });
    return gardees;
}

// No payslip has followed the new planning yet: the change is made again, on that day. A week that
// he had to himself stays.
bool changeDePlanningLe(const File<F_GHRCAL>& calendriers, const F_RENSSAL& fiche,
                        const std::vector<F_GHRCAL>& gardees, DayNumber depuis)
{
    F_RENSSAL avant = fiche;
    const std::optional<int> suivi = planningSuivi(gardees.back());
    avant.FP_GHR_CodePAM = suivi ? codeDuPlanning(*suivi) : QString();
    const int modele = modeleDuPlanning(openFile<F_GHRTAB>(), avant.FP_GHR_CodePAM).value_or(0);
    const CalendrierAnnuel semaines = GHR_ConstruitCalendrierAnnuel(
        calendriers, {TypeCalendrier::PlanningModele, modele, avant.FP_GHR_CodePAM},
        gardees.front().CL_PeriodeDebut);
    const auto isPlanned = [&](const F_GHRCAL& gardee) {
        return std::ranges::any_of(semaines, [&](const SemaineCalendrier& semaine) {
            return semaine.debut <= gardee.CL_PeriodeDebut && gardee.CL_PeriodeFin <= semaine.fin &&
                   semaine.modele == gardee.CL_Critere_.ModJournalier;
        });
    };
    const DayNumber fin = addDays(std::max(depuis, premierJourAPlanifier(fiche)), -1);
    Transaction transaction(calendriers);
    for (const F_GHRCAL& gardee : gardees) {
        if (!found(readRecord(calendriers, gardee.NoEnreg)))
            return false;
        const bool goes = gardee.CL_PeriodeFin > fin && isPlanned(gardee);
        if (goes && gardee.CL_PeriodeDebut > fin) {
            if (!written(SDETRUIRE(calendriers)))
                return false;
            continue;
        }
        if (goes)
            calendriers->CL_PeriodeFin = fin;
        calendriers->CL_Critere_.FinDuPlanning = fin;
        if (calendriers->CL_Critere_.PlanningConvenu == numeroConvenu(fiche.FP_GHR_CodePAM))
            calendriers->CL_Critere_.ConvenuDepuis = 0;
        if (!written(SMODIFIER(calendriers)))
            return false;
    }
    return gardeSesSemainesAvant(avant, depuis, fiche.FP_GHR_CodePAM) && transaction.commit();
}

} // namespace

DayNumber debutDeSonPlanning(const F_RENSSAL& fiche)
{
    const std::vector<F_GHRCAL> gardees = semainesDAvant(openFile<F_GHRCAL>(), fiche);
    if (gardees.empty())
        return 0;
    DayNumber debut = addDays(gardees.back().CL_Critere_.FinDuPlanning, 1);
    for (const F_GHRCAL& gardee : gardees) {
        const auto& critere = gardee.CL_Critere_;
        if (critere.ConvenuDepuis != 0 &&
            critere.PlanningConvenu == numeroConvenu(fiche.FP_GHR_CodePAM))
            debut = std::min(debut, critere.ConvenuDepuis.get());
    }
    return debut;
}

namespace {

// As it is known now.
int planningDu(const File<F_GHRCAL>& calendriers, const F_RENSSAL& fiche, DayNumber jour)
{
    PrepareCleCalendrier(calendriers, TypeCalendrier::PlanningSalarie, fiche.SA_No_Salarie, jour,
                         0);
    const int sien = numeroConvenu(fiche.FP_GHR_CodePAM);
    for (const F_GHRCAL& semaine :
         recordsOf(calendriers, 1, &F_GHRCAL::CL_TypeCalendrier, &F_GHRCAL::SA_No_Salarie)) {
        const auto& critere = semaine.CL_Critere_;
        if (semaine.CL_PeriodeDebut > jour || !groupeGarde(semaine))
            return sien;
        return critere.ConvenuDepuis != 0 && critere.ConvenuDepuis <= jour
                   ? critere.PlanningConvenu.get()
                   : planningSuivi(semaine).value_or(SansPlanning);
    }
    return sien;
}

// Payslips have followed it: from the earlier of both days on he goes on with the one before, and
// from that day on he follows his own.
bool reprendSonPlanningLe(const File<F_GHRCAL>& calendriers, const F_RENSSAL& fiche,
                          DayNumber depuis)
{
    const DayNumber connu = debutDeSonPlanning(fiche);
    F_RENSSAL avant = fiche;
    avant.FP_GHR_CodePAM = codeConvenu(planningDu(calendriers, fiche, addDays(connu, -1)));
    if (connu == depuis || avant.FP_GHR_CodePAM == fiche.FP_GHR_CodePAM)
        return true;
    Transaction transaction(calendriers);
    return gardeSesSemainesAvant(fiche, std::min(connu, depuis), avant.FP_GHR_CodePAM) &&
           gardeSesSemainesAvant(avant, depuis, fiche.FP_GHR_CodePAM) && transaction.commit();
}

} // namespace

bool dateSonPlanning(const F_RENSSAL& fiche, DayNumber depuis)
{
    const auto calendriers = openFile<F_GHRCAL>();
    const std::vector<F_GHRCAL> gardees = semainesDAvant(calendriers, fiche);
    if (gardees.empty())
        return true;
    const bool isPaid =
        addDays(gardees.back().CL_Critere_.FinDuPlanning, 1) < premierJourAPlanifier(fiche) ||
        planningSuivi(gardees.back()).value_or(SansPlanning) == numeroConvenu(fiche.FP_GHR_CodePAM);
    return isPaid ? reprendSonPlanningLe(calendriers, fiche, depuis)
                  : changeDePlanningLe(calendriers, fiche, gardees, depuis);
}

} // namespace ravo
