// What a set knows of one of its files.
#pragma once

#include "core/database/file_set.h"

namespace ravo {

struct TBaseF::Item {
    int number = 0;
    RecordFile file;
    const TableDescription* table = nullptr; // when it was declared by its record type

    bool startsOnParent = false;
    bool marked = false; // refreshed when a child screen closes
    int refreshIndex = 1;

    int request = 0; // the stored request that loads it, in SQL mode
    bool joinsLoad = true;
};

} // namespace ravo
