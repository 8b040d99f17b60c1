// One workstation writes to a company at a time. The others wait their turn, in sight of the user.
#pragma once

#include <functional>

namespace ravo {

// While it lives, a transaction of this thread that would have to wait fails at once, with no
// message: for work that nobody asked for, such as a trial calculation.
class WithoutWaiting {
public:
    WithoutWaiting();
    ~WithoutWaiting();
    WithoutWaiting(const WithoutWaiting&) = delete;

    static bool inForce();
};

// Whether the open company is in a transaction, during which no dialog may open.
bool companyInTransaction();

// For back ends. Calls `attempt`, which may itself wait a moment, until it answers true. False
// after half a minute, or when the user gives up.
bool waitForTurn(const std::function<bool()>& attempt);

} // namespace ravo
