// Columns that come from the report generator's files instead of a screen's.
#pragma once

#include "core/forms/field_descriptor.h"

#include <optional>
#include <vector>

namespace ravo {

struct DefinedColumn {
    DescripteurChamp champ;
    QString title;
};

// The report generator's dictionary of fields. Until it is given, no field is known.
struct FieldDictionary {
    std::function<std::optional<DefinedColumn>(int codeFile, int codeChamp)> byNumber;
    std::function<std::optional<DefinedColumn>(int group, const QString& code)> byCode;
};
FieldDictionary& fieldDictionary();

// From "GA\SCR<nnnnn>.TXT", which orders the lines of "GA\SCR<nnnnn>.TGA". Both routines answer
// nothing when the record file is missing or empty, and beep for a column that they cannot find.
std::optional<std::vector<DefinedColumn>> ChargeParametrage(int numero);

// From "COL\LST<n>.DEF".
std::optional<std::vector<DefinedColumn>> ChargeColonnesVariables(int numero);

} // namespace ravo
