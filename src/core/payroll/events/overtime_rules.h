// The rules by which the overtime of each week is counted: whoever is given another planning keeps
// those of the former one for the weeks before.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/stored_weeks.h"

namespace ravo {

// Weeks that go together, and what counts them. Those that another planning cuts are fewer.
struct PeriodeReglee {
    Periode jours;
    const F_PARFOR_GHR_PHS* heuresSup = nullptr;
    Periode entiere; // as it would be without a change of planning
};
// Where the rules go by weeks.
PeriodeReglee periodeReglee(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe,
                            DayNumber jour);
// Whether each week of that time is counted by itself.
bool estParSemaine(const F_RENSSAL& fiche, const ParametresHeuresSup& groupe, DayNumber jour);

// Those that his kept weeks name, from the oldest. The days that another planning has since the
// last closing go to `convenus`.
std::vector<RegleAncienne> reglesAnciennes(DonneesDePaie& donnees, const F_RENSSAL& fiche,
                                           const F_PARFOR_GHR_PHS& actuelle,
                                           std::vector<Periode>& convenus);
// As closed payslips knew them, before another planning was told for their days: with the record
// that gives their periods.
struct ReglesConnues {
    F_RENSSAL fiche;
    ParametresHeuresSup groupe;
};
ReglesConnues reglesAlors(ContexteEvaluation& contexte);
// Those of a group of parameters, if it has any.
F_PARFOR_GHR_PHS heuresSupDuGroupe(DonneesDePaie& donnees, int groupe);
// A day on which a period of several weeks starts.
DayNumber premiereSemaineDe(const F_PARFOR_GHR_PHS& heuresSup);

// Calls `step` with these events as the planning has them that was agreed late.
template <typename Step>
void selonLePlanningConvenu(ContexteEvaluation& contexte, Events all, const Step& step)
{
    const std::vector<F_GHRSAL> ajoutes = suitLePlanningConvenu(contexte, all);
    if (ajoutes.empty())
        return step(all);
    std::vector<F_GHRSAL> tous(all.begin(), all.end());
    tous.insert(tous.end(), ajoutes.begin(), ajoutes.end());
    step(tous);
}

// Calls `step` on each whole period of the range, with the events that end in it and its rule.
template <typename Step>
void forEachOvertimePeriod(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                           Periode range, const Step& step)
{
    if (groupe.anciennes.empty())
        return forEachPeriod(contexte, range, periodiciteDe(groupe.heuresSup),
                             [&](Periode periode, Events all) {
                                 selonLePlanningConvenu(contexte, all, [&](Events convenus) {
                                     step(periode, convenus, groupe.heuresSup);
                                 });
                             });
    for (DayNumber debut = range.debut; debut != 0 && debut <= range.fin;) {
        const PeriodeReglee reglee = periodeReglee(*contexte.fiche, groupe, debut);
        if (reglee.jours.fin > range.fin)
            return;
        forEachPeriod(contexte, {debut, reglee.jours.fin}, {Periodicite::Autre},
                      [&](Periode periode, Events all) {
                          selonLePlanningConvenu(contexte, all, [&](Events convenus) {
                              step(periode, convenus, *reglee.heuresSup);
                          });
                      });
        debut = addDays(reglee.jours.fin, 1);
    }
}

} // namespace ravo
