// A payslip that has just been calculated, for whoever has something to say of it.
#pragma once

#include "core/payroll/constants/evaluator.h"
#include "core/runtime/plurals.h"
#include "core/runtime/texts.h"

#include <optional>
#include <vector>

namespace ravo {

// Nothing, or 0, when the company's plan has no such constant.
std::optional<double> valueOf(ContexteEvaluation& contexte, const QString& code);
double valueOrZero(ContexteEvaluation& contexte, const QString& code);

// What the remarks ask to have on the line of arrears, beyond what it has.
struct RappelsDemandes {
    double montant = 0;
    std::vector<qsizetype> rangs = {}; // of the remarks that do
};

struct BulletinCalcule {
    ContexteEvaluation& contexte;
    Periode periode;
    QStringList& remarques;
    RappelsDemandes* rappels = nullptr; // for whoever wants to know

    const F_RENSSAL& fiche() const { return *contexte.fiche; }
    double value(const QString& code) const { return valueOrZero(contexte, code); }
    template <typename... Values>
    void say(QStringView key, const Values&... values) const
    {
        remarques << accordeEnNombre(programText(key).arg(values...));
    }
    // The next remark asks for that amount of arrears.
    void demandeUnRappel(double montant) const
    {
        if (!rappels)
            return;
        rappels->montant += montant;
        rappels->rangs.push_back(remarques.size());
    }
    template <typename... Values>
    void demandeUnRappel(double montant, QStringView key, const Values&... values) const
    {
        demandeUnRappel(montant);
        say(key, values...);
    }
};

// By its name in the plan: a company may have another cumul under its number. 0, and null, when it
// has none of that name.
int numeroDuCumul(const ContexteEvaluation& contexte, const QString& code);
const F_CUMSAL* cumulNomme(const ContexteEvaluation& contexte, const QString& code);

} // namespace ravo
