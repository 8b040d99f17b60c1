#include "core/payroll/constants/predefined_value.h"

#include "core/datamodel/company/pay_calendar.h"
#include "core/payroll/constants/constant_kinds.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/runtime/amounts.h"

#include <cmath>

namespace ravo {

double DemandePredefinie::date(DayNumber day) const
{
    // Only a label shows it, and dates are asked for all through a payslip.
    if (!contexte.calculDeBulletin)
        contexte.CALCCST_TexteValeur = FormateDate(day, DispositionDate::AAMMJJ);
    contexte.valeurEstUneDate = true;
    return DonneDateEnNombre(day);
}

double DemandePredefinie::text(const QString& stored) const
{
    bool isNumber = false;
    const double value = QString(stored).replace(',', '.').toDouble(&isNumber);
    if (!isNumber || !std::isfinite(value))
        return 0;
    contexte.CALCCST_TexteValeur = stored;
    return value;
}

double DemandePredefinie::shown(int number) const
{
    contexte.CALCCST_TexteValeur = QString::number(number);
    return number;
}

std::optional<int> DemandePredefinie::rankIn(int first, int count) const
{
    return code >= first && code < first + count ? std::optional(code - first) : std::nullopt;
}

double valeurPredefinie(ContexteEvaluation& contexte, const F_CST& constante)
{
    const DemandePredefinie demande{contexte, *contexte.fiche, lowByte(constante.CT_CodeOperateur),
                                    constante.CT_Operande1, constante.CT_Operande2};
    for (const auto subject : {valeurDuTemps, valeurDePaie, valeurDuSalarie}) {
        if (const std::optional<double> value = subject(demande))
            return estExacte(demande) ? *value
                                      : ArrondiDecimales(contexte.decimales.constante, *value);
    }
    return 0;
}

} // namespace ravo
