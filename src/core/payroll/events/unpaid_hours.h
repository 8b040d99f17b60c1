// Hours that were worked, or typed, and that no run has paid.
#pragma once

#include "core/payroll/events/overtime.h"
#include "core/payroll/events/worked_shifts.h"

namespace ravo {

// The periods of `range` whose typed hours make overtime that was never worked out, or that were
// changed since it was.
std::vector<Periode> heuresSupOubliees(ContexteEvaluation& contexte,
                                       const ParametresHeuresSup& groupe, Periode range);

// What a run made beyond `fin` for a period that doesn't end there any more, since his planning is
// another one: nothing has paid it, and its hours go with those of a longer period.
std::vector<F_GHRSAL> heuresSupSansPeriode(ContexteEvaluation& contexte,
                                           const ParametresHeuresSup& groupe, DayNumber fin);

struct HeuresAuDela {
    struct Semaine {
        Periode jours;
        double heures;
    };
    std::vector<Semaine> semaines; // those that have some
    double heures = 0;
    Periode jours = {};      // from the first of these weeks to the last
    Periode tempsPlein = {}; // the first of them that reaches a full time
    // The first in which two contracts plan more than the legal hours together, which neither has:
    // their salaries pay these without a premium.
    Semaine sansMajoration = {};
};
// Fewer than planned, though no absence says so, less what other weeks have in excess without being
// paid for it.
struct HeuresEnMoins {
    double heures = 0;
    std::vector<DayNumber> jours; // the short ones, in order
};
// What no run pays of the weeks of which somebody typed hours.
struct HeuresNonPayees {
    // Of a part-timer, beyond his contract and his planning, below those that are overtime.
    HeuresAuDela auDelaDuContrat;
    // Those that his contract has in a week, when he worked them beside a public holiday that he
    // had, a day that is withheld, or one before his hire or after his departure. It has the next
    // ones too.
    HeuresAuDela auDelaDuPlanning;
    HeuresAuDela rattrapees; // of them, those that make up for hours that are withheld
    // Between a full time of fewer hours and the legal one: they have no premium.
    HeuresAuDela sansMajoration;
    HeuresEnMoins manquantes;
};
HeuresNonPayees heuresNonPayees(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                Periode range, PostesConnus connus = PostesConnus::Aujourdhui);
// The same as the payslips up to that day knew the hours worked: later ones may have corrected
// them.
HeuresNonPayees heuresNonPayeesAu(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe,
                                  Periode range, DayNumber jour);

// HeuresNonPayees::manquantes of the weeks that closed payslips have paid, as far as they learnt it
// since.
HeuresEnMoins heuresManquantesApprisesTard(ContexteEvaluation& contexte,
                                           const ParametresHeuresSup& groupe);

} // namespace ravo
