// VA_Ventilation: what an analytic breakdown shares out.
#pragma once

namespace ravo::GenreVentilation {

enum : int {
    Compte = 0,
    Departement = 1, // these four are the kinds of units plus 1
    Service = 2,
    Unite = 3,
    Categorie = 4,
    Etablissement = 5,
    Salarie = 6,
    Rubrique = 7, // of everybody, by its number
    Cumul = 8,    // the same
    Affectation = 9,
    Nature = 10,
    RubriqueDuSalarie = 11,
    CumulDuSalarie = 12,
};

} // namespace ravo::GenreVentilation
