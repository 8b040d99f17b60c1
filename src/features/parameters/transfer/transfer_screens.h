// Copying payroll parameters from the open company or plan to others, and choosing the companies
// that a payroll plan's runs go through.
#pragma once

#include "core/payroll/transfer/transfer.h"

#include <functional>

namespace ravo {

class Class_PSC;

// Lets the user mark what to copy, in each category, then where.
void EMS_D_LanceTraitementSocietes(CiblesTransfert cibles, int ecran);
// The second half: the list of targets, from which the transfer starts.
void TRANSFERT_ChoisitCibles(const DemandeTransfert& demande, CiblesTransfert cibles, int ecran);
// Asks for the options, copies, and shows the report.
void TRANSFERT_LanceTransfert(const DemandeTransfert& demande, CiblesTransfert cibles,
                              const SocietesDuLot& marquees);
// The same from a plan to the open company.
void TRANSFERT_LanceDepuisLePlan(const TDescripteurBase& plan, const DemandeTransfert& demande);

// Whether the user may go into a company that is not the open one: he is asked for its password,
// and told of a refusal. The shell fills it.
extern std::function<bool(Class_PSC&)> DemandeAccesSociete;

void registerTransferCommands();
void registerTransferTargets();
void registerTransferRun();
inline void registerTransfer()
{
    registerTransferCommands();
    registerTransferTargets();
    registerTransferRun();
}

} // namespace ravo
