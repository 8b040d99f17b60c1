#include "features/time/parameters/period_fields.h"

#include "core/runtime/texts.h"
#include "features/time/parameters/time_fields.h"

namespace ravo {

Answer saisieDebut(FieldCall& call, Day& fin, PushedEnd& poussee)
{
    if (!call.changed())
        return Answer::Yes;
    if (call.value.integer() == 0)
        return refuseAvec(call, programText(u"TPSDAT"));
    poussee.follow(DayNumber(call.value.integer()), fin);
    return Answer::YesRedisplay;
}

Answer saisieFin(FieldCall& call, DayNumber debut)
{
    if (!call.changed())
        return Answer::Yes;
    if (call.value.integer() == 0 || call.value.integer() < debut)
        return refuseAvec(call, programText(call.value.integer() == 0 ? u"TPSDAT" : u"TPSFIN"));
    return Answer::YesRedisplay;
}

} // namespace ravo
