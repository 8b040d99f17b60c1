// For a list whose commands open several kinds of window on one record, such as an employee's
// record and his payslip: each of these commands looks itself for its window that is open already.
#pragma once

namespace ravo {

struct PlusieursFenetres {
    virtual ~PlusieursFenetres() = default;
};

} // namespace ravo
