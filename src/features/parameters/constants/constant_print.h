// The print of the constants and of their definitions.
#pragma once

namespace ravo {

constexpr int ecranEditionConstantes = 259;

// The choices of code table 315.
enum class ModeEditionConstantes {
    Sommaire = 0,
    Detail = 1,
    LignesDesSommes = 3,
    Conversion = 4, // marks the amounts of money
    Nouvelles = 5,
    MisesAJour = 6,
    Utilisations = 7,
    Commentaires = 8,
    DateDEffet = 9,
};

void CST_E_ImprimeConstantes(ModeEditionConstantes mode = ModeEditionConstantes::Detail);
inline void CST_E_ImprimeConstantesConversion()
{
    CST_E_ImprimeConstantes(ModeEditionConstantes::Conversion);
}

} // namespace ravo
