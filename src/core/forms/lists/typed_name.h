// A name that the user typed where a code is expected: "Non-cadre" for the model 1. While it is
// set, the next list that opens to choose from looks for the row that has this name.
#pragma once

#include <QString>

#include <optional>

namespace ravo {

struct TypedName {
    QString text;
    bool listWanted = true; // it stays open when no row has this name, or several do
};

std::optional<TypedName>& typedName();

} // namespace ravo
