// Two lists on a selection of employees: their cumuls, and their advances.
#pragma once

namespace ravo {

constexpr int ecranEditionCumuls = 1184;
constexpr int ecranEditionAcomptes = 1185;

void startEditionDesCumuls();
void startEditionDesAcomptes();

} // namespace ravo
