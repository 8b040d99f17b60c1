// The figures that go with a payslip being entered: those that are stored while they are up to
// date, otherwise those of a trial calculation of what has been entered so far. A trial leaves
// nothing behind, so the payslip stays to be calculated.
#pragma once

#include "core/datamodel/records/F_CUMSAL.h"
#include "core/payroll/entry/open_payslip.h"

#include <functional>
#include <optional>

namespace ravo {

class ChiffresDuBulletin {
public:
    enum class Etat {
        Calcules,
        Provisoires,
        // No trial can be made: the plan asks questions, the employee is not ours to change, or
        // another workstation is writing.
        Perimes,
    };

    // `verrouille` says whether the caller holds the employee's lock.
    ChiffresDuBulletin(BulletinEnSaisie& bulletin, std::function<bool()> verrouille);

    // Each makes a new trial when something was entered since the last.
    Etat etat();
    double valeur(const F_RUB& rubrique, Element element);
    F_CUMSAL cumul(int numero);

private:
    FileOwner& source();
    bool essaie();

    BulletinEnSaisie& bulletin_;
    const std::function<bool()> verrouille_;
    FileOwner essai_;
    std::optional<BulletinEnSaisie::Version> versionEssayee_;
    bool essaiReussi_ = false;
};

} // namespace ravo
