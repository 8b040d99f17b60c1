// Dates that depend on the open company: the periods of its payroll year, its current pay month.
// The others are in runtime/calendar.h. Years are full years.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/runtime/calendar.h"

namespace ravo {

enum class TypePeriode { Mois = 0, Trimestre = 1, Semestre = 2, Annee = 3 };

// Periods count from the company's first payroll month or, with `civil`, from January.
struct TObjetDates : TFSSDates {
    static int DonneNumeroTrimestre(int mois, bool civil);
    static int DonneNumeroSemestre(int mois, bool civil);
    // The latest start of period `numero` of the payroll year that is not after this month.
    static DayNumber DonneDebutTrimestre(int numero, int mois, int annee);
    static DayNumber DonneDebutSemestre(int numero, int mois, int annee);
    // The first day of month 1 to 3 of a calendar quarter; 0 counts as 1 for both.
    static DayNumber DonneDebutMoisTrimestre(int annee, int trimestre, int mois);
    // The period that holds the date.
    static Periode DonneBornesPeriode(TypePeriode type, DayNumber date, bool civil);
};

// Whether the range overlaps the current pay month.
bool EstDansMoisDePaie(DayNumber debut, DayNumber fin);

// The last day whose month is closed, and the payroll year that it is in: until the first month of
// a year closes, the year before.
DayNumber dernierJourClos();
Periode anneeClose();

// The date of open-ended records, on every back end.
constexpr DayNumber DonneDateMaximale()
{
    return DateSansFin;
}

// yyyymmdd; before 2000, yymmdd unless the company asks for eight digits. 0 for "no date".
double DonneDateEnNombre(DayNumber date);

} // namespace ravo
