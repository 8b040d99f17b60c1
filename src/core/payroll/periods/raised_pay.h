// What closed payslips would have had with a raise: a later one may take some of it back.
#pragma once

#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCUM.h"

#include <vector>

namespace ravo {

class FileOwner;

struct PayeAugmentee {
    std::vector<F_HBNS> lignes;
    std::vector<F_HCUM> cumuls; // the gross pay, and those of the salary

    // Into the history of a trial. Answers whether it was written.
    [[nodiscard]] bool ecrit(FileOwner& essai) const;
};

} // namespace ravo
