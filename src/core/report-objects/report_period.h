// The days that a report covers, and their division into months, quarters or half-years.
#pragma once

#include "core/datamodel/company/pay_calendar.h"

namespace ravo {

enum class ModePeriode : Byte {
    Mois = 0,
    Trimestre = 1,
    Annee = 2,
    Dates = 3,
    Exercice = 4,   // the training year
    Bulletin = 255, // the open payslip alone
};

// The current month, quarter or payroll year; Dates counts as the year. They stop with the current
// month unless `entiere`. Nothing for another mode.
std::optional<Periode> EDIPER_BornesPeriodeEdition(ModePeriode mode, bool entiere = false);

// The payroll year of so many years ago.
Periode anneeDePaie(int anneesAvant);

struct ColonnePeriode {
    Periode periode;
    QString libelle;
};

// Column `rang`, from 1, of a report over `edition`, cut to that period.
ColonnePeriode EDIPER_ColonnePeriode(Periode edition, TypePeriode type, int rang);
// All of them.
std::vector<ColonnePeriode> colonnesDePeriode(Periode edition, TypePeriode type);
// "Mars 26"; a column that was cut is led by "*".
QString EDIPER_LibellePeriode(TypePeriode type, DayNumber jour, bool tronquee);

// "Mars 2026" for a whole month, else "Du 01/01/2026 au 31/03/2026".
QString libelleDePeriode(Periode periode);

} // namespace ravo
