// Labels that follow the values beside them, with no code to keep them up to date.
#pragma once

#include "core/forms/screen_context.h"

namespace ravo {

// The fields of the group show what `text` answers for their number, at each display.
inline void bindTexts(ContexteEcran& contexte, int group, std::function<QString(int)> text)
{
    const auto shown = std::make_shared<std::map<int, QString>>();
    contexte.bindGroup(group, [shown, text = std::move(text)](int number) {
        return ValueRef((*shown)[number] = text(number));
    });
}

} // namespace ravo
