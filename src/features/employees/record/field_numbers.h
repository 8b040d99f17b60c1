// The rules that many fields of data/screens/employees/record share, by their NoFonction. The other
// handlers belong to the value that a field shows.
#pragma once

namespace ravo::ChampFiche {

enum : int {
    DateDeCarriere = 29, // one that keeps its order with others
    DetailAccident = 125,
    DetailHandicap = 126,
    TitreDeSejour = 137,
    ValeurDuContrat = 151,
    JoursDuForfait = 152,
    Redessine = 199, // others depend on it
    DateLibre = 1000,
};

} // namespace ravo::ChampFiche
