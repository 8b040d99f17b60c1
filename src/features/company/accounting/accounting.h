// The screens of the payroll's accounting: accounts, axes and plans, journals, denominations, and
// the models from which each month's entries are made.
#pragma once

#include <QString>

namespace ravo {

// The masks of their prints, then those of the exports, in the same order.
constexpr int tableDesMasques = 56;
constexpr int masqueDEdition(int masque, bool exporte)
{
    constexpr int prints = 7;
    return masque + (exporte ? prints : 0);
}

// One for each file of this folder.
void registerAccounts();
void registerAxesAndPlans();
void registerJournals();
void registerEntryModels();
void registerModelPrint();
void registerDenominations();
void registerBreakdowns();

// Each runs its list, modally, and stores the chosen code. False when nothing was chosen.
bool ChoisitCompteGeneral(QString& compte);
bool ChoisitCompteAuxiliaire(QString& compte);
bool ChoisitCompteAnalytique(QString& compte, int plan);
bool ChoisitPlan(int& plan);
bool ChoisitJournal(QString& code);

// Creates an auxiliary account; empty texts are left to the user.
void GereCompteAuxiliaire(QString& compte, const QString& intitule = {},
                          const QString& collectif = {});

} // namespace ravo
