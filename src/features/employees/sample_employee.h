// Whom the samples of the employee screens show.
#pragma once

#include "core/database/company/bases.h"

namespace ravo {

// The first F_SAL or F_RENSSAL record; blank in a company that has none.
template <DictionaryRecord R>
R sampleEmployee()
{
    const auto file = openFile<R>();
    SPREMIERE(file, 1);
    return *file;
}

} // namespace ravo
