// The value, for one employee, of any field that a report-generator selection may name.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/history_sums.h"
#include "core/payroll/selection/generator_selection.h"

#include <functional>
#include <optional>

namespace ravo {

struct F_RUB;

// The history that keeps a field, by the number of its definition. The report generator fills it.
extern std::function<std::optional<int>(int identifiant)> HistoriqueDuChampGA;

struct ValeurGA {
    double nombre = 0;
    QString texte = {};
    bool inconnue = false;   // such as a constant that has no value for the period
    bool estUneDate = false; // a constant whose number is one such as 20040901

    bool operator==(const ValeurGA&) const = default;
};

// The amounts of an item are its fields from this number on. Each is the sum of an Element or of a
// ColonneRubrique.
constexpr int premierMontantGA = 236;
int colonneDeRubrique(int numero);
// The first four show gains, or deductions, alone: the employee's, then the employer's. They have
// no sign.
constexpr bool isBySide(int numero)
{
    return numero >= premierMontantGA && numero < premierMontantGA + 4;
}
// Whether that field shows this item.
bool showItsRubrique(int numero, const F_RUB& item);

// It reads through files of its own, so the caller's stay where they are.
class GeneratorFields {
public:
    // The sums over a period take the payslips that the filter accepts.
    void setEmployee(const F_SAL& salarie, const FiltreAffectation& bulletins = {});
    // Zero and empty for an unknown field, and for a record that the employee does not have.
    ValeurGA value(const ChampGA& champ, const OptionsGA& options);

private:
    ValeurGA currentValue(const ChampGA& champ, const OptionsGA& options);
    void read(int mode);
    void standOnRecord(const ChampGA& champ, const OptionsGA& options);
    DemandeCumul sumOver(const OptionsGA& options, ReferencePeriode reference);
    ValeurGA constantValue(const OptionsGA& options);
    double itemValue(int numero, const OptionsGA& options);
    double trainingCost(int numero, const OptionsGA& options);
    ValeurGA bankValue(int numero);
    ValeurGA computedValue(int numero);
    int monthsPresent();
    ValeurGA nameValue(int numero);
    // As his payslip shows it; nothing for a field that isn't such a balance.
    std::optional<ValeurGA> balance(const ChampGA& champ);

    FileOwner files_;
    F_SAL salarie_;
    FiltreAffectation bulletins_;
    int alreadyRead_ = 0;
};

} // namespace ravo
