#include "core/datamodel/tables/ducs_organisms.h"

namespace ravo {
namespace {

bool isAsciiLetter(QChar character)
{
    return character.isLetter() && character.unicode() < 128;
}

bool isAsciiDigit(QChar character)
{
    return character.isDigit() && character.unicode() < 128;
}

} // namespace

int TObjetDUCS::NumeroOrganisme(const QString& organisme)
{
    const bool number = organisme.size() == 2 && std::ranges::all_of(organisme, isAsciiDigit);
    return number ? organisme.toInt() : 0;
}

bool TObjetDUCS::EstURSSAF(const QString& organisme)
{
    return NumeroOrganisme(organisme) / 10 == 1 ||
           (organisme.size() > 1 && organisme[0] == u'1' && isAsciiLetter(organisme[1]));
}

bool TObjetDUCS::EstASSEDIC(const QString& organisme)
{
    return NumeroOrganisme(organisme) / 10 == 2;
}

bool TObjetDUCS::EstCode30a49(const QString& organisme)
{
    const int numero = NumeroOrganisme(organisme);
    return numero >= 30 && numero <= 49;
}

bool TObjetDUCS::EstCaisse(const QString& organisme)
{
    constexpr std::array others{50, 80, 81, 90, 91, 92, 93};
    return EstCode30a49(organisme) || organisme.startsWith("00") ||
           organisme.startsWith("8A", Qt::CaseInsensitive) ||
           std::ranges::count(others, NumeroOrganisme(organisme)) > 0;
}

int TObjetDUCS::GroupeOrganisme(const QString& organisme)
{
    return EstURSSAF(organisme) ? 0 : EstASSEDIC(organisme) ? 1 : 2;
}

int TObjetDUCS::TypeOrganisme(const QString& organisme)
{
    const int numero = NumeroOrganisme(organisme);
    if (EstASSEDIC(organisme))
        return 1;
    if (EstCode30a49(organisme))
        return numero < 40 ? 2 : 3;
    if (organisme.startsWith("8A", Qt::CaseInsensitive))
        return 6;
    switch (numero) {
    case 50:
        return 4;
    case 80:
    case 81:
        return 5;
    case 90:
    case 91:
    case 92:
    case 93:
        return numero - 83;
    default:
        return 0;
    }
}

int TObjetDUCS::TypeMontantEDI(const QString& organisme, const QString& code)
{
    if (EstURSSAF(organisme)) {
        // Codes are filled with blanks.
        const QString written = code.trimmed();
        if (written.isEmpty())
            return 0;
        return written.back() == u'A' ? 8 : written.back() == u'P' ? 1 : 2;
    }
    return EstASSEDIC(organisme) ? 10 : EstCaisse(organisme) ? 58 : 0;
}

} // namespace ravo
