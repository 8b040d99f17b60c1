// How many decimals each kind of number has. A field names a kind, never a count, so that the
// company's choices apply everywhere at once.
#pragma once

namespace ravo {

// Kinds 1 to 5 have that many decimals; these follow the open company; the others have none.
namespace GenreDecimales {
constexpr int Montants = 8;
constexpr int Taux = 9;
constexpr int Bases = 10;
constexpr int Nombres = 11;
constexpr int Constantes = 12;
// Of a field that defines a rule, whose number the calculation takes as it is: up to five.
constexpr int Definitions = 20;
// Constants under each other in a column, lined up on two decimals: 4 005,00 over 2,50.
constexpr int ConstantesAlignees = 21;
} // namespace GenreDecimales

// An unknown kind has no decimals, and cannot be given any.
int SAISVARS_NbDecimales(int genre);
void SAISVARS_FixeNbDecimales(int genre, int decimales);

// Those that show all of a value, up to `most`: of 2 to 3, two for 6.9 and three for 0.016.
int decimalsNeeded(double value, int fewest, int most);

} // namespace ravo
