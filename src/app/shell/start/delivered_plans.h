// New versions of the standard payroll plans, dropped in their folder under names of their own.
#pragma once

namespace ravo {

// At the start of a session. They wait for a user who is alone in the program. One that cannot be
// installed is fatal, and leaves the old plan in place.
void installDeliveredPlans();

} // namespace ravo
