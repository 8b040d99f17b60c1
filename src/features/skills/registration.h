// The commands and choosers of careers and skills.
#pragma once

namespace ravo {

void registerSkills();

} // namespace ravo
