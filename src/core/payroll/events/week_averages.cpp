#include "core/payroll/events/week_averages.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>
#include <vector>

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

// The hours that most of these weeks have, and how many have others.
struct SemaineUsuelle {
    double heures = 0;
    int autres = 0;
};
SemaineUsuelle semaineUsuelle(std::span<const double> semaines)
{
    constexpr double rounding = 0.05;
    SemaineUsuelle usuelle{0, int(semaines.size())};
    for (const double heures : semaines) {
        const auto autres = std::ranges::count_if(
            semaines, [=](double siennes) { return std::abs(siennes - heures) > rounding; });
        if (autres < usuelle.autres)
            usuelle = {heures, int(autres)};
    }
    return usuelle;
}

// Of the shortest order that they follow, whatever its length: a week in a quarter may be another.
std::optional<double> moyenneDeLOrdre(std::span<const double> heures)
{
    const int known = int(heures.size());
    for (int weeks = 1; weeks <= anyOrder && 2 * weeks <= known; ++weeks) {
        double somme = 0;
        int autres = 0;
        for (int rank = 0; rank < weeks; ++rank) {
            std::vector<double> siennes;
            for (int week = rank; week < known; week += weeks)
                siennes.push_back(heures[week]);
            const SemaineUsuelle usuelle = semaineUsuelle(siennes);
            somme += usuelle.heures;
            autres += usuelle.autres;
        }
        if (autres <= known / anyOrder)
            return somme / weeks;
    }
    return std::nullopt;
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
    MoyenneDesSemaines toutes = moyenneDesSemaines(heures.subspan(premiere));
    const int fin = derniere < premiere ? int(heures.size()) : derniere + 1;
    if (const auto deLOrdre = moyenneDeLOrdre(heures.subspan(premiere, fin - premiere)))
        toutes = toutes.avec({*deLOrdre, *deLOrdre});
    if (derniere < premiere || derniere + 1 >= int(heures.size()))
        return toutes;
    // The order of its first weeks may have started before them.
    constexpr int before = 2 * longestOrder - 2;
    const int debut = std::max(0, premiere - before);
    return toutes.avec(moyenneDesSemaines(heures.subspan(debut, derniere + 1 - debut)));
}

} // namespace ravo
