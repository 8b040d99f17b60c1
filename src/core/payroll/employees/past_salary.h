// What he earned on former days, when it is told or raised once a newer salary is known. A day has
// one contract, whoever told it and in what order.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/payroll/employees/salary_values.h"

#include <functional>
#include <optional>

namespace ravo {

// Visits those that ended on that day or later, the first of them first.
bool pourChaqueSalaireDepuis(FileOwner& owner, const F_RENSSAL& fiche, DayNumber date,
                             const std::function<bool(const File<F_HST_SALAIRE>&)>& visit);
// The day on which his salary, or his hours, last changed from that value; 0 if they never had it.
DayNumber finDuSalaireDAvant(FileOwner& owner, const F_RENSSAL& fiche,
                             Operand ValeursSalaire::*valeur, double montant);

// Lets `change` put right each salary that his history has from that day on, before today's. The
// days before it keep theirs.
[[nodiscard]] bool changeSalairesDepuis(FileOwner& owner, const F_RENSSAL& fiche,
                                        const ValeursSalaire& actuelles, DayNumber premierJour,
                                        const std::function<void(ValeursSalaire&)>& change);
// Whether it has any.
bool aChangeDeSalaireApres(FileOwner& owner, const F_RENSSAL& fiche, DayNumber premierJour);

// Whether another day of his post is that of another salary. Lists keep the day of a post for
// years, whatever he earns since: only a recent one is, or one that he never had.
bool dateSonSalaire(FileOwner& owner, const F_RENSSAL& fiche, DayNumber poste);

// A salary that an edit gives from a day on, and that a newer one follows.
struct SalairePasse {
    Periode jours;
    ValeursSalaire valeurs;
};
// Takes it out of the edit, which then leaves him the newer one, with its day. Nothing for most.
std::optional<SalairePasse> retireSalairePasse(FileOwner& owner, const F_RENSSAL& lue,
                                               F_RENSSAL& fiche, const ValeursSalaire& lues,
                                               ValeursSalaire& valeurs);
// Puts it into his history. The arrears of closed months are then due.
[[nodiscard]] bool ecritSalairePasse(FileOwner& owner, F_RENSSAL& fiche,
                                     const ValeursSalaire& actuelles, const SalairePasse& passe);

// Gives the history of that day what a payslip paid by; its type of salary says which pay it is.
[[nodiscard]] bool corrigeSalaireAu(ContexteEvaluation& contexte, DayNumber jour, double salaire,
                                    double heures);

// Closed payslips have paid another salary from that day on.
void noteSalaireRevu(F_RENSSAL& fiche, DayNumber premierJour);

} // namespace ravo
