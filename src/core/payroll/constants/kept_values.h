// What the rules keep for the length of one payslip: `donnees.cache`. Apart from the data, since
// most files that include those would otherwise compile its maps.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <map>
#include <memory>
#include <optional>
#include <tuple>

namespace ravo {

struct SemaineDeTravail;

// Values that cost a walk through the history, or a question to the user. They last for one
// payslip, so that the trials of a reverse calculation do not ask again.
class TCacheCalculsStockes {
public:
    // When `compute` answers nothing, which counts as 0, it will be asked again.
    template <typename Compute>
    double value(const QString& key, const Compute& compute)
    {
        if (const auto known = values_.find(key); known != values_.end())
            return known->second;
        const std::optional<double> computed = compute();
        return computed ? values_[key] = *computed : 0;
    }
    void clear()
    {
        values_.clear();
        joursAPayer.reset();
        joursApprisTard.reset();
        tempsPrevu.clear();
        semainesHabituelles.clear();
    }

    // Of the first period, what the second is: the days that the payslip pays.
    std::optional<std::pair<Periode, Periode>> joursAPayer;

    // Closed days of which something was learnt since.
    std::optional<Periode> joursApprisTard;

    // What the employee was to work, by the first and the last day.
    struct TempsPrevu {
        double heures = 0;
        int jours = 0; // that have hours
    };
    std::map<std::pair<DayNumber, DayNumber>, TempsPrevu> tempsPrevu;

    // That of his time clock, by its first day in a month and by what is known of his clock and of
    // his planning (worked_shifts.h); none when he has no such week.
    std::map<std::tuple<DayNumber, int, bool>, std::shared_ptr<const SemaineDeTravail>>
        semainesHabituelles;

private:
    std::map<QString, double> values_;
};

} // namespace ravo
