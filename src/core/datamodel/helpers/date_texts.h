// The fixed ways in which declarations and documents write a date, and counts of weekdays.
#pragma once

#include "core/runtime/calendar.h"

namespace ravo {

// Every text is empty for "no date".
struct TFSSDates {
    // From `debut` to `fin`, both included.
    static int NombreJoursDeLaSemaine(JourSemaine jour, DayNumber debut, DayNumber fin);
    // Widens a year that was typed with two digits.
    static int CorrigeSiecle(int annee);

    static QString FormateDateAMJ(DayNumber date);
    static QString FormateDateAAAAMMJJ(DayNumber date, QChar separateur);
    static QString FormateDateJJMMAAAA(DayNumber date, QChar separateur);
    static QString FormateJourDuMois(DayNumber date);
    // "05 mars 2026"
    static QString FormateDateEnLettres(DayNumber date);
};

// The last day of the month before the one that holds the `jours`-th day from `date`.
DayNumber DonneFinMoisPrecedent(DayNumber date, int jours);

// "'01/03/2026'", for texts that are shown or logged. A request takes a bound toQDate() instead.
QString FormateDateSQL(DayNumber date);

// "1 an 4 mois", "2 ans", "0 mois"
QString anneesEtMois(int mois);

// The identifier of a company that has none of its own yet.
QString DonneGUIDVide();

} // namespace ravo
