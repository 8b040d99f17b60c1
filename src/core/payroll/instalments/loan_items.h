// What an employee's loans take from the payslip of the current month.
#pragma once

#include "core/runtime/stored_types.h"

#include <map>
#include <set>

namespace ravo {

struct BulletinPaye;
struct ContexteEvaluation;
struct F_PRET;

// AP_FlagagePret.
enum EtatEcheance {
    EcheanceDue = 0,
    EcheancePrelevee = 1,
    EcheanceSoldee = 2,
    EcheanceManquee = 3, // its month was closed, and no payslip took it
};

enum class MontantPret {
    Echeance = 0,
    Interets,
    TVASurInterets,
    InteretsIntercalaires,
    TVASurIntercalaires,
    Differentiel,
    EcartArrondi,
    CapitalRestant,
    CapitalRembourse,
    EcheancesRestantes, // of the longest loan; the others are sums
};

// Whether the payslips repay it, now that it is paid out and until it is stopped.
bool isPreleve(const F_PRET& pret);
// What a leaver still owes may be typed on several payslips, of which the first stops the loan.
bool peutEtreRembourse(const F_PRET& pret);

// Over the running loans that are repaid through `rubrique`, or through any item when it is 0.
// Asking for the instalments of one item marks them as taken.
double CALCCST_MontantPrets(ContexteEvaluation& contexte, const ShortString<10>& matricule,
                            int rubrique, MontantPret montant);

// What a payslip does for the loans that were paid out to him.
struct RemboursementDePrets {
    double retenu = 0;
    bool tape = false; // in place of the instalments
    // After the payslips of this month. Negative when he has repaid too much.
    double restent = 0;
};
RemboursementDePrets remboursementDeSesPrets(ContexteEvaluation& contexte);

// Those that his departure stopped, by their numbers, with what he still owes: nothing withholds it
// since he is back. One that the user stopped has its reason.
std::map<int, double> pretsRestesArretes(ContexteEvaluation& contexte);

// A payslip may withhold a tenth of the pay for what the employer has lent, the last one too
// (article L3251-3 of the labour code).
double retenuePermise(const ContexteEvaluation& contexte);
// The same of a payslip that is closed.
double retenuePermise(const ContexteEvaluation& contexte, const BulletinPaye& paye);
// What it withholds, amounts that are typed for a loan without a schedule included. `rubriques` are
// the items of those that have one, when it is known.
double retenuPourSesPrets(const ContexteEvaluation& contexte, const std::set<int>& rubriques = {});

// Marks the instalments that an earlier calculation took as due again. Answers the items whose
// amount is the loans' to give: those of running loans, and those that a loan stopped since has
// left an amount on.
std::set<int> CALCUL_RazEtatEcheancesPrets(ContexteEvaluation& contexte);

} // namespace ravo
