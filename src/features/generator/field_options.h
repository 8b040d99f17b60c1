// Which of an employee's records, items or constants a field is about, and over which period.
#pragma once

#include "core/forms/screen_context.h"
#include "features/generator/list_template.h"

namespace ravo {

// The fields of generator/options.xml, on the options of a condition, a sort field or a column.
// Both must outlive the screen.
class SaisieOptionsGA {
public:
    // `ligne`, for what prints: in a list of items or of constants, none is one: that of the line.
    SaisieOptionsGA(ContexteEcran& contexte, const F_CRT& champ, OptionsGA& options,
                    std::optional<LigneGA> ligne = {});

    // Those of its fields that suit `champ`.
    JeuModes familles() const;
    // False for an item or a constant that was not given.
    bool complet() const;
    // What the item or the constant is called.
    const QString& libelle() const { return libelle_; }

private:
    const F_CRT& champ_;
    OptionsGA& options_;
    const std::optional<LigneGA> ligne_;
    QString libelle_;
};

// "Montant salarial, 100 Salaire de base, janvier".
QString decritChamp(const F_CRT& champ, const OptionsGA& options);
// The same, or "#3 = #1-#2".
QString decritColonne(const ColonneGA& colonne);

} // namespace ravo
