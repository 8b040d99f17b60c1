// What the files of predefined values share: the value being asked for, and the ways in which a
// stored field becomes a number.
#pragma once

#include "core/payroll/constants/evaluator.h"

namespace ravo {

struct DemandePredefinie {
    ContexteEvaluation& contexte;
    const F_RENSSAL& fiche;
    int code;
    int sub;
    int second;

    // These three also leave the text form of the value in the context.
    double date(DayNumber day) const;
    double text(const QString& stored) const; // 0 unless it reads as a number
    double shown(int number) const;

    // The position of the code in the run of `count` numbers that starts at `first`.
    std::optional<int> rankIn(int first, int count) const;
};

// The days that the payslip pays; with nothing left to pay, the end comes before the start.
Periode joursDuBulletin(const ContexteEvaluation& contexte);
// Whether this year has payslips of the contract before his, which began this year.
bool aUnAncienContrat(ContexteEvaluation& contexte);

// As the table of the kinds of contracts has it.
constexpr int DureeDeterminee = 1;
int typeDeContrat(const DemandePredefinie& demande);

// Whether the value keeps all its decimals.
bool estExacte(const DemandePredefinie& demande);

// Each answers nothing for a code that is not of its subject.
std::optional<double> valeurDuSalarie(const DemandePredefinie& demande);
std::optional<double> valeurDePaie(const DemandePredefinie& demande);
std::optional<double> valeurDuTemps(const DemandePredefinie& demande);

} // namespace ravo
