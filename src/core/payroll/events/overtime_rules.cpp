#include "core/payroll/events/overtime_rules.h"

#include "core/datamodel/events/kept_weeks.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/period_rules.h"
#include "core/runtime/time_units.h"

namespace ravo {

namespace {

bool vaParSemaines(const F_PARFOR_GHR_PHS& heuresSup)
{
    return periodiciteDe(heuresSup).periodicite == Periodicite::Semaine;
}

// Of a week in which his planning changed, the new one has the rule.
DayNumber finDeLaSemainePassee(DayNumber fin)
{
    return addDays(EVT_DebutDePeriode(Periodicite::Semaine, addDays(fin, 1)), -1);
}

// Closed days keep their planning, but their hours are counted by the rule of the one that was
// agreed for them since.
std::optional<int> groupeDeLaSemaine(const File<F_GHRTAB>& plannings, const F_GHRCAL& semaine,
                                     DayNumber cloture)
{
    const bool isAgreed =
        semaine.CL_Critere_.ConvenuDepuis != 0 && semaine.CL_PeriodeFin <= cloture;
    return isAgreed ? groupeConvenu(plannings, semaine.CL_Critere_.PlanningConvenu)
                    : groupeGarde(semaine);
}

// Of periods of so many weeks, one of which starts in the week of `depart`: that of the day.
Periode periodeDeSemaines(DayNumber depart, int nbSemaines, DayNumber jour)
{
    const int length = DaysInAWeek * std::max(nbSemaines, 1);
    const DayNumber semaine = EVT_DebutDePeriode(Periodicite::Semaine, jour);
    const int jours =
        daysBetween(EVT_DebutDePeriode(Periodicite::Semaine, depart), semaine) % length;
    const DayNumber debut = addDays(semaine, jours < 0 ? -jours - length : -jours);
    return {debut, addDays(debut, length - 1)};
}

} // namespace

F_PARFOR_GHR_PHS heuresSupDuGroupe(DonneesDePaie& donnees, int groupe)
{
    const auto fiches = donnees.file<F_PARFOR_GHR_PHS>();
    PARFOR_PrepareCleGHRPHS(*fiches, groupe);
    return found(SCHERCHER(fiches, 1)) ? *fiches : F_PARFOR_GHR_PHS();
}

// Untold, one starts with the weeks of 2026.
DayNumber premiereSemaineDe(const F_PARFOR_GHR_PHS& heuresSup)
{
    const DayNumber fin = heuresSup.GH_.GHR_ParametresHS_.DateCloture;
    return fin != 0 ? addDays(fin, 1) : JourDepuisDate(29, 12, 2025);
}

PeriodeReglee periodeReglee(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe,
                            DayNumber jour)
{
    const auto ancienne = std::ranges::find_if(
        groupe.anciennes, [=](const RegleAncienne& regle) { return regle.fin >= jour; });
    const bool isPast = ancienne != groupe.anciennes.end();
    const F_PARFOR_GHR_PHS& heuresSup = isPast ? ancienne->heuresSup : groupe.heuresSup;
    const DayNumber reglees = groupe.anciennes.empty() ? fiche.FP_GHR_DateDerEnregHS.get() : 0;
    const Periode entiere =
        periodeDeSemaines(reglees != 0 ? addDays(reglees, 1) : premiereSemaineDe(heuresSup),
                          periodiciteDe(heuresSup).nbSemaines, jour);
    Periode jours = entiere;
    if (ancienne != groupe.anciennes.begin())
        jours.debut = std::max(jours.debut, addDays(std::prev(ancienne)->fin, 1));
    if (isPast)
        jours.fin = std::min(jours.fin, ancienne->fin);
    return {jours, &heuresSup, entiere};
}

bool estParSemaine(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe, DayNumber jour)
{
    const DescripteurPeriodicite periodicite =
        periodiciteDe(*periodeReglee(fiche, groupe, jour).heuresSup);
    return periodicite.periodicite == Periodicite::Semaine && periodicite.nbSemaines <= 1;
}

std::vector<RegleAncienne> reglesAnciennes(DonneesDePaie& donnees, const F_RENSSAL& fiche,
                                           const F_PARFOR_GHR_PHS& actuelle,
                                           std::vector<Periode>& convenus)
{
    const auto calendriers = donnees.file<F_GHRCAL>();
    PrepareCleCalendrier(*calendriers, TypeCalendrier::PlanningSalarie, fiche.SA_No_Salarie, 0, 0);
    const auto plannings = donnees.file<F_GHRTAB>();
    std::vector<std::pair<int, DayNumber>> groupes; // each with its last day
    for (const F_GHRCAL& semaine : recordsOf(calendriers, 1, &F_GHRCAL::CL_TypeCalendrier,
                                             &F_GHRCAL::SA_No_Salarie, &F_GHRCAL::CL_NoCritere)) {
        if (vientDEtreConvenue(semaine, fiche))
            convenus.push_back(
                {std::max(semaine.CL_Critere_.ConvenuDepuis.get(), semaine.CL_PeriodeDebut.get()),
                 semaine.CL_PeriodeFin});
        const std::optional<int> groupe =
            groupeDeLaSemaine(plannings, semaine, fiche.FP_Salaire_.DateDeCloture);
        if (!groupe)
            continue;
        if (groupes.empty() || groupes.back().first != *groupe)
            groupes.emplace_back(*groupe, 0);
        groupes.back().second = finDeLaSemainePassee(semaine.CL_PeriodeFin);
    }
    while (!groupes.empty() && groupes.back().first == actuelle.GH_IndiceFiche)
        groupes.pop_back();
    std::vector<RegleAncienne> regles;
    for (const auto& [groupe, fin] : groupes) {
        const F_PARFOR_GHR_PHS heuresSup = heuresSupDuGroupe(donnees, groupe);
        if (!vaParSemaines(heuresSup) || !vaParSemaines(actuelle))
            return {};
        if (regles.empty() || regles.back().fin < fin)
            regles.push_back({fin, heuresSup});
    }
    return regles;
}

ReglesConnues reglesAlors(ContexteEvaluation& contexte)
{
    F_RENSSAL alors = *contexte.fiche;
    alors.FP_Salaire_.DateDeCloture = 0;
    return {alors, parametresHeuresSup(*contexte.donnees, alors)};
}

} // namespace ravo
