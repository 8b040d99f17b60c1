// The month calendar that drops under a date field.
#pragma once

#include "core/runtime/stored_types.h"

#include <functional>

class QWidget;

namespace ravo {

// Opens on `day`, or today. `show` gets each day that is selected; a click or Return closes the
// calendar, and Esc calls `cancel` first.
void popUpCalendar(QWidget& field, DayNumber day, std::function<void(DayNumber)> show,
                   std::function<void()> cancel);

} // namespace ravo
