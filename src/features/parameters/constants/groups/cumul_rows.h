// The cumul constants, as the screens of groups and of sets list them.
#pragma once

#include "core/database/record_file.h"

#include <QString>

#include <vector>

namespace ravo {

struct LigneCumul {
    QString code;
    QString intitule;
    int numero = 0;
    int flags = 0;
    RecordNumber position = 0;
};

// Those that a set can hold, in the order of their codes.
std::vector<LigneCumul> constantesDeCumul();

} // namespace ravo
