#include "core/payroll/events/day_bands.h"

#include "core/payroll/events/day_table.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <numeric>

namespace ravo {

int orMidnight(int time)
{
    return time <= 0 ? MinutesInADay : time;
}

Journee Journee::dAbsence(const THorairesJour& h)
{
    Journee journee;
    if (minutesTravaillees(h) == 0) {
        auto times = horairesDuJour(h);
        std::ranges::transform(times, times.begin(), orMidnight);
        std::inclusive_scan(times.begin(), times.end(), journee.limites_.begin(),
                            [](int a, int b) { return std::max(a, b); });
        return journee;
    }
    const TravailDuJour travail = travailDe(h);
    journee.limites_ = {std::min(orMidnight(h.Debut), travail.debut),
                        travail.debut,
                        travail.pause,
                        travail.reprise,
                        travail.fin,
                        std::max(orMidnight(h.Fin), travail.fin)};
    return journee;
}

Journee Journee::deTravail(const THorairesJour& h, const TravailDuJour& travail)
{
    Journee journee;
    journee.limites_ = {0,           travail.debut,    travail.pause, travail.reprise,
                        travail.fin, 2 * MinutesInADay};
    journee.leDecoupe(h);
    return journee;
}

Bande Journee::operator()(int minute) const
{
    const auto limite = std::ranges::upper_bound(limites_, minute);
    const auto bande = Bande(limite - limites_.begin());
    if (!aDesNuits_ || bande == Pause)
        return bande;
    const int heure = minute % MinutesInADay;
    const bool matin = heure < debut_, soir = heure >= fin_;
    if (debut_ <= fin_ ? !matin && !soir : !(matin && soir))
        return bande;
    return matin ? NuitDAvant : Nuit;
}

std::vector<int> Journee::limites(int debut, int fin) const
{
    std::vector<int> limites(limites_.begin(), limites_.end());
    for (int minuit = 0; aDesNuits_ && minuit <= fin; minuit += MinutesInADay)
        limites.insert(limites.end(), {minuit, minuit + debut_, minuit + fin_});
    std::erase_if(limites, [=](int minute) { return minute <= debut || minute >= fin; });
    limites.push_back(fin);
    std::ranges::sort(limites);
    return limites;
}

// A model has the start and the end of its work for those of the day until others are typed:
// then the night is that of the law (article L3122-20). A day doesn't begin with the work of a
// night.
void Journee::leDecoupe(const THorairesJour& h)
{
    constexpr int legalStart = 6 * 60, legalEnd = 21 * 60;
    const bool overMidnight = h.FinTrav < h.DebutTrav;
    const bool sameStart = h.Debut == h.DebutTrav, sameEnd = h.Fin == h.FinTrav;
    const bool untold =
        (h.Debut == 0 && h.Fin == 0) || (sameStart && sameEnd) || minutesTravaillees(h) == 0;
    aDesNuits_ = true;
    debut_ = untold || (overMidnight && sameStart) ? legalStart : h.Debut.get();
    // But a day may end at midnight, with the work.
    fin_ = untold || (overMidnight && sameEnd && h.Fin != 0) ? legalEnd : orMidnight(h.Fin);
}

} // namespace ravo
