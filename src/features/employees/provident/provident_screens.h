// The screens of the provident contracts: the company's (contracts.cpp), and the page of the
// employee record (employee_contracts.cpp). contract_fields.cpp has the fields that they share with
// the history.
#pragma once

#include "core/forms/screen_context.h"
#include "core/payroll/staff/provident.h"

namespace ravo {

// The list, in the workspace.
void PREVOYANCE_GereContrats();
// The same list as a modal chooser; changes `code` only when the user chose a contract.
bool ChoisitHistoriquePrevoyance(QString& code);
void PREVOYANCE_EditeContrats();
// Modal: the form of an affiliation, for one that is nobody's yet. Nothing is written, and
// `contrat` changes only when the user validates.
void PREVOYANCE_SaisitContrat(F_PREVOYANCESALARIE& contrat);

// Validates a field that holds a contract's code, and answers that contract: a blank one for an
// empty code, nothing when it is refused.
std::optional<F_PREVOYANCE> saisieContratPrevoyance(FieldCall& call);
// The handler of a base, for every event. Each nature of contract has its own bases.
Answer PREVOYANCE_ChampBase(FieldCall& call, int nature);

// Binds the labels of the contract that `termes` describes: 1 the fund's name, 3 the base's, 4 the
// fund's provident code, 5 its managing body, 6 the contract's title.
struct TermesAffiches {
    QString code;
    int caisse;
    int nature;
    QString base;
};
void bindContractLabels(ContexteEcran& contexte, int group, std::function<TermesAffiches()> termes);

// The five fund slots that a screen shows as group 224, and its commands 101 to 105 that choose
// them. They follow the identifiers of `fiche`.
class ContexteStandard;
void declareCasesRattachement(ContexteStandard& contexte, F_RENSSAL& fiche,
                              std::function<bool()> modifiable);
void activateCasesRattachement(bool actives);

void registerProvidentContracts();
void registerProvidentPage();

} // namespace ravo
