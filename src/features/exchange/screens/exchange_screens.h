// The screens that hand pay, work stoppages and certificates to a declaration program: main
// commands 515 and 531, actions of the employee list, and one of the list of stoppages.
#pragma once

namespace ravo {

void registerExchange();

} // namespace ravo
