// The hours of a planning beside those of the contract of who follows it.
#pragma once

#include <QString>

namespace ravo {

struct ContexteEvaluation;
struct F_GHRTAB;

// The price of an absence and the part of a month depend on both: the hours of his contract and
// those of his weeks. Weeks that alternate count on average, and a year with weeks without hours,
// or with few, has its own rules. Nothing when they agree.
QString autresHeuresQueSonContrat(ContexteEvaluation& contexte, const F_GHRTAB& planning);

} // namespace ravo
