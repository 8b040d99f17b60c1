// How a feature adds its data to the sample companies: it writes a step, in a file of this folder,
// and lists it in sample_steps.cpp. Every step is called at each moment of the building.
//
//     void addLoans(Build& build)
//     {
//         if (build.inMonth(2) && !build.annual())
//             build.writeAll("loans/prets.txt", writeLoan);
//     }
#pragma once

#include "core/maintenance/sample/sample_company.h"
#include "core/payroll/plan/plan_writer.h"

#include <functional>
#include <span>

namespace ravo::sample {

enum class Moment {
    Parameters, // the plan, the establishments and the funds are there, and no employee yet
    Month,      // its hires and entries are made, and nothing is calculated yet
    Calculated, // the month's payslips are calculated, and not closed yet
    End,        // the company is as the user will find it
};

struct Build {
    SampleCompany company;
    PlanWriter& writer;
    Moment moment = Moment::Parameters;
    int month = 0; // of 2026, from 1; the demonstration company stops at 2

    bool annual() const { return company == SampleCompany::Annual; }
    bool inMonth(int wanted) const { return moment == Moment::Month && month == wanted; }

    // Gives `write` each entry of a file of data/sample/, in one transaction. Throws on a failure.
    void writeAll(const QString& fileName,
                  const std::function<void(PlanWriter&, const PlanEntry&)>& write) const;
};

using Step = void (*)(Build&);

// In the order in which they run.
std::span<const Step> steps();

// An entry of janvier.txt: amounts typed on an employee's payslip, and his events.
void enterPay(PlanWriter& writer, const PlanEntry& entry);

} // namespace ravo::sample
