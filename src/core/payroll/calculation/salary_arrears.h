// What a raise or another contract that was learnt late is owed for closed payslips. Those who open
// them again (core/payroll/periods/pay_arrears.h) stand above the rules that ask for it.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <QScopedValueRollback>

#include <array>
#include <functional>
#include <map>
#include <vector>

namespace ravo {

struct ContexteEvaluation;
struct F_SAL;

// What the reliefs count of it, in money: they have the figures of the months that it is for.
struct PartsDuRappel {
    std::array<double, 5> valeurs{}; // the minimum wage of its hours, its overtime, the employer's
                                     // deduction for that, what an apprentice owes nothing on, and
                                     // the cover that his employer pays, if all of his pay is such

    PartsDuRappel& add(const PartsDuRappel& autres, int sign = 1);
};

struct RappelDeSalaire {
    double brut = 0;
    PartsDuRappel parts{};
    // The days of payslips that don't follow from what is known, such as a typed salary, or that
    // the raise changes in part: their arrears are for the user to work out.
    std::vector<Periode> inconnus;
    // What they paid for a departure and was typed: the raise may count there as well.
    double indemnites = 0;
};

// What an hour of his has its price from: his salary, or hourly rate, and the hours of his month.
struct PaieConvenue {
    double salaire = 0;
    double heures = 0;
    bool aLHeure = false;
};
// The new one, for the one that a payslip had.
using Augmente = std::function<PaieConvenue(const PaieConvenue&)>;

// As rappelDeSalaire(), which the program puts here when it starts.
using CalculDuRappel = std::function<RappelDeSalaire(const F_SAL& salarie, DayNumber depuis,
                                                     bool aLHeure, const Augmente& augmente)>;
CalculDuRappel& calculDuRappel();

// With the contracts that are known by now, from the first day that was revised since the last
// closing; nothing for most, who have none.
std::optional<RappelDeSalaire> rappelDuContratRevu(ContexteEvaluation& contexte);

// Arrears of somebody who has left hold what his untaken leave and the end of his contract have of
// them. Once they are typed as they were named, or as 0 when none are due, that payslip and those
// after it add none of their own to these: they are calculated without the arrears first, by the
// contract that he was paid by, and then take these lines as they were.
struct RappelEcarte {
    Operand rappel;
    std::map<int, Operand> contrat; // by its cumul
};
bool paieLeRappelDUnParti(ContexteEvaluation& contexte);
std::optional<RappelEcarte> ecarteLeRappelDUnParti(ContexteEvaluation& contexte);
void remetLeRappelDUnParti(ContexteEvaluation& contexte, const RappelEcarte& ecarte);

// What earlier payslips since his departure paid of such arrears: they had their tenth for the end
// of his contract.
double rappelsDejaMajores(ContexteEvaluation& contexte);

// While it lives, no payslip asks for any: one is tried to work them out.
class SansRappel {
public:
    SansRappel();

private:
    QScopedValueRollback<bool> asked_;
};

// Of the arrears that the payslip pays, the part of that rank. Without any due, other hours at the
// same pay count too.
double partDuRappel(ContexteEvaluation& contexte, int rang);

} // namespace ravo
