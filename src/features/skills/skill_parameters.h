// The screen of the parameters of careers and skills.
#pragma once

namespace ravo {

void registerSkillParameters();

} // namespace ravo
