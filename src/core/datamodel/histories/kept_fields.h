// Where a kind of history keeps the fields of the personnel record.
#pragma once

#include <cstddef>
#include <span>

namespace ravo {

// The same field, or group of fields, in the buffers of a history and of the personnel record.
struct KeptField {
    std::size_t inHistory;
    std::size_t inPersonnel;
    std::size_t size;
    bool compared = true; // otherwise it is kept, but its change is none of his
    // A byte of the history that says so, when its older records don't have the field; 0 for none.
    std::size_t known = 0;
};

// `type` is one of TypeHistorique. Some keep none.
std::span<const KeptField> keptFields(int type);

} // namespace ravo
