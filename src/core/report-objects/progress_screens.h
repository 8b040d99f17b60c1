// The numbers of the screens under which a report or a batch works.
#pragma once

namespace ravo {

constexpr int ecranProgression = 313; // of a batch
constexpr int ecranImpression = 229;
constexpr int ecranPreparation = 365;              // of a report that may print nothing
constexpr int ecranBilanSocial = 573;              // of the social report
constexpr int ecranImpressionSansDefilement = 666; // names nobody

// The handler that does the work. No mask uses its number, so those of a report stay within reach.
constexpr int champTravail = 888;

} // namespace ravo
