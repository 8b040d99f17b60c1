// What an earlier import brought together with the events that a file says again: the file corrects
// that one, and may lack some of them.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <set>

namespace ravo {

class ImportRepete {
public:
    void note(const F_GHRSAL& redit)
    {
        instants_.insert({redit.EV_DateCreation, redit.EV_HeureCreation});
    }

    // An import writes its events one after the other, and nobody ends the next one so soon.
    bool avaitDonne(const F_GHRSAL& evenement) const
    {
        constexpr int twoSeconds = 200;
        const DayNumber jour = evenement.EV_DateCreation;
        const int heure = evenement.EV_HeureCreation;
        const auto near = instants_.lower_bound({jour, heure - twoSeconds});
        return near != instants_.end() && *near <= std::pair(jour, heure + twoSeconds);
    }

private:
    std::set<std::pair<DayNumber, int>> instants_;
};

} // namespace ravo
