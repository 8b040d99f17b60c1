#include "core/forms/valeur.h"

#include "core/runtime/amounts.h"
#include "core/runtime/text_forms.h"

namespace ravo {

QString VALEUR_Formate(int width, int decimals, const Operand& valeur)
{
    if (valeur.isCode())
        return fixedWidth(valeur.code().text(), sizeof valeur.data);
    return FormatMontant(width, decimals, true, valeur.value(), false);
}

bool VALEUR_Egale(const Operand& first, const Operand& second)
{
    if (first.kind != second.kind)
        return false;
    return first.isCode() ? first.code() == second.code() : first.value() == second.value();
}

QString HEURE_Formate(int minutes, int width)
{
    const Heure time = HEURE_Decompose(minutes);
    const QString text =
        zeroPadded(time.heures == 24 ? 0 : time.heures, 2) + ':' + zeroPadded(time.minutes, 2);
    return text.rightJustified(width, u' ', true);
}

} // namespace ravo
