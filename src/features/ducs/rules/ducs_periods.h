// The periods of the declarations to the funds, and the dates that follow from them.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/TRegleJour.h"

namespace ravo {

enum class GenreDUCS { SelonCaisse = 0, Mois = 1, Trimestre = 2, Annee = 3 };

// Periodicite of a fund or of its attachment.
namespace PeriodiciteDUCS {
enum : int {
    Mois = 0,
    MoisEtRecapitulatif = 1,
    MoisEtRegularisation = 2,
    Trimestre = 3,
    TrimestreEtRecapitulatif = 4,
    TrimestreEtRegularisation = 5,
    Annee = 6,
};
} // namespace PeriodiciteDUCS
GenreDUCS genreDePeriodicite(int periodicite);
// A declaration of the year beside the last period's, which pays nothing.
constexpr bool demandeRecapitulatif(int periodicite)
{
    return periodicite == PeriodiciteDUCS::MoisEtRecapitulatif ||
           periodicite == PeriodiciteDUCS::TrimestreEtRecapitulatif;
}
// One in the place of the last period's, which pays what is left.
constexpr bool demandeRegularisation(int periodicite)
{
    return periodicite == PeriodiciteDUCS::MoisEtRegularisation ||
           periodicite == PeriodiciteDUCS::TrimestreEtRegularisation;
}
GenreDUCS genreDeDeclaration(const F_DUCS1& entete);

// The month, quarter or payroll year that holds the day.
Periode periodeContenant(DayNumber jour, GenreDUCS genre);

// The current month, quarter or payroll year, up to the end of the current pay month.
Periode DUCS_E_CalculeBornes(GenreDUCS genre);

// The last day that payslips may be dated.
DayNumber finDesPaies();

// The same to its last day; every period of the payroll year for SelonCaisse.
Periode DUCS_E_PeriodeEntiere(GenreDUCS genre);

// The year, quarter and month of the key.
void setPeriodeDUCS(F_DUCS1& entete, GenreDUCS genre, const Periode& periode);

// So many days from a reference day of the month that holds `jour`; 0 when the rule has none.
DayNumber DUCS_E_DateSelonReference(DayNumber jour, const TRegleJour& regle);

// The period printed is that of the declaration, or the month of a shifted payment.
void DUCS_E_PeriodeEditee(F_DUCS1& entete);

// In ZR_D1_FlagInfosGenerales, beside bulletinsPurges (core/datamodel/helpers/quarters.h): a
// computation made the declaration, and nobody has changed or sent it since.
constexpr Byte calculeeEtIntacte = 0x02;
// It sums up those of its year.
constexpr Byte recapitulative = 0x04;
// It has left the program, for the declaration service or in a file, in this state or an earlier
// one.
constexpr Byte transmise = 0x10;
// Its affiliation number was typed. Otherwise it is that of the fund's attachment.
constexpr Byte affiliationSaisie = 0x20;
// It was printed as a form, in this state or an earlier one. A file may still take it.
constexpr Byte imprimee = 0x80;

// D1_DateModif and D1_HeureModif. It is no longer the computation's alone.
void horodateDUCS(F_DUCS1& entete);

} // namespace ravo
