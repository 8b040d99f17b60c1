// A field's value as text, for every field type. The way back is in field_input.h.
#pragma once

#include "core/forms/handlers.h"

#include <optional>

namespace ravo {

bool isIntegerType(FieldKind type);
bool isRealType(FieldKind type);

// The decimals that a number of this field shows; none for an integer.
int decimalsOf(const DescripteurChamp& field);

bool allowsNegative(const DescripteurChamp& field);

// The bit of a set value that stands for a code of its table: the first choice is code 1, and
// bit 0 or the letter A.
int setMember(const ValueRef& set, int code);

// In the field's own width and layout, as fixed columns need it: numbers and dates are padded or
// cut to LG. Empty for the types that have no text, passwords among them.
QString fieldText(const DescripteurChamp& field, const ValueRef& value);

// As a screen shows it, in a field, a list or a grid: never padded or cut, a negative number with
// its sign, a year with four digits, time 0 empty.
QString displayText(const DescripteurChamp& field, const ValueRef& value);

// What stands in place of the value under a display state: dashes, "(Calculé)", or an empty text
// when the state hides it. Nothing when the value itself is shown.
std::optional<QString> stateText(const DescripteurChamp& field, Answer state);

// Numbers go on the right, unless the field says otherwise.
Qt::Alignment alignmentOf(const DescripteurChamp& field);

} // namespace ravo
