// What an earlier import brought together with the events that a file says again: the file corrects
// that one, and may lack some of them.
#pragma once

#include "core/datamodel/events/event_creation.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <set>

namespace ravo {

class ImportRepete {
    static constexpr int twoSeconds = 200;

public:
    // Where the stamps of the next import begin. Those of many events run ahead of the time, and
    // one file may follow another at once.
    static Horodatage suivant(const File<F_GHRSAL>& evenements)
    {
        constexpr int parCreation = 4;
        if (!hasRecord(SDERNIERE(evenements, parCreation)))
            return {};
        return {evenements->EV_DateCreation, evenements->EV_HeureCreation + twoSeconds};
    }

    void note(const F_GHRSAL& redit)
    {
        instants_.insert({redit.EV_DateCreation, redit.EV_HeureCreation});
    }

    // An import writes its events one after the other, and the next one leaves a gap.
    bool avaitDonne(const F_GHRSAL& evenement) const
    {
        const DayNumber jour = evenement.EV_DateCreation;
        const int heure = evenement.EV_HeureCreation;
        const auto near = instants_.lower_bound({jour, heure - twoSeconds});
        return near != instants_.end() && *near <= std::pair(jour, heure + twoSeconds);
    }

private:
    std::set<std::pair<DayNumber, int>> instants_;
};

} // namespace ravo
