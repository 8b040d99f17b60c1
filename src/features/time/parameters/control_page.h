// The thresholds of the controls: a page of the general parameters, which a run of the controls can
// also change for itself (time/controles.xml).
#pragma once

#include "core/datamodel/records/F_CST.h"
#include "core/forms/screen_context.h"
#include "core/payroll/events/event_controls.h"
#include "toolkit/screens/lists/memory_rows.h"

namespace ravo {

class PageDesControles {
public:
    PageDesControles(ContexteEcran& contexte, ParametresControle& parametres);

private:
    ValueRef valueOf(int portee, int colonne);

    ParametresControle& parametres_;
    std::vector<F_CST> cumuls_; // the last stands for the control that needs no total
    Byte portee_ = ParametresControle::Jour;
    QString titre_;
    MemoryRows rows_;
};

} // namespace ravo
