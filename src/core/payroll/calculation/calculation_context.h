// One pass over a payslip, and its steps. Callers use payslip_calculation.h.
#pragma once

#include "core/datamodel/records/F_HCOM.h"
#include "core/payroll/calculation/payslip_calculation.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/period_totals.h"

#include <map>
#include <optional>
#include <set>

namespace ravo {

struct ContexteCalcul : ContexteEvaluation {
    ContexteCalcul(FileOwner& fichiers, const DemandeCalcul& demande,
                   std::shared_ptr<DonneesDePaie> donnees);

    // Whether a set of payslip types, as items and cumuls store it, has this payslip's.
    bool typeDans(int types) const { return types >> demande.typeBulletin & 1; }

    const DemandeCalcul& demande;
    const Class_BulletinModele* modele; // null when the employee has none

    // While it is armed, the first excluded item that has an amount fires the stop. That item
    // counts for nothing and the excluded items after it are skipped.
    bool arretArme = false;
    bool arretDeclenche = false;

    // The items whose amount comes from loans.
    std::set<int> rubriquesDePrets;

    // On a payslip that follows the end of his contract, what the last one kept for it.
    std::optional<SaisiesGardees> apresContrat;

    // The comments that follow the items, as entered or as the events say; none in a trial.
    std::map<int, F_HCOM> libelles;
};

// The item that the guarantee of the net adjusts; 0 when the company has named none.
int rubriqueDeLaGarantie();
// The net before the income tax that is withheld, and before garnishments: the guarantee keeps that
// one, since sickness benefits bear a tax of their own, and creditors get a part of what remains.
double netAvantImpot(const ContexteCalcul& contexte);

// A trial (`essai`) leaves out the valuation of events and the stamp, and writes to no file.
void CALCUL_CalculeBulletin(ContexteCalcul& contexte);

// The cumuls that are evaluated before the items, and after them.
void CALCUL_CalculeCumulsPredefinis(ContexteCalcul& contexte);
// A cumul that is worked out after the items needs no record before it has a value.
bool isWorkedOutLast(const F_CST& constante);
void CALCUL_TermineCalcul(ContexteCalcul& contexte);

// Whoever works for several employers has one ceiling for them all, shared as his pay is (article
// R242-3 of the social security code). The gross pay is known, and no contribution yet.
void partagePlafond(ContexteCalcul& contexte);

void CALCUL_CalculeRubriques(ContexteCalcul& contexte);

// Spreads the amounts of the current item into the cumuls that it names.
void CALCUL_MetAJourCumulsRubrique(ContexteCalcul& contexte, double salarial, double patronal);

} // namespace ravo
