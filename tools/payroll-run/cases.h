// The input of payroll-run: a CSV file with a header and the columns "statut" and "brut",
// and optionally "heures" (weekly) and "heures_sup" (the month's, at 25 %).
#pragma once

#include <QString>

#include <stdexcept>
#include <vector>

namespace ravo {

struct PayCase {
    int line = 0;
    bool cadre = false;
    double brut = 0;
    double heures = 35;
    double heuresSup = 0;
};

struct RunError : std::runtime_error {
    explicit RunError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

QString statusName(bool cadre);

// Throws RunError, which names the line of a bad row.
std::vector<PayCase> readCases(const QString& path);

} // namespace ravo
