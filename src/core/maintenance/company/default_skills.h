// The skills that every company starts with: driving licences, diplomas and languages, these under
// the names that its payroll parameters give them.
#pragma once

#include <QString>

namespace ravo {

// In the open company; a code that exists is left alone. Licences and diplomas are created only
// when the company's skill codes can begin with "_". False when a write fails.
[[nodiscard]] bool PRG_X_CreeCodesParDefaut();

// The code of the n-th one under the letter L (languages), P (licences) or D (diplomas).
QString codeCompetenceParDefaut(char letter, int n);

} // namespace ravo
