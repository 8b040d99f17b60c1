// Makes a company of today from one that an old installation keeps.
#pragma once

#include "core/maintenance/old-version/old_installation.h"

namespace ravo {

// What can be known of an old company before it is taken.
struct IdentiteAncienne {
    enum Etat { Lue, Illisible, AutreVersion };
    Etat etat = Illisible;
    QString raison;
    QString motPasse; // in the clear there; never stored so here
    int salaries = 0; // raw files only
};
IdentiteAncienne MOULV3_Identite(const SocieteAncienne& societe, FormatAncien format);

// No company is open, before or after, and none has that path yet. A failure is reported, and
// leaves nothing behind but a text that says why.
[[nodiscard]] bool MOULV3_ImporteAncienneVersion(const SocieteAncienne& societe,
                                                 FormatAncien format, const QString& path);

// The same for a payroll plan of that version (209 for "2.09"), without a word to the user.
[[nodiscard]] bool MOULV3_ReprendPlan(const DossierAncien& ancien, int version,
                                      const QString& titre, const QString& path);

} // namespace ravo
