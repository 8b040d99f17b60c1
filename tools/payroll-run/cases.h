// The input of payroll-run: a CSV file with a header and the columns "statut" and "brut", and
// optionally
//     heures, heures_sup    the contract's, weekly; the month's overtime, at 25 %
//     heures_comp, prime    a part-timer's extra hours of the month; a bonus
//     contrat, effectif     CDI, CDD or apprentissage; the company's headcount
//     salarie, mois         a row is that month of 2026 of that employee. Between his rows he is
//     paid
//                           as before, with no bonus and no further hours.
#pragma once

#include <QStringList>

#include <stdexcept>
#include <vector>

namespace ravo {

enum class Contrat { CDI, CDD, Apprentissage };

struct PayCase {
    int line = 0;
    int employee = 0; // the line of his first row
    int mois = 1;
    bool cadre = false;
    Contrat contrat = Contrat::CDI;
    int effectif = 5;
    double brut = 0;
    double prime = 0;
    double heures = 35;
    double heuresSup = 0;
    double heuresComp = 0;
    QStringList labels; // the cells of PayCases::labels
};

struct PayCases {
    QStringList labels; // the columns that say whose payslip it is, which are printed as they came
    std::vector<PayCase> rows;
    int firstMonth = 1;
    int lastMonth = 1;
};

struct RunError : std::runtime_error {
    explicit RunError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

// Throws RunError, which names the line of a bad row.
PayCases readCases(const QString& path);

} // namespace ravo
