// What closed payslips owe in contributions once another place, contract, status or payslip model
// is learnt late. The open one settles it, line by line. Those who open the closed ones again
// (core/payroll/periods/late_contributions.h) stand above the rules that ask for it.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <functional>
#include <map>
#include <vector>

namespace ravo {

struct ContexteEvaluation;
struct F_SAL;

struct PartsDeLigne {
    double salariale = 0;
    double patronale = 0;

    void add(const PartsDeLigne& autres, int sign = 1)
    {
        salariale += sign * autres.salariale;
        patronale += sign * autres.patronale;
    }
};

struct CotisationsEnRetard {
    std::map<int, PartsDeLigne> dues; // by item; below 0 they are given back
    // The days of payslips that don't follow from what is known.
    std::vector<Periode> inconnus;
    // Of an apprentice, what payslips of past years taxed: their income is declared.
    double imposeLAnPasse = 0;
};

// As cotisationsEnRetard(), which the program puts here when it starts.
using CalculDesCotisations =
    std::function<CotisationsEnRetard(const F_SAL& salarie, DayNumber depuis)>;
CalculDesCotisations& calculDesCotisations();

// From the first day that was revised since the last closing; nothing for most, who have none.
CotisationsEnRetard cotisationsARegler(const ContexteEvaluation& contexte);

// Once his payslip is calculated without them: its lines have them too, where nothing is typed. One
// that he has no more, as an apprentice's exemption, is there for that alone.
void regleLesCotisations(ContexteEvaluation& contexte, const CotisationsEnRetard& retard);

} // namespace ravo
