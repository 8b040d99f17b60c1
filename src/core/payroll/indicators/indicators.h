// The indicators of the social report: what each employee's are worth in a month, kept so that the
// report can sum them (features/reports/payroll/staff/social_report.h).
#pragma once

#include "core/database/file_set.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_BIL.h"
#include "core/datamodel/records/F_BILCUM.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/payroll_data.h"

namespace ravo {

// IB_Formule
namespace FormuleIndicateur {
enum : int { Effectif, Somme, EffectifPaye, SommePayee, Titre, Societe };
} // namespace FormuleIndicateur

// Numbers are their own text, so that "7" and "0007" are one code.
QString codeIndicateur(const QString& saisi);

// Works out, or removes, what the current pay month is worth for one employee after another. A run
// replaces what an earlier one left, but for the values that were typed, so it commits in groups.
class CalculDesIndicateurs {
public:
    explicit CalculDesIndicateurs(FileOwner& fichiers);

    // The employee whom the owner's F_SAL is on. False when a write was refused: he keeps what he
    // had.
    [[nodiscard]] bool compute();
    [[nodiscard]] bool clear();
    // compute() for the closing, whose transaction it joins. An open payslip that pays nothing
    // counts as empty.
    [[nodiscard]] bool noteMois(bool avecBulletinOuvert);
    // Whether the company has any to work out.
    bool isEmpty() const { return indicateurs_.empty(); }
    // Only this makes the last ones safe.
    [[nodiscard]] bool commit();

private:
    [[nodiscard]] bool change(const std::function<bool()>& travail);
    bool removeMonth(bool saisies);

    FileOwner& fichiers_;
    const BSEL_D_ChargeConstantesLocales plan_;
    const DayNumber mois_;
    std::vector<F_BIL> indicateurs_;
    FileOwner propres_;
    std::optional<Transaction> groupe_;
    int faits_ = 0;
};

// The first days of the months of that period that have payslips and no indicators: the report
// lacks them.
std::vector<DayNumber> moisSansIndicateurs(const Periode& periode);

} // namespace ravo
