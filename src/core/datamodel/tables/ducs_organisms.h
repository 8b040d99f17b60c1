// The organisations that contributions are declared to, by the two characters of a fund's
// organisation code. What a declaration says depends on their family.
#pragma once

#include <QString>

namespace ravo {

struct TObjetDUCS {
    // 0 unless the code is exactly two digits.
    static int NumeroOrganisme(const QString& organisme);

    // The three families. A code may be in none.
    static bool EstURSSAF(const QString& organisme);
    static bool EstASSEDIC(const QString& organisme);
    static bool EstCaisse(const QString& organisme);
    static bool EstConnu(const QString& organisme)
    {
        return EstURSSAF(organisme) || EstASSEDIC(organisme) || EstCaisse(organisme);
    }
    static bool EstCode30a49(const QString& organisme);

    // TA_MontantEDI of a declaration code.
    static int TypeMontantEDI(const QString& organisme, const QString& code);
};

} // namespace ravo
