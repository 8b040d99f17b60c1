// From text to a field's value: what a user types, and what an import file holds.
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/forms/input_masks.h"

#include <functional>
#include <optional>

namespace ravo {

// "-1 234,50", "1234.5" or "1.234,50". Nothing for any other text, an empty one included.
std::optional<double> parseNumber(QStringView text);

// "1.250" is 1250 to a person and 1.25 to a program. So is "1,250" where a whole number is
// expected.
bool mayHaveThousands(QStringView text, bool isWhole = false);

// "15/01/26", "5.1.2026", "150126" or "15012026"; 0 for an empty text. Nothing for a date that
// does not exist or cannot be stored.
std::optional<DayNumber> parseDate(QStringView text);

// A user may leave the year out: "7/7" is of the year that this function gives, or of the current
// one.
void setAnneeDesDates(std::function<int()> annee);

// "13:45", "8h30", "0830" or "8", in minutes; 0 for an empty text.
std::optional<int> parseTime(QStringView text);

// Whether a number has the sign and no more digits than the field allows, and fits its type.
bool fitsField(const DescripteurChamp& field, double number);

// How many characters may be typed in a text field: no more than its value can hold.
int maxTypedLength(const DescripteurChamp& field, const ValueRef& value);

// Stores what was typed in a field or a cell. False, with `target` unchanged, when the text is no
// value for this field. A constant is marked as entered. `mask` is read by masked types only.
bool storeTypedText(const DescripteurChamp& field, const QString& text, const ValueRef& target,
                    const MasqueSaisie& mask);

// The numbers are those of the import report's texts, "RAP<nnn>".
enum class ImportError {
    None = 0,
    NotANumber = 1,
    TooLarge = 2,
    NotYesOrNo = 3,
    Date = 4,
    Time = 5
};

// Stores the characters that an import file has for a field. A date is read in layout FormatS. A
// blank text, a type that cannot be imported and an error all leave `target` unchanged.
ImportError storeImportedText(const DescripteurChamp& field, const QString& text,
                              const ValueRef& target);

} // namespace ravo
