// What the open base is: a company, or a payroll plan that companies are made from.
#pragma once

#include "core/database/company/bases.h"

namespace ravo {

enum class ModeExecution { Normal = 0, PlanUtilisateur = 1, PlanStandard = 2 };

inline ModeExecution modeExecution()
{
    switch (GSOC_TypeBases()) {
    case int(FileType::UserPlan):
        return ModeExecution::PlanUtilisateur;
    case int(FileType::StandardPlan):
        return ModeExecution::PlanStandard;
    default:
        return ModeExecution::Normal;
    }
}

} // namespace ravo
