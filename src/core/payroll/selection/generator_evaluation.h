// Judging employees by a report-generator selection.
#pragma once

#include "core/payroll/selection/generator_fields.h"
#include "core/payroll/selection/work_file.h"
#include "core/runtime/dates.h"

#include <map>

namespace ravo {

// Days in their order. "No date" comes before them all, so an empty first bound is no limit. The
// rank of a rank is the day again.
constexpr int rangDuJour(DayNumber jour)
{
    return jour == 0 ? PremierJour - 1 : dayRank(jour);
}

// Whether that is an amount of the current payslip: 0 until it is calculated.
bool litLeBulletin(const ChampGA& champ, const OptionsGA& options);
// Leaves the conditions that can be judged before that.
void retireConditionsDuBulletin(SelectionGA& selection);

class EvaluateurGA {
public:
    explicit EvaluateurGA(const SelectionGA& selection) : selection_(selection) {}

    // Whether the employee meets the conditions. When he does, `valeursDeTri` receives his values
    // of the sort fields, laid out as sortValueFields() says; it may be empty.
    bool EvalueSelectionGA(const F_SAL& salarie, RecordBytes valeursDeTri = {});

private:
    bool meetsConditions();
    ValeurGA value(const ChampGA& champ, const OptionsGA& options);

    const SelectionGA& selection_;
    GeneratorFields fields_;
    bool bulletinClos_ = false;
    std::map<const OptionsGA*, bool> duBulletin_; // asked once for each condition
};

std::vector<SortValueField> sortValueFields(const SelectionGA& selection);

// By the criteria or, with `parSelectionGA`, by the company's current report-generator selection.
// When that one is named but cannot be read, nobody is selected.
bool SalarieSelectionne(const F_SAL& salarie, bool parSelectionGA, const F_SEL& criteres);

} // namespace ravo
