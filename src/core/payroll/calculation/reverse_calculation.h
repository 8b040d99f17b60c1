// The reverse calculation: the amount that one item must have for the net to reach a target.
#pragma once

#include "core/payroll/calculation/payslip_calculation.h"

#include <memory>

namespace ravo {

class DonneesDePaie;
struct F_RUB;

// Messages of the information box about the choice of the item, and about the search.
namespace MessageCalculEnvers {
constexpr int RubriqueNonEligible = 107;
constexpr int NetInaccessible = 108;
constexpr int AucuneRubrique = 120;
constexpr int RubriqueInterdite = 161;
} // namespace MessageCalculEnvers

// A gross item that feeds the net and is active on this payslip.
bool isAdjustableRubrique(const F_RUB& rubrique, Class_BulletinSalarie& bulletin);

struct ChoixCalculEnvers {
    static constexpr int AutreRubrique = 5;

    int mode = AutreRubrique; // or the entry of PP_CalculEnvers_, from 0
    int rubrique = 0;
};

// The item to propose: that of the first mode that suits the payslip, else any that does.
std::optional<ChoixCalculEnvers> choixCalculEnvers(Class_BulletinSalarie& bulletin,
                                                   int typeBulletin);

using SuiviRecherche = std::function<void(int iteration, double montant, double net)>;

// Leaves the amount in the item's line, as an entered value, and the payslip as that amount makes
// it; the employee is not stamped, so a calculation must follow. When the item cannot bring the net
// there, the user is told, the line is put back and the answer is false. Under the net
// guarantee an item that is excluded from it can never do so.
bool SUPERCAL_RechercheMontant(FileOwner& fichiers, const DemandeCalcul& demande, int rubrique,
                               double cible, const SuiviRecherche& suivi = {});

// For the net guarantee, which reports the failure itself: no message.
bool SUPERCAL_RechercheMontant(FileOwner& fichiers, const DemandeCalcul& demande,
                               const std::shared_ptr<DonneesDePaie>& donnees, int rubrique,
                               double cible);

} // namespace ravo
