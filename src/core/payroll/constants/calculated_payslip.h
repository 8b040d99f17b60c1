// A payslip that has just been calculated, for whoever has something to say of it.
#pragma once

#include "core/payroll/constants/evaluator.h"
#include "core/runtime/texts.h"

#include <optional>

namespace ravo {

struct BulletinCalcule {
    ContexteEvaluation& contexte;
    Periode periode;
    QStringList& remarques;

    const F_RENSSAL& fiche() const { return *contexte.fiche; }
    template <typename... Values>
    void say(QStringView key, const Values&... values) const
    {
        remarques << programText(key).arg(values...);
    }
};

// Nothing when the company's plan has no such constant.
std::optional<double> valueOf(ContexteEvaluation& contexte, const QString& code);

// By its name in the plan: a company may have another cumul under its number.
const F_CUMSAL* cumulNomme(const ContexteEvaluation& contexte, const QString& code);

} // namespace ravo
