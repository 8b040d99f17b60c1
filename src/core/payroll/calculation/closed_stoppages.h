// What closed payslips withheld for stoppages, and what they paid on the lines that keep a salary.
#pragma once

#include "core/payroll/constants/paid_history.h"

#include <span>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHRSAL;

// The days that it paid.
Periode joursDe(const BulletinPaye& paye);

// Of one line, or of those that a constant of the plan sums.
double montantPaye(std::span<const BulletinPaye> bulletins, int rubrique, Element element);
double montantDesRubriques(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletins,
                           const char* constante, Element element);
// What stoppages took of his salary, less what was given back.
double salairePerdu(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletins);
// What it withheld for an hour of them, on average.
double prixMoyenDesArrets(DonneesDePaie& donnees, std::span<const BulletinPaye> bulletin);

// The stoppages that closed payslips withheld, and what they gave back of them.
std::vector<F_GHRSAL> arretsDejaPayes(ContexteEvaluation& contexte);
bool isGivenBack(const F_GHRSAL& e);

// How much of a stoppage the open payslip withholds: one may go on from days that closed payslips
// had, or be learnt now.
enum class Retenu { Rien, LaSuite, Tout };

Retenu retenuDe(const std::vector<F_GHRSAL>& retenus, const Periode& arret);

} // namespace ravo
