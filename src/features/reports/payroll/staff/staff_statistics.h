// The yearly statistics on the staff, by professional category.
#pragma once

#include <QString>

#include <array>
#include <vector>

namespace ravo {

struct LigneStatistique {
    // The blocks of its mask.
    enum Genre { Titre = 1, Effectif = 6, Montant = 3, TitreSociete = 4, Resultat = 2, Nombre = 5 };

    Genre genre;
    QString libelle;
    std::array<double, 5> valeurs = {}; // four categories, then the company
};

// Of the current calendar year, or of so many years ago.
std::vector<LigneStatistique> statistiquesDuPersonnel(int anneesAvant = 0);

// The screen that prints them.
void BIL_E_Lance();

} // namespace ravo
