// What the screens of the raise and of the global modification share: the choice between a
// simulation and the real thing, the history options, and a run that is all or nothing.
#pragma once

#include "core/payroll/periods/staff_change.h"
#include "features/month/batch_screen.h"

namespace ravo {

constexpr int groupeChangement = 220;

class EcranDeChangement : public EcranDeLot {
protected:
    explicit EcranDeChangement(int lettre);

    OptionsChangement options() const;
    // To ask before the run. Says what a past date doesn't do.
    bool acceptDate(bool changeLaPaie);
    // Before a change of pay that dates from a closed month. False gives it up.
    virtual bool previentDesMoisClos();
    // Ends the report, with `suite` as its last lines. After a simulation the screen stays, ready
    // for the real run.
    void conclutChangement(CommandCall& call, bool done, int changed,
                           const QStringList& suite = {});

    bool simulation_ = true;
    bool historique_ = true;
    // Whether the history may be asked for, in a real run.
    bool historiquePermis_ = true;

private:
    bool dateDonnee_ = false;
    Day dateEffet_;
};

} // namespace ravo
