// The wording that a company chooses for itself, which screens and prints read from code tables.
#pragma once

namespace ravo {

// The texts that name the two currencies of a payroll.
namespace LibelleMonnaie {
enum : int {
    NomDuFranc = 222,
    NomDeLEuro = 223,
    CodeEuro = 224,
    CodeFranc = 225,
    CentimeDuFranc = 227,
    CentimeDeLEuro = 228
};
} // namespace LibelleMonnaie

// Gives the fields the company's masks and decimals, and the code tables its labels: after it opens
// and after its parameters change. Does nothing when no company is open.
void ActualiseLibellesSociete();
// Of those, the levels of skills and the appreciations, read again.
void PARFOR_LibellesCompetences();

// Puts the form of one of the company's ten codes into an input-mask slot.
void CopieDefinitionZoneLibre(int zone, int slot);

} // namespace ravo
