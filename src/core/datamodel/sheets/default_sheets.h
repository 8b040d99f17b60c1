// The parameter sheets and analytic axes that every company starts with. Each routine works on the
// open company, creates only what is missing, and answers false when a write is refused.
#pragma once

namespace ravo {

struct F_PARFOR_ETA;
struct F_PARFOR_GHR_PHS;
struct F_PARFOR_GHR_PRC;

// All that follows but the analytic plan, in one transaction.
[[nodiscard]] bool createDefaultSheets();

// Also gives the company's cached training parameters their defaults.
[[nodiscard]] bool PARFOR_InitialiseParametresFormation();
// The training period of the current exercise, unless the company has one.
[[nodiscard]] bool PARFOR_CreePeriodeDefaut();
// The exercise and its period follow the payroll year until there is a training session.
[[nodiscard]] bool PARFOR_SuitPremiereAnnee(int annee);
// The ten types of events; `avecTitre` names the second.
[[nodiscard]] bool PARFOR_CreeTypesGHRDefaut(bool avecTitre);
[[nodiscard]] bool PARFOR_CreeParametresGHRDefaut();
[[nodiscard]] bool PARFOR_CreeParametresGCCDefaut();
// The seven steps of a training request; the first four are active.
[[nodiscard]] bool PARFOR_CreeEtapesDefaut();
void PARFOR_InitialiseEtape(F_PARFOR_ETA& fiche, int indice);

// Axes 0 to 10; only the first is in use.
[[nodiscard]] bool CreeAxesParDefaut();
// Plan 0, in the form of the analytic accounts. `force` fills an existing plan again.
[[nodiscard]] bool CreePlanAnalytiqueParDefaut(bool force);

// Group 0 before any plan, and what a new group starts from.
F_PARFOR_GHR_PHS heuresSupParDefaut();
F_PARFOR_GHR_PRC reposParDefaut();

} // namespace ravo
