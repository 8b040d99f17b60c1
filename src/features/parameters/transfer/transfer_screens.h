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
// Shows what the targets would lose, and leaves out what the user unmarks: `options` has an entry
// for each of them. False when he gives up.
[[nodiscard]] bool TRANSFERT_MontreRemplacements(const std::vector<ResultatTransfert>& essais,
                                                 std::vector<OptionsTransfert>& options);
// A list in which elements are marked, by their numbers.
void markElements(const QString& titre, const std::vector<ElementTransfert>& elements,
                  EnsembleMarques& marques);
// The same from a plan to the open company.
void TRANSFERT_LanceDepuisLePlan(const TDescripteurBase& plan, const DemandeTransfert& demande);

// Whether the user may go into a company that is not the open one: he is asked for its password,
// and told of a refusal. The shell fills it.
extern std::function<bool(Class_PSC&)> DemandeAccesSociete;

void registerTransferCommands();
void registerTransferTargets();
void registerTransferRun();
void registerTransferChanges();
inline void registerTransfer()
{
    registerTransferCommands();
    registerTransferTargets();
    registerTransferRun();
    registerTransferChanges();
}

} // namespace ravo
