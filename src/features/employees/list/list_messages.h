// The numbered messages of the employee lists.
#pragma once

namespace ravo::MessageListe {

constexpr int DejaCloture = 119;
constexpr int ReprendreAcomptes = 152;
constexpr int EffacerRepartition = 187;
constexpr int PlusDansLaListe = 200;
constexpr int Reveiller = 406;

} // namespace ravo::MessageListe
