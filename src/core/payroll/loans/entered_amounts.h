// The amounts that are typed for each employee outside his payslip: his five advances, and what
// his share of the profits is worked out from. They live among his cumuls.
//
// The set holds the employee's personnel record and cumuls. The routines that store change its
// cumuls only: the caller writes them.
#pragma once

#include "core/datamodel/lines/cumuls.h"

namespace ravo {

struct F_RUB;

using Acompte = decltype(F_CUM2SAL::VC_Cumul_);
using Participation = decltype(F_CUMPARTSAL::PB_Cumul_);

// The stored advance of that cumul number; none when he never had one.
std::optional<Acompte> SAL_L_LitAcompte(TBaseF& set, int numero);
// The same, or an empty one that is paid the way his salary is.
Acompte acompteASaisir(TBaseF& set, int numero);
// Whether the same amount is to be paid: typing it again changes only its flags.
bool sameAmount(const Acompte& a, const Acompte& b);
// What was paid of it and no payslip has taken back: what a bank file or a cheque gave, which no
// entry changes, or else what was noted.
std::optional<double> acompteVerse(TBaseF& set, int numero);
// What the entries that are out say was paid of it.
double acompteComptabilise(TBaseF& set, int numero);
// Whether storing `saisi` would forget an amount that was paid and that no payslip has taken back.
bool replaceAcompteVerse(TBaseF& set, int numero, const Acompte& saisi);
// The user says that no bank file or cheque has paid it after all. Its entries are his to cancel:
// the next advance is booked whole.
[[nodiscard]] bool oublieAcompteVerse(TBaseF& set, int numero);
// A new amount to pay is an advance that has not been paid yet.
[[nodiscard]] bool SAL_L_EcritAcompte(TBaseF& set, int numero, const Acompte& saisi);
// Notes that `montant`, or else what a bank file or a cheque gave, was paid on that day: the
// advance may then be taken back on a payslip. One that is already noted, or has no amount, stays
// as it is.
[[nodiscard]] bool payAcompte(TBaseF& set, int numero, double montant, DayNumber jour);

// The three operands that a new entry starts with.
Participation SAL_L_ChargeDefautsCumul271();
std::optional<Participation> SAL_L_LitCumul271(TBaseF& set);
// The share stays as it was calculated; a salary that was changed is marked so for good.
[[nodiscard]] bool SAL_L_EcritCumul271(TBaseF& set, const Participation& saisie);
[[nodiscard]] bool clearRepartition(TBaseF& set);
// Whether the item pays it on a payslip, whose closing then clears it.
bool paieLaRepartition(const F_RUB& rubrique);

} // namespace ravo
