// Where an employee's payslip stands in the month.
#pragma once

#include "core/runtime/stored_types.h"

#include <optional>

namespace ravo {

struct F_RENSSAL;
struct F_SAL;

// Values of SA_Etat_Paie and FP_Salaire_.EtaPaie. The last two are only ever displayed.
namespace EtatPaie {
constexpr Byte HorsPaie = 0;
constexpr Byte ACalculer = 1;
constexpr Byte Calcule = 2;
constexpr Byte ACloturer = 3;
constexpr Byte Cloture = 4;
constexpr Byte Parti = 5;
constexpr Byte ClotureIntermediaire = 6; // to calculate again, after a closing within the month
constexpr Byte EnSommeil = 7;
} // namespace EtatPaie

// Bits of SA_Cloture and FP_Salaire_.Clot.
namespace IndicateurCloture {
constexpr Byte MensuelleDue = 0x01;
constexpr Byte DansLeTrimestre = 0x02;
constexpr Byte DansLAnnee = 0x04;
constexpr Byte DejaCloture = 0x08;
constexpr Byte Provisoire = 0x10;
constexpr Byte CongesSoldes = 0x20; // by a departure that was paid: F_CONGESSOLDES has his rights
} // namespace IndicateurCloture

// Values of SA_EtatPaieComplementaire.
namespace EtatComplementaire {
constexpr Byte Aucun = 0;
constexpr Byte Demande = 1; // he has left, and a further payslip is to come
constexpr Byte EnCours = 2;
} // namespace EtatComplementaire

// The state that lists show; 16 is added while a complementary payslip is in progress.
int DonneEtatPaieAffiche(int etat, bool enSommeil, int cloture, int complementaire);
int DonneEtatPaieAffiche(const F_SAL& salarie);

// Its text in one of the two code tables.
constexpr int tableLettresEtatPaie = 89;
constexpr int tableLibellesEtatPaie = 137;
QString libelleEtatPaie(int etatAffiche, int table = tableLibellesEtatPaie);

// Whether the open payslip holds values that mean something.
constexpr bool isCalculated(Byte etat)
{
    return etat == EtatPaie::Calcule || etat == EtatPaie::ACloturer;
}
bool isCalculated(const F_SAL& salarie);
// Nobody may enter anything on the payslip of another: the next opening would lose it.
bool hasOpenBulletin(const F_SAL& salarie);
// A payslip that was calculated or printed has to be calculated again; other states stay. The short
// record follows when the employee is saved.
void setBackToCalculate(F_RENSSAL& fiche);

// An employee who leaves with a complementary payslip to come keeps a working state.
void FixeEtatPaieSalarie(Byte& etat, Byte& complementaire, Byte nouvelEtat,
                         std::optional<Byte> complementairePrecedent = {});

} // namespace ravo
