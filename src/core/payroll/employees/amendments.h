// Amendments that give a part-timer more hours for some weeks (article L3123-22). His record has
// these hours and their pay, as any others; when they end stands beside it, and his history tells
// what his contract was without them.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_AVENANT.h"
#include "core/payroll/employees/salary_values.h"

#include <functional>
#include <optional>
#include <vector>

namespace ravo {

struct ContexteEvaluation;
struct F_RENSSAL;

class Avenants {
public:
    // `actuelles` are the values of his record.
    Avenants(FileOwner& owner, const F_RENSSAL& fiche, const ValeursSalaire& actuelles);

    // The last day of the one whose hours he has, though it may be over; 0 for none.
    DayNumber fin() const;
    // Whether an edit ends it: these are the hours of his contract, or fewer.
    bool finitAvec(const ValeursSalaire& nouvelles) const;

    // What his contract is without it, with the raises since; nothing if no history tells.
    struct Contrat {
        double heures = 0;
        double salaire = 0;
    };
    std::optional<Contrat> contrat() const;

    // Whether the one that began then gave him more hours than he had: another has none of the
    // rules of such an amendment.
    bool augmente(DayNumber debut) const;

    // Since when he has these hours.
    DayNumber premierJour() const;

    // The planning that he followed before it, to be given back with his hours. Blank if unknown.
    QString planningDAvant() const;

    // Once an edit and its histories are written: the last day of the amendment that gives him
    // these hours, or 0 when they are his contract's from now on. `planning` is that of before.
    [[nodiscard]] bool putFin(DayNumber fin, const QString& planning);

private:
    std::optional<ValeursSalaire> valeursAu(DayNumber jour) const;
    std::optional<ValeursSalaire> valeursSansAvenant() const;
    [[nodiscard]] bool write(DayNumber debut, DayNumber fin, bool definitif = false,
                             const QString& planning = {});
    [[nodiscard]] bool finish(DayNumber fin, bool definitif = false);

    FileOwner& owner_;
    const F_RENSSAL& fiche_;
    const ValeursSalaire actuelles_;
    std::vector<F_AVENANT> avenants_; // of this stay, in their order
};

// What `valeur` gives for the days that have none, as their part of all these days; `nombre` counts
// both.
double sansAvenant(ContexteEvaluation& contexte, Periode jours,
                   const std::function<double(Periode)>& valeur,
                   const std::function<int(Periode)>& nombre);

} // namespace ravo
