// The screens of staff loans: their lists, a loan with its schedule, the decisions of its life.
#pragma once

#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/loans/decisions.h"
#include "toolkit/screens/standard/record_options.h"

#include <optional>

namespace ravo {

class EnsembleMarques;
struct DemandeSalarie;

namespace DroitPret {
constexpr int Traitement = 12;
constexpr int Modifier = 1202;
constexpr int Imprimer = 1204;
constexpr int TousLesSalaries = 1299;
} // namespace DroitPret

// The loans of the employee whom the list is on.
void PRET_L_ListePrets(const DemandeSalarie& demande);
// Those of everybody, with marks and the decisions that many loans take at once.
void PRET_L_TousLesPrets();
// Modal: a loan's number, from `depart` on.
std::optional<int> PRET_L_ChoisitPret(int numero, int depart = 0);

// Lends the same to each of them, or changes the loan of the list that opens this.
void PRET_G_GerePret(const OptionsFiche& options, std::vector<F_SAL> salaries = {});
// To the employees ticked in their list.
void PRET_G_SaisitPrets(const DemandeSalarie& demande);

// Asks what the decision needs, and takes it. With one loan the screen shows where it stands.
void decidePourUnPret(DecisionPret decision, const F_PRET& pret);
void decidePourLesPrets(DecisionPret decision, const std::vector<int>& prets);
int ecranDeDecision(DecisionPret decision, bool groupee);

void registerLoans();

} // namespace ravo
