// The instalments of a loan. They are whole in themselves: the reports and the payslips read them,
// and never work a loan out again.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_PRET.h"

#include <QStringList>

#include <optional>

namespace ravo {

// PR_PeriodiciteEcheance
enum PeriodicitePret { Mensuelle = 0, Trimestrielle, Annuelle };
// The months between two instalments.
int moisParEcheance(int periodicite);

// So many months later. The last day of a month gives the last day of the other; any other day is
// kept, or becomes that last day when the month is too short. A negative count goes back.
DayNumber PRET_L_DecaleDateEcheance(DayNumber date, int mois);

// The constant instalment that repays the capital, with interest and the VAT on it.
double montantEcheance(const F_PRET& pret, double capital, int nombre);

// The instalments from `premier` to the loan's last one that repay `capital`, at PR_MontantEcheance
// each. The last clears the capital, and says by how much it differs from the others. Empty when
// that amount does not repay the loan, or repays it too soon.
std::vector<F_AMORTIS> computeEcheancier(const F_PRET& pret, double capital, int premier = 1);
inline std::vector<F_AMORTIS> computeEcheancier(const F_PRET& pret)
{
    return computeEcheancier(pret, pret.PR_MontantPret);
}

// As stored, in their order.
std::vector<F_AMORTIS> echeancesDe(const File<F_AMORTIS>& echeances, int noPret);

// The month is being closed: marks its instalments that the payslips should have taken, and did
// not. Answers a line for each, or nothing when a write was refused. Inside the caller's
// transaction.
std::optional<QStringList> noteEcheancesManquees();

// What a closed payslip of that day withholds through the item has been corrected: the instalments
// of its month are missed when nothing is left, and repaid when all of it is back. Inside the
// caller's transaction; false when a write was refused.
[[nodiscard]] bool suitRetenueCorrigee(const ShortString<10>& matricule, int rubrique,
                                       DayNumber date, double montant);
// The loans whose instalments it neither repays whole nor misses, and which stay as they are.
QStringList pretsRetenusEnPartie(const ShortString<10>& matricule, int rubrique, DayNumber date,
                                 double montant);
// Ends the loan when its last instalment has been repaid. Inside the caller's transaction.
[[nodiscard]] bool soldePretRembourse(int noPret);

// Both change the stored instalments inside the caller's transaction; false when refused.
[[nodiscard]] bool replaceEcheancier(const File<F_AMORTIS>& echeances, const F_PRET& pret,
                                     const std::vector<F_AMORTIS>& nouvelles);
[[nodiscard]] bool deleteEcheancier(const File<F_AMORTIS>& echeances, int noPret);

} // namespace ravo
