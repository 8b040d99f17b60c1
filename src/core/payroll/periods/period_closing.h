// The closing of many employees and then of the month, with no window. The caller walks the
// employees and reports on them.
//
//     ClotureParLot cloture(owner, {});
//     for (const F_SAL& salarie : records(ownerFile<F_SAL>(owner), 1))
//         cloture.BCLO_G_ClotureSalarie();
//     const BilanCloture bilan = cloture.BCLO_G_TermineCloture();
//
// Each employee is closed whole or not at all, and commits go by groups, so a kill costs only a new
// run. A transaction is open between two employees: call valide() before any dialog.
#pragma once

#include "core/database/transaction.h"
#include "core/payroll/constants/period_totals.h"
#include "core/payroll/indicators/indicators.h"

#include <QElapsedTimer>

#include <unordered_set>

namespace ravo {

enum class ModeCloture { Mensuelle = 0, Individuelle = 1 };

struct OptionsCloture {
    ModeCloture mode = ModeCloture::Mensuelle;
    // 0: the end of the month, or in an individual closing the end of each employee's period.
    DayNumber date = 0;
    // A second payslip of the same date has a history of its own.
    bool nouveauTypeDeBulletin = false;
};

enum class IssueCloture {
    Cloture,
    Complete, // closed, and added to an earlier payslip of the same date
    DejaCloture,
    NonEdite,
    Inactif, // or the month is not open
    AcompteOuvert,
    AcompteAVerser,
    HorsAnnee,       // by the date of the closing, or by the period of the payslip
    AnneePrecedente, // it pays a month of that year, and so is closed alone, on its own last day
    Verrouille,
    Echec, // he could not be read or written, and is unchanged
};

// Of all the active employees, whether the run visited them or not.
struct BilanCloture {
    bool moisCloture = false;
    bool erreur = false;
    int clotures = 0; // by this run
    int restants = 0; // not closed for the month
    int avecAcompte = 0;
    QStringList heuresSupOubliees;      // the employees and weeks, for the next payslips
    QStringList heuresSupDesPartis;     // the same, of those who will have none by themselves
    QStringList evenementsAEnregistrer; // the employees, and how many
    QStringList saisiesEffacees;        // the employees, and what their erased payslips held
    QStringList acomptesHorsPaie;       // the employees out of the pay run, and what they still owe
    QStringList echeancesManquees;      // of the loans that no payslip of the closed month repaid
    // Everybody was visited, and those who are left have no printed payslip to lose.
    bool secondePassePossible = false;
};

class ClotureParLot {
public:
    ClotureParLot(FileOwner& fichiers, const OptionsCloture& options);

    // The employee on whom the owner's F_SAL stands.
    IssueCloture BCLO_G_ClotureSalarie() { return close(false); }
    // Commits the employees closed so far. False once anything has failed.
    bool commit();

    // In a monthly closing, also closes the month when nothing stands in the way.
    BilanCloture BCLO_G_TermineCloture();
    // Closes those who are left without their payslips, then the month.
    BilanCloture BCLO_G_SecondePasse(const Avancement& avancement = {});

private:
    IssueCloture close(bool forced);
    IssueCloture BCLO_G_DecideCloture(bool forced);
    bool closeMonthOfEmployee(DayNumber date, bool forced, bool gardeAcomptes);
    bool closeMonthOfThoseOutside();
    bool nameSaisiesDuDormant();
    // What the month is worth in the social report: its payslips are about to be emptied.
    bool noteIndicateurs(const F_SAL& salarie, bool avecBulletinOuvert);

    FileOwner& fichiers_;
    const OptionsCloture options_;
    DonneesDePaie donnees_;
    SalarieEnPaie salarie_;

    std::optional<Transaction> group_;
    QElapsedTimer groupAge_;
    int uncommitted_ = 0;
    int committed_ = 0;
    bool failed_ = false;
    QStringList heuresSupOubliees_;
    QStringList heuresSupDesPartis_;
    QStringList evenementsAEnregistrer_;
    QStringList saisiesEffacees_;
    std::unordered_set<int> visited_;
    FileOwner aPart_;
    std::optional<CalculDesIndicateurs> indicateurs_;
};

// The monthly closing of everybody.
BilanCloture closeMois();

} // namespace ravo
