// Puts the items of a payslip model on payslips. The calculation creates no line: an item counts
// only where the payslip holds it.
#pragma once

#include "core/runtime/stored_types.h"

#include <QStringList>

#include <array>
#include <functional>
#include <optional>
#include <set>
#include <vector>

namespace ravo {

class Class_BulletinModele;
class Class_BulletinSalarie;
class DonneesDePaie;
class TBaseF;
struct F_CST;
struct F_RUB;
struct TDescripteurBase;

// The groups of cumuls that a new model starts with.
inline constexpr std::array GroupesDUnNouveauModele{"ABSENCE", "SUPPLEMENT", "PRESENCE",
                                                    "CUMULIBRES", "INFORGALES"};

// Codes of items.
struct ChangementModele {
    std::set<int> ajoutees = {};
    std::set<int> retirees = {};
};

// The active items of a model.
std::set<int> rubriquesDuModele(const Class_BulletinModele& modele);
// The active items that a payslip owes to a model.
std::set<int> rubriquesIssuesDuModele(const Class_BulletinSalarie& bulletin);

// Added items, which `modele` must hold, get an active line. Removed ones become inactive and keep
// their past amounts. An item of both sets counts as added. The other lines stay, as does every
// entered value. False when the payslip is too full for an added item: nothing is shown.
[[nodiscard]] bool BMOD_AppliqueModeleAuBulletin(Class_BulletinSalarie& bulletin,
                                                 const Class_BulletinModele& modele,
                                                 const ChangementModele& changement);

// Gives the set's employee, in memory, the stored model of that code in place of the one he had; 0
// is none. His cumuls take its defaults. False when his payslip is too full: nothing is shown.
[[nodiscard]] bool changeDeModele(TBaseF& set, int modele);

// The active items of that model which somebody took off the payslip of the set's employee: nothing
// else is left of them.
std::vector<F_RUB> rubriquesRetirees(TBaseF& set, int modele);

// The items of his payslip on which something was typed: it counts no more once they are taken off.
std::vector<F_RUB> rubriquesSaisies(TBaseF& set);
// The employees of another company, of one model or of any, who have something typed on that item.
QStringList salariesAvecSaisie(const TDescripteurBase* bases, std::optional<int> modele,
                               const F_RUB& rubrique);

// For a new employee: gives each cumul that has no entered value the default of its constant, or
// the model's own default.
[[nodiscard]] bool initialiseCumulsDuSalarie(TBaseF& set, int modele);

// Changes the stored payslip of the set's current employee; `change` answers whether there was
// room. With `aRecalculer`, or when it changes an amount, he must be calculated again. Answers what
// went wrong.
using ChangementDeBulletin = std::function<bool(Class_BulletinSalarie&)>;
[[nodiscard]] QString editBulletin(TBaseF& set, const ChangementDeBulletin& change,
                                   bool aRecalculer = false);

// Applies a change of the stored model to each of its employees, in one transaction. With
// `aRecalculer`, those who are calculated must be calculated again. On false nobody is changed, and
// a message names the employee who is full or held by another workstation.
[[nodiscard]] bool BMOD_PropageModeleAuxSalaries(int modele, const ChangementModele& changement,
                                                 bool aRecalculer);
// The same in another company, whose model has the lines `modele`, within the caller's transaction.
// Answers what went wrong, for whom; empty when every employee has the change.
[[nodiscard]] QString propageModele(const TDescripteurBase* bases, int code,
                                    const Class_BulletinModele& modele,
                                    const ChangementModele& changement, bool aRecalculer);

} // namespace ravo
