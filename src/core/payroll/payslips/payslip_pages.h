// The pages of payslips, as spool files. One payslip is one file: it becomes his PDF, his
// duplicate, or a part of a longer document, so the three can never differ.
#pragma once

#include <QString>

namespace ravo {

struct ContenuBulletin;

// False once the user has been told why.
[[nodiscard]] bool writePagesDuBulletin(ContenuBulletin& contenu, const QString& spool);

} // namespace ravo
