// Fields that take a number between 0 and a highest value.
#pragma once

#include "core/forms/handlers.h"
#include "core/runtime/interaction.h"

namespace ravo {

constexpr int wholePercentage = 100;

// The handler that validates one, and says why it refuses.
inline FieldHandler upTo(int highest)
{
    return [highest](FieldCall& call) {
        constexpr int messageHorsLimites = 891;
        if (!call.changed() || (call.value.number() >= 0 && call.value.number() <= highest))
            return Answer::Yes;
        MAIN_AfficheMessage(Boite::Information, messageHorsLimites, QString::number(highest));
        return Answer::No;
    };
}

} // namespace ravo
