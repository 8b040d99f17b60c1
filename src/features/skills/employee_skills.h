// The skills page of the employee record.
#pragma once

namespace ravo {

void registerEmployeeSkills();

} // namespace ravo
