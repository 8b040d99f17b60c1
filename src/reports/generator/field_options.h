// Which of an employee's records, items or constants a field is about, and over which period.
#pragma once

#include "forms/screen_context.h"
#include "payroll/selection/field_dictionary.h"

namespace ravo {

// The fields of generator/options.xml, on the options of a condition, a sort field or a column.
// Both must outlive the screen.
class SaisieOptionsGA {
public:
    // With `rubriqueDeLaLigne`, no item is one: that of the line.
    SaisieOptionsGA(ContexteEcran& contexte, const F_CRT& champ, OptionsGA& options,
                    bool rubriqueDeLaLigne = false);

    // Those of its fields that suit `champ`.
    JeuModes familles() const;
    // False for an item or a constant that was not given.
    bool complet() const;

private:
    const F_CRT& champ_;
    OptionsGA& options_;
    const bool rubriqueDeLaLigne_;
    QString libelle_;
};

// "Montant salarial, 100 Salaire de base, janvier".
QString decritChamp(const F_CRT& champ, const OptionsGA& options);

} // namespace ravo
