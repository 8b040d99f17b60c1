// The numbered messages of the employee lists.
#pragma once

namespace ravo::MessageListe {

constexpr int SuppressionRefusee = 3;
constexpr int AucuneMarque = 113;
constexpr int DejaCloture = 119;
constexpr int Absent = 121;
constexpr int EnSommeil = 122;
constexpr int ReprendreAcomptes = 152;
constexpr int EffacerRepartition = 187;
constexpr int Verrouille = 204;
constexpr int CertainsVerrouilles = 205;
constexpr int Reveiller = 406;

} // namespace ravo::MessageListe
