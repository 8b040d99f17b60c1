#include "screens/employees/registration.h"

namespace ravo {

void registerEmployees() {}

} // namespace ravo
