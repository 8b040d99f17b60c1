// The days of leave that somebody's months have earned, wherever they were paid.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_SAL;

double congesParMois(DonneesDePaie& donnees);
// From that day on, months that nobody was paid for here yet: no payslip tells what they earned.
int moisAvantLesBulletins(DayNumber debut);
// Payslips of another program in the year that ends so many months after the open one's first day.
int moisReprisDUneAnnee(const ContexteEvaluation& contexte, int decalage);
// Of the hours of the month of his departure, what his days there have; 1 for who stays.
double partDuDernierMois(ContexteEvaluation& contexte);
// What payslips of another program tell of a leave year's gross pay, but not as that of its leave:
// of the year before, or of the one that goes on.
enum class AnneeDeConges { DAvant, EnCours };
double brutReprisSansConges(ContexteEvaluation& contexte, AnneeDeConges annee);
// Of its months that were taken over without contributions, but with the lines of what he keeps
// during his leave: a monthly bonus, a car, a lodging.
double brutReprisSansCotisations(ContexteEvaluation& contexte, AnneeDeConges annee);
double congesGagnes(DonneesDePaie& donnees, F_SAL& salarie, Periode periode);

} // namespace ravo
