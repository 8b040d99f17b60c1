// Weeks, months and date numbers: the date services that need no company.
#pragma once

#include "core/runtime/dates.h"

namespace ravo {

DayNumber DonneDateDuJour();
int DonneHeureCentiemes();

// 0 for "no date".
int DonneAnneeSurQuatreChiffres(DayNumber day);

enum JourSemaine { Samedi, Dimanche, Lundi, Mardi, Mercredi, Jeudi, Vendredi };
JourSemaine JourDeLaSemaine(DayNumber day);

// Weeks run from Monday to Sunday. Week 1 is the one that holds 1 January: not the ISO rule.
DayNumber DonneLundiDeLaSemaine(DayNumber day);
DayNumber DonneDimancheDeLaSemaine(DayNumber day);
int DonneNumeroSemaine(DayNumber day);

// "No date" stays so.
DayNumber DonneDebutDeMois(DayNumber day);
DayNumber DonneFinDeMois(DayNumber day);

// A day beyond the end of the new month runs into the next: 31 January + 1 is 3 March.
DayNumber AjouteMois(DayNumber day, int months);

// 1 for the month of the reference, 2 for the one before.
int MoisEcart(DayNumber date, DayNumber reference);

int DernierMoisDePeriode(int firstMonth, int months);
int NombreDeMoisEntre(int firstMonth, int lastMonth);

// A date as constants hold it: yyyymmdd, or yymmdd where years 20 to 99 are 19xx.
std::optional<DayNumber> ConvertitNombreEnDate(double number);

// The reverse. Dates before 2000 take six digits unless `alwaysEightDigits`. 0 for "no date".
double dateNumber(DayNumber day, bool alwaysEightDigits);

} // namespace ravo
