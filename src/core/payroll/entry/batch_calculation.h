// The calculation of many payslips, with no window: each employee is locked, read, calculated and
// written. The caller walks the employees and reports on them.
//
//     CalculParLot calcul(owner, lot, options);
//     for (const F_SAL& salarie : records(ownerFile<F_SAL>(owner), 1))
//         calcul.BCAL_G_CalculeSalarie();
//     const BilanCalcul& bilan = calcul.finish();
//
// Each employee is a savepoint and commits go by groups: a bad employee costs only himself, and a
// kill only a new run. So a transaction is open between two employees: call valide() before any
// dialog.
#pragma once

#include "core/database/transaction.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/calculation/payslip_calculation.h"
#include "core/payroll/constants/payroll_data.h"

#include <QElapsedTimer>

namespace ravo {

struct OptionsCalcul {
    // By default each employee has the dates and the type of his own record.
    std::optional<DatesDePaie> periodeCommune = {};
    // For all whose payslip goes to the end of the month, or to their last day. By default the
    // company's usual day is for those who have none of their own.
    std::optional<DayNumber> jourDePaie = {};
    std::optional<int> typeBulletin = {};
    bool ignorerCalcules = false;
    // A negative gross or net is stored like any other, and counts as an anomaly.
    bool signalerNegatifs = true;
};

// Whether his payslip of that period ends with him, before the pay month does.
bool partDansLeMois(const F_RENSSAL& fiche, const DatesDePaie& propre);
// On `jour`, which is the company's usual one or was chosen for everybody, or on the day that his
// own payslip has. Whoever leaves within the month is paid with the others, unless he was already,
// or is calculated by his last day to be paid on it: he may then have that payslip in his hands. On
// a weekend nobody is paid.
DayNumber sonJourDePaie(const F_RENSSAL& fiche, const DatesDePaie& propre, DayNumber jour,
                        bool estChoisi);

// Whether the employee may be calculated. With `messages` the user is told why not.
bool BCAL_G_FiltreSalarie(const F_SAL& salarie, bool ignorerCalcules, bool messages = false);

enum class IssueCalcul {
    Calcule,
    AvecAnomalies, // calculated and stored; ContexteLot::anomalies says what is wrong
    Ecarte,        // by the filter, or because the month is not open
    Verrouille,    // held by another workstation, which is never waited for
    Echec,         // he could not be read or written, and is unchanged
};

// The lists hold matricules.
struct BilanCalcul {
    int calcules = 0; // and committed, with or without anomalies
    QStringList avecAnomalies;
    QStringList verrouilles;
    QStringList echecs; // includes the whole of a group whose commit failed
    // The last days of the payslips whose contributions are others than before.
    std::set<DayNumber> cotisationsChangees = {};
    // Names those that it leaves with a tax that the month's total has changed.
    QString taxe = {};
};

class CalculParLot {
public:
    CalculParLot(FileOwner& fichiers, ContexteLot& lot, const OptionsCalcul& options = {});
    // What was not committed by valide() or termine() is rolled back.
    ~CalculParLot() = default;

    // The employee on whom the owner's F_SAL stands.
    IssueCalcul BCAL_G_CalculeSalarie();

    // Commits the employees calculated so far.
    void commit();
    // Commits the last ones. Some may then be due again, as the apprenticeship tax depends on them
    // all: `recalcule` does it for the one on whom the owner's F_SAL stands, and answers false to
    // leave the others as they are. By default they are calculated with no more ado.
    const BilanCalcul& finish(const std::function<bool()>& recalcule = {});

private:
    IssueCalcul calculateAndStore(const File<F_SAL>& salarie);
    void note(const QString& matricule, IssueCalcul issue);
    void accordeLaTaxe(const std::function<bool()>& recalcule);

    FileOwner& fichiers_;
    ContexteLot& lot_;
    const OptionsCalcul options_;
    std::optional<BSEL_D_ChargeConstantesLocales> donnees_;
    const DayNumber jourDePaie_;
    bool asksQuestions_ = false;

    std::optional<Transaction> group_;
    QElapsedTimer groupAge_;
    QStringList uncommitted_;
    std::set<int> parcourus_, calcules_; // internal numbers
    bool again_ = false;
    BilanCalcul bilan_;
};

} // namespace ravo
