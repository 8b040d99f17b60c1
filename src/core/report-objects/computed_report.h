// The base of the reports on employees that work everything out before they print.
#pragma once

#include "core/report-objects/employee_report.h"

namespace ravo {

class TObjetEditionCalculee : public TObjetEditionGA {
protected:
    bool composeRangs() override = 0;

    // Each selected employee in turn, under the progress screen. False when the user stops it.
    bool parcourt(const std::function<void(const LigneSelection&)>& traite);

    void CreeEnvironnement() override;
};

} // namespace ravo
