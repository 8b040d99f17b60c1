// Whatever changes the working time of an employee goes through here, one employee or ten thousand:
// he is locked and read, the work is done whole or not at all, and a payslip that it makes stale
// goes back to "to be calculated". Work that changes it otherwise than through its events calls
// setBackToCalculate().
//
//     LotDeTemps lot(owner, &journal);
//     for (each employee, on the owner's F_SAL)
//         lot.process([&](ContexteEvaluation& contexte) { ...; return true; });
//     lot.commit();
#pragma once

#include "core/database/transaction.h"
#include "core/payroll/constants/payroll_data.h"

#include <QElapsedTimer>
#include <QStringList>

namespace ravo {

struct ContexteEvaluation;
struct ContexteLot;

enum class IssueTemps { Fait, Ecarte, Verrouille, Echec };

// Answers false to leave the employee as he was; contexte.report() says why.
using TravailDeTemps = std::function<bool(ContexteEvaluation&)>;

class LotDeTemps {
public:
    explicit LotDeTemps(FileOwner& fichiers, ContexteLot* lot = nullptr);

    // Employees are committed in groups: only valide() makes the last ones safe.
    IssueTemps process(const TravailDeTemps& travail);
    // What the work said of the last employee.
    const QStringList& anomalies() const { return anomalies_; }

    void commit();
    int nbFaits() const { return faits_; }
    // Those whose group could not be committed, after traite() had answered Fait.
    const QStringList& perdus() const { return perdus_; }

private:
    IssueTemps run(const TravailDeTemps& travail);

    FileOwner& fichiers_;
    ContexteLot* lot_;
    BSEL_D_ChargeConstantesLocales donnees_;
    std::optional<Transaction> group_;
    QElapsedTimer groupAge_;
    QStringList uncommitted_;
    QStringList perdus_;
    QStringList anomalies_;
    int faits_ = 0;
};

// Why an employee was not done, for a report or a box.
QString raisonDuRefus(IssueTemps issue, const QStringList& anomalies);

// The same for the owner's current employee alone. Unless it answers true, the user has been told.
bool editTemps(FileOwner& fichiers, const TravailDeTemps& travail);

} // namespace ravo
