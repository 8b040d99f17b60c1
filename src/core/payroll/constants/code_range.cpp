#include "core/payroll/constants/code_range.h"

#include "core/runtime/text_forms.h"

namespace ravo {

bool IntervalleCodes::contient(const QString& code) const
{
    const QString folded = foldText(code.trimmed());
    return (de.isEmpty() || folded >= foldText(de.trimmed())) &&
           (a.isEmpty() || folded <= foldText(a.trimmed()));
}

} // namespace ravo
