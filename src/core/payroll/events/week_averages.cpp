#include "core/payroll/events/week_averages.h"

#include <limits>
#include <numeric>

namespace ravo {
namespace {

constexpr int longestOrder = 4;
constexpr int anyOrder = 12; // weeks that hold whole orders of two, three and four

// The most weeks that hold whole orders, whichever week these start in.
int weeksToCount(int known)
{
    const int started = known - longestOrder + 1;
    for (const int weeks : {anyOrder, longestOrder}) {
        if (started >= weeks)
            return started / weeks * weeks;
    }
    return std::min(known, longestOrder);
}

} // namespace

MoyenneDesSemaines moyenneDesSemaines(std::span<const double> heures)
{
    const int weeks = weeksToCount(int(heures.size()));
    if (weeks == 0)
        return {};
    MoyenneDesSemaines moyenne{std::numeric_limits<double>::max(), 0};
    for (std::size_t first = 0; first + weeks <= heures.size(); ++first) {
        const auto counted = heures.subspan(first, weeks);
        const double mean = std::accumulate(counted.begin(), counted.end(), 0.0) / weeks;
        moyenne = moyenne.avec({mean, mean});
    }
    return moyenne;
}

MoyenneDesSemaines moyenneDesSemaines(std::span<const double> heures, int premiere, int derniere)
{
    const MoyenneDesSemaines toutes = moyenneDesSemaines(heures.subspan(premiere));
    if (derniere < premiere || derniere + 1 >= int(heures.size()))
        return toutes;
    // The order of its first weeks may have started before them.
    constexpr int before = 2 * longestOrder - 2;
    const int debut = std::max(0, premiere - before);
    return toutes.avec(moyenneDesSemaines(heures.subspan(debut, derniere + 1 - debut)));
}

} // namespace ravo
