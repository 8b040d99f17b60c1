// Whoever works by the days of a year, and not by hours (article L3121-64 of the Labour Code).
#pragma once

namespace ravo {

struct ContexteEvaluation;

// Of a year, 218 at most, which is also that of whoever has none.
double joursDuForfait(ContexteEvaluation& contexte);
// What they are of a full time; 1 for whoever has none. His record has the hours of a full time, or
// fewer: what is worked out by these is to go by his days alone.
double partDuForfait(ContexteEvaluation& contexte);
// The monthly hours of a full time, of which his contract has all or a part. A year of days is its
// own part of the legal ones.
double heuresDuTempsPlein(ContexteEvaluation& contexte);

} // namespace ravo
