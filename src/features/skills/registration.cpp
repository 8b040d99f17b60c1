#include "features/skills/registration.h"

#include "features/skills/employee_skills.h"
#include "features/skills/interviews.h"
#include "features/skills/organisation_chart.h"
#include "features/skills/posts.h"
#include "features/skills/skill_codes.h"
#include "features/skills/skill_lines_editor.h"
#include "features/skills/skill_parameters.h"

namespace ravo {

void registerSkills()
{
    registerSkillCodes();
    declareLineScreens();
    registerPosts();
    registerOrganisationChart();
    registerEmployeeSkills();
    registerInterviews();
    registerSkillParameters();
}

} // namespace ravo
