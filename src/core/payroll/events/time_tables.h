// The rules of the working-time parameters: what keeps a nature, a table's code or a parameter
// group from being deleted, and what is written, copied or deleted along with each.
//
// Nothing here moves the caller's files. Whatever writes expects the caller's transaction.
#pragma once

#include "core/datamodel/events/week_calendar.h"
#include "core/datamodel/records/F_ACUMULERGHR.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/records/TMasqueCode.h"
#include "core/datamodel/tables/breakdown_kinds.h"
#include "core/runtime/time_units.h"

#include <span>
#include <vector>

namespace ravo {

// Stored colours have blue where 0xRRGGBB has red.
constexpr int inverseRougeEtBleu(int couleur)
{
    return (couleur & 0xFF) << 16 | (couleur & 0xFF00) | (couleur >> 16 & 0xFF);
}

// `axe` narrows those of an assignment's code.
bool hasVentilations(int genre, const QString& code, std::optional<int> axe = {});

// --- Natures

// What the events of a nature feed.
struct CumulsDeNature {
    std::vector<F_ACUMULERGHR> cumuls; // by number
    F_ACUMULERGHR rubrique;            // none while its item is 0
    bool operator==(const CumulsDeNature&) const = default;
};
CumulsDeNature GHR_M_LitCumuls(const ShortString<4>& nature);
[[nodiscard]] bool GHR_M_EcritCumuls(const ShortString<4>& nature, const CumulsDeNature& lignes);
[[nodiscard]] bool GHR_M_CopieVentilations(const ShortString<4>& source,
                                           const ShortString<4>& copie);

// As the absence of a training course.
bool natureDansLesTablesRH(const ShortString<4>& nature);
// Whether it may be deleted.
bool GHR_M_TestSuppression(const F_GHR& nature);
[[nodiscard]] bool GHR_M_SupprimeLiens(const ShortString<4>& nature);

// --- Assignments, groups of natures and model plannings

// The code and the number that an event has on assignment 0 to 3.
ShortString<13>& affectationDe(F_GHRSAL& evenement, int rang);
Int32& numeroDAffectation(F_GHRSAL& evenement, int rang);

std::optional<F_GHRTAB> readTableTemps(int genre, const QString& code);
// Whether the event has the numbers and the other assignments that its own ask for.
bool affectationsCompletes(F_GHRSAL evenement);

// Fills the input-mask slot of codes for that kind of table.
void definitMasqueTableTemps(int genre);

bool GHRTAB_M_TestSuppression(const F_GHRTAB& entree);
[[nodiscard]] bool GHRTAB_M_SupprimeLiens(const F_GHRTAB& entree);

bool affectationADesCodes(int rang);
// Whether any code of the first form fits the second.
bool elargitLaForme(const QString& ancienne, const QString& forme);
// Formats the codes of an assignment anew, in its table, the events, the planning and the
// breakdowns. Two codes that come to the same are merged.
[[nodiscard]] bool recodeAffectation(int rang, const TMasqueCode& masque);

// Whether anybody has a closed payslip, which a change of the past would disagree with.
bool desMoisSontPayes();
// Gives the weeks that have the default model of their planning another one. With `gardeLePasse`
// those before the open month keep it, as their own.
void changeModeleParDefaut(std::span<SemaineCalendrier> semaines, int modele, bool gardeLePasse);

// --- Parameter groups

// The hours of its days of the week, from Saturday on.
std::array<double, DaysInAWeek> heuresDesJours(const F_PARFOR_GHR_PSEM& modele);
THeuresJour heuresDesHoraires(const THorairesJour& horaires);
// Gives the model's title to its planning, which with `creer` is made when missing.
[[nodiscard]] bool accordePlanningDuModele(const F_PARFOR_GHR_PSEM& modele, bool creer);

// `type` is a TypeFiche.
bool groupeUtilise(int type, int numero);
// The rest sheet of an overtime group, the planning of a weekly model.
[[nodiscard]] bool deleteCompagnonDuGroupe(int type, int numero);

} // namespace ravo
