// The days off after a leave are counted with it, up to the eve of his return. A departure on its
// last day leaves none of them, and may be learnt once their payslip is closed.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;

// What the open payslip lacks to give them back, or has given back for a departure that is another
// since. Nothing usually, and once it is done.
struct ReposDApresLeDepart {
    std::vector<F_GHRSAL> aCreer, aSupprimer;

    bool some() const { return !aCreer.empty() || !aSupprimer.empty(); }
};
ReposDApresLeDepart reposDApresLeDepart(ContexteEvaluation& contexte);
// Writes them. False when a write failed; the caller holds the transaction.
[[nodiscard]] bool regleLeRepos(ContexteEvaluation& contexte, const ReposDApresLeDepart& repos);

} // namespace ravo
