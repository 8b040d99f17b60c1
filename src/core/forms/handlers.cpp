#include "core/forms/handlers.h"

namespace ravo {

Answer plainAnswer(Answer answer)
{
    if (answer == Answer::ExtendedHidden)
        return Answer::Hidden;
    if (answer == Answer::ExtendedDisabled || answer == Answer::Totalled ||
        answer == Answer::Calculated)
        return Answer::Disabled;
    return answer >= Answer::Extended ? Answer::Yes : answer;
}

bool hides(Answer state)
{
    const Answer plain = plainAnswer(state);
    return plain == Answer::Dashes || plain == Answer::Hidden || plain == Answer::Erased;
}

bool SAISVARS_ReponsesRefus(Answer answer)
{
    const Answer plain = plainAnswer(answer);
    return !SAISVARS_ReponseAcceptee(plain) || hides(plain) || plain == Answer::Disabled ||
           plain == Answer::Refill || plain == Answer::CurrentItemDisabled;
}

bool FieldCall::changed() const
{
    return ValueCopy(value) != ValueCopy(before ? before : field.donnee);
}

Answer FieldCall::callPrevious()
{
    // The hidden handler gets a `previous` of its own in this very call.
    const FieldHandler hidden = previous;
    if (!hidden)
        return Answer::Yes;
    const Answer answer = hidden(*this);
    previous = hidden;
    return answer;
}

FieldHandler handlerOf(FieldEvents events)
{
    return [events = std::move(events)](FieldCall& call) {
        if (call.displaying() && events.display)
            return events.display(call);
        if (call.validating() && events.validate)
            return events.validate(call);
        if (call.entering() && events.enter)
            return events.enter(call);
        return Answer::Yes;
    };
}

ScreenAnswer CommandeParDefaut(const ScreenCall& call)
{
    switch (call.request) {
    case 32000:
    case 32001:
    case 32002:
    case requeteConfirmation:
    case 32005:
    case requeteRefusee:
        return ScreenAnswer::Close;
    default:
        return call.request < 256 ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }
}

} // namespace ravo
