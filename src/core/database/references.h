// What the deletion of a record does to the records that refer to it. The list is generated from
// the "refers" lines of data/schema/.
#pragma once

#include <cstdint>
#include <span>

namespace ravo {

enum class OnDeletion : std::uint8_t {
    Delete,
    Empty,   // the field is emptied, and the record stays
    Keep,    // the record stays as it is
    History, // as Keep, unless the closed payslips go too
    Refuse,  // the record cannot be deleted while it is referred to
};

// The two fields have the same value, or the only one has the value that is given. Fields are
// positions in TableDescription::fields; -1 is none.
struct ReferencePart {
    std::int16_t field = -1;
    std::int16_t target = -1;
    std::int32_t value = 0;
};

struct Reference {
    std::int16_t from = 0; // structures
    std::int16_t to = 0;
    OnDeletion action = OnDeletion::Keep;
    std::span<const ReferencePart> parts;
};

} // namespace ravo
