// How many hours weeks that alternate have on average, as far as anybody can tell: nobody knows in
// which of them their order starts, and a rota that comes month by month ends with its last week.
#pragma once

#include <algorithm>
#include <span>

namespace ravo {

struct MoyenneDesSemaines {
    double moins = 0; // by the order that gives the fewest, and by that which gives the most
    double plus = 0;

    MoyenneDesSemaines avec(const MoyenneDesSemaines& autre) const
    {
        return {std::min(moins, autre.moins), std::max(plus, autre.plus)};
    }
};

// Of successive weeks. Up to four make an order.
MoyenneDesSemaines moyenneDesSemaines(std::span<const double> heures);

// From `premiere` on, the weeks may end with a rota whose last one is `derniere`; those after it
// have the usual hours until somebody plans them. Without a rota, `derniere` comes before them.
MoyenneDesSemaines moyenneDesSemaines(std::span<const double> heures, int premiere, int derniere);

} // namespace ravo
