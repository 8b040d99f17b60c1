// What closed payslips gave each month beside the salary, and that goes back for the days after a
// departure.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/period_totals.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;
struct PayeEnTrop;

// Whether days that closed payslips paid go back from him, or to him once more.
enum class SensDesJours { Reprend = 1, Rend = -1 };

// What the calculation writes where nobody typed anything, and forgets when it starts again.
Operand operandeRepris(double valeur);
void reprendSurLaLigne(ContexteEvaluation& contexte, const F_RUB& rubrique, Element element,
                       double valeur);
// Takes that off what the payslip has there of its own: one that follows his departure has nothing.
void retireDeLaLigne(ContexteEvaluation& contexte, const F_RUB& rubrique, Element element,
                     double montant);

// The parts of months that these days are, in months of the present figure: each had that of then.
double moisAuChiffreDAlors(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                           const QString& chiffre);

// The ceiling that closed payslips had for them.
double plafondDeCesJours(ContexteEvaluation& contexte, const std::vector<Periode>& jours);

// His clock has the hours of these months that have a premium, which another line takes back.
void addHeuresMajorees(PayeEnTrop& paye, ContexteEvaluation& contexte,
                       const std::vector<Periode>& jours);

// What somebody typed once for every month.
SaisiesGardees saisiesDeChaqueMois(ContexteEvaluation& contexte);

// The health cover, a car or a flat, and the bonus that follows the salary, which is less by this.
void reprendCeQuiVientChaqueMois(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                                 double salaire, SensDesJours sens);

} // namespace ravo
