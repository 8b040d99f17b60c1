// Hours that the weather takes from a building site. The employer pays each but the first of a
// week, up to 9 a day and 45 a week (articles D5424-12 and following).
#pragma once

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHRSAL;

// The cumuls that natures of their own feed, with the hours to pay.
constexpr int CumulDIntemperies = 140;
constexpr int CumulDActivitePartielle = 141;

// Whether an absence takes no hours of a public holiday, which stays paid since nobody would have
// worked: hours like those, of short-time work, and of the leave that a fund pays.
bool laisseLesFetes(DonneesDePaie& donnees, const F_GHRSAL& absence);

// What that event adds to the hours to pay of its weeks, after those of its nature that come before
// it. So several stops of a week, one that the end of a month cuts and one that is corrected late
// add up to what all of them are due.
double heuresDIntemperies(ContexteEvaluation& contexte, const F_GHRSAL& arret);

} // namespace ravo
