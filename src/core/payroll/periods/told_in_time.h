// What happened on the days of closed payslips, as it would have been paid had it been told to
// them: the open payslip settles it by itself, and arrears add what this leaves.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/calculation/salary_arrears.h"

#include <optional>
#include <span>

namespace ravo {

class DonneesDePaie;
class FileOwner;
struct ContexteEvaluation;
struct F_HAFF;
struct F_RENSSAL;
struct F_SAL;

// That payslip paid days after a departure that nobody knew of, which the open one takes back.
void oublieSonDepart(F_RENSSAL& fiche, const F_HAFF& bulletin);
// The same of days before a hiring that turns out to be later.
void oublieSonEmbauche(F_RENSSAL& fiche, const F_HAFF& bulletin);

struct ApprisTard {
    int evenements = 0;
    bool arrets = false;   // some of them are stoppages, which may bring daily allowances
    bool planning = false; // another one was agreed for days of the last of these payslips
    // What the open payslip gives, by the hour, for the last of these payslips: somebody typed the
    // total of its hours, which would have had them.
    double heures = 0;

    bool changeLesHeures() const { return evenements != 0 || planning; }
};

// In a trial, gives the work and the absences of these payslips' days the dates of their own, and
// answers which had others. Nothing when a write failed.
std::optional<ApprisTard> ditToutATemps(ContexteEvaluation& contexte,
                                        std::span<const Periode> payes);

// A stoppage that had days since then, and has been cancelled for another, may have begun before:
// all of it is to be told in time, or none. Answers its first day, or `depuis`.
DayNumber debutDesArretsCorriges(DonneesDePaie& donnees, const F_SAL& salarie, DayNumber depuis);

// In a trial of a payslip that ended on that day, gives the stoppages what it knew of them: one may
// have been cancelled since, for another that took its place. Answers whether it was written.
[[nodiscard]] bool rendLesArretsDAlors(ContexteEvaluation& contexte, DayNumber fin);

// In a trial, as if nothing counted after that day. Answers whether it was written.
[[nodiscard]] bool oublieLaSuite(ContexteEvaluation& contexte, DayNumber fin);

// In a trial, as if no run had settled weeks of these payslips once they were closed: they would
// have paid them. Answers whether it was written.
[[nodiscard]] bool oublieLesReglements(ContexteEvaluation& contexte,
                                       std::span<const Periode> payes);

// In a trial, as if no earlier run had counted any week since `debut`.
[[nodiscard]] bool recompteLesHeuresSup(FileOwner& essai, Periode jours);

struct DejaRegle {
    double brut = 0;
    PartsDuRappel parts{};
};

// What the open payslip pays, or takes back, for the days of these payslips, and won't have to once
// they are paid as the contract and the planning known since `depuis` have it. Nothing when that
// can't be tried.
std::optional<DejaRegle> regleParLeBulletinOuvert(const F_SAL& salarie,
                                                  std::span<const Periode> payes, DayNumber depuis);

} // namespace ravo
