#include "hr/skills/registration.h"

#include "hr/skills/employee_skills.h"
#include "hr/skills/interviews.h"
#include "hr/skills/organisation_chart.h"
#include "hr/skills/posts.h"
#include "hr/skills/skill_codes.h"
#include "hr/skills/skill_lines_editor.h"
#include "hr/skills/skill_parameters.h"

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
