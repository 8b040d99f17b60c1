#include "hr/skills/registration.h"

#include "hr/skills/skill_codes.h"

namespace ravo {

void registerSkills()
{
    registerSkillCodes();
}

} // namespace ravo
