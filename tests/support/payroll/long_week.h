// Puts back the weekly model that a company has before any plan: 8 hours on every day, 7 on Friday,
// with early and late bands around them.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_PARFOR_GHR_PSEM.h"
#include "core/datamodel/sheets/default_sheets.h"

#include <gtest/gtest.h>

namespace ravo::test {

inline void useTheLongWeek()
{
    const auto modeles = openFile<F_PARFOR_GHR_PSEM>();
    SPREMIERE(modeles, 1);
    ASSERT_TRUE(written(SDETRUIRE(modeles)) && PARFOR_CreeParametresGHRDefaut());
}

} // namespace ravo::test
