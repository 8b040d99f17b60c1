// What is left of an absence once others have taken some of its days, or of its halves of days.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Each day has two halves.
struct Demies {
    int debut;
    int fin;

    bool touche(const Demies& autre) const { return debut <= autre.fin && autre.debut <= fin; }
    bool operator==(const Demies&) const = default;
};

Demies demiesDe(const F_GHRSAL& e);
void setDemies(F_GHRSAL& e, Demies demies);

// Its parts that payslips haven't taken with these, each with its share of the number.
std::vector<F_GHRSAL> partiesRestantes(ContexteEvaluation& contexte, const F_GHRSAL& dite,
                                       const std::vector<F_GHRSAL>& payees);
// The parts of an absence that have no day of these others.
std::vector<F_GHRSAL> resteDeLAbsence(ContexteEvaluation& contexte, const F_GHRSAL& absence,
                                      const std::vector<F_GHRSAL>& autres);

} // namespace ravo
