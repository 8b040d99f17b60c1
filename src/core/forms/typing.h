// What a field makes of each keystroke, before the value is read.
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/forms/input_masks.h"

#include <optional>

namespace ravo {

// `text` is what the field would hold after a keystroke; `atEnd` when nothing follows the caret.
// Answers what to show instead (separators, capitals), or nothing when the keystroke is refused.
std::optional<QString> shapeTypedText(const DescripteurChamp& field, const MasqueSaisie& mask,
                                      const QString& text, bool atEnd);

// Why the field does not take this text, in a sentence for the user. `capacity`: the characters
// that a text field holds.
QString whyRefused(const DescripteurChamp& field, const QString& text, int capacity);

// What the up and down keys change in a date or a time. A part wraps without touching the others.
enum class SteppedPart { Whole, First, Second, Third };

// "No date" starts from today. The day stays when the result could not be stored.
DayNumber stepDate(DayNumber day, SteppedPart part, int step);
int stepTime(int minutes, SteppedPart part, int step);

} // namespace ravo
