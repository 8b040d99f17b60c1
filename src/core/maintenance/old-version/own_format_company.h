// A company of version 1.68 or older: a folder of files in the program's own format. They are only
// read, from copies, and become a base of today.
#pragma once

#include <QString>

namespace ravo {

// "<dossier><prefixe>00<code>" is the company's record, and so on.
struct DossierAncien {
    QString dossier; // with its last separator
    QString prefixe;
    QString code; // four characters, such as ".ABC"

    QString chemin(const QString& suffixe) const;
};

// Fills the open base, which is empty, in the caller's transaction, and makes it the current
// company. Its data still are what their version made them. What has no place here is noted in the
// journal. The version (15 for "0.15") is the company's own unless one is given.
[[nodiscard]] bool VER_ConvertitBase(const DossierAncien& ancien, int version = 0);

// Photos, duplicates of payslips, users' settings and grids, into the folders of the open company.
[[nodiscard]] bool VER_CopieDossiers(const DossierAncien& ancien);

} // namespace ravo
