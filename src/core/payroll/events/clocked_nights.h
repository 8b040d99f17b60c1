// With a break in it, a night is clocked in two parts, and a file dates the second one by its
// morning or by the day on which the night began. It is stored with that day, and says that its
// times are those of the next morning (EtatEvenement::FinDeNuit): so whoever reads a day, a week or
// a month has whole nights.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <span>
#include <vector>

namespace ravo {

class HeuresPrevues;
struct ContexteEvaluation;

// What a file tells of the dates of its nights, where the hours of one employee don't.
struct FichierDePointages {
    int dates = 0; // as datesDesFinsDeNuit()
    DayNumber dernier = 0;
};

// Above 0 when these hours of one employee, as a file has them, date second parts by their morning;
// below 0 when they date them by their night.
int datesDesFinsDeNuit(std::span<const F_GHRSAL> pointages);

// The last day of his contract, if it is one of these and had nothing but the end of a night, by
// his clock and his planning; 0 usually.
DayNumber finDeSaDerniereNuit(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                              Periode jours);

// Gives second parts to the day of their night. The last night keeps the one that another file gave
// with the date of its morning.
void rattacheLesFinsDeNuit(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& pointages,
                           const FichierDePointages& fichier = {});

} // namespace ravo
