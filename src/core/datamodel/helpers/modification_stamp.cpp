#include "core/datamodel/helpers/modification_stamp.h"

#include "core/runtime/calendar.h"
#include "core/runtime/program.h"

#include <QTime>

namespace ravo {

TModiFiche modificationActuelle()
{
    const QTime now = QTime::currentTime();
    TModiFiche stamp;
    stamp.date = DonneDateDuJour();
    stamp.heure = now.hour() * 10000 + now.minute() * 100 + now.second();
    stamp.utilisateur = currentUserCode();
    return stamp;
}

} // namespace ravo
