// What data/plan/taux.txt brings where each company has a value of its own. As long as a company
// has it, nobody may have typed one.
#pragma once

#include <array>
#include <utility>

namespace ravo {

constexpr double effectifDuPlan = 5, accidentsDuPlan = 1, mobiliteDuPlan = 0;
constexpr double mutuelleDuPlan = 20, repasDuPlan = 5.5;

// Those that stand together on the screen of the company's values
inline constexpr std::array valeursDeDepart{
    std::pair("EFFECTIF", effectifDuPlan), std::pair("TP_MOBILIT", mobiliteDuPlan),
    std::pair("MS_MUTUEL", mutuelleDuPlan), std::pair("MP_MUTUEL", mutuelleDuPlan)};

} // namespace ravo
