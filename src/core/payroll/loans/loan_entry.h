// What a loan takes from the company's tables, and its writing with its schedule.
#pragma once

#include "core/payroll/instalments/schedule.h"

#include "core/datamodel/records/F_SAL.h"
#include "core/datamodel/records/F_TABGRH.h"

#include <optional>

namespace ravo {

// Blank when the code is unknown.
F_TABGRH typeDePret(const ShortString<10>& code);
// The ordinary one: withheld on the payslip, on terms that are typed. Empty without any.
ShortString<10> typeDePretPropose();

// The rate of the step that its amount falls in, when its type has steps; else 0.
double tauxDuPalier(const F_PRET& pret);
// The VAT of the loan's type and, when the type says so, the rate of its step and the duration of
// the employee's scale. `ancienTaux` is that of the step that it was in.
void proposeSelonType(F_PRET& pret, const F_SAL& salarie, double ancienTaux = 0);

// A duration in months as instalments, and the constant instalment that follows.
void compteEcheances(F_PRET& pret);
void proposeMontantEcheance(F_PRET& pret);
// The reverse: the instalments of the typed amount that repay the loan, and so its duration; 0 when
// none do. Less than a tenth of one goes with the last.
void compteSelonMontantEcheance(F_PRET& pret);

// The most that his payslips may withhold each month for one loan more, by the pay of the open one,
// or of the last closed one when it is higher. Unknown when neither pays anything, or the open one
// can't be tried.
std::optional<double> echeancePermise(const ShortString<10>& matricule);

// Drawn inside the caller's transaction; 0 when it could not be.
int numeroDePretSuivant();
// The item that repays the last loan, else the one that the plan has for them; 0 without either.
int rubriqueDeRemboursementProposee();

// Gives it the next number of the company, and stores it with its schedule. False when a write was
// refused; nothing is then changed.
[[nodiscard]] bool createPret(F_PRET& pret);
// Of a new loan whose record has just been stored, or of one whose terms were changed.
[[nodiscard]] bool writeEcheancier(const F_PRET& pret);

// The loan is now repaid through another item: takes what `rubrique` withheld off his payslip,
// which is to be calculated again. Inside the caller's transaction; false when the employee is held
// elsewhere or could not be written.
[[nodiscard]] bool removeRetenue(const ShortString<10>& matricule, int rubrique);

} // namespace ravo
