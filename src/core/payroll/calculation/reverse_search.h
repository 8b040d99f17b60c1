// The search behind the reverse calculation: which amount gives that net? It knows nothing of
// payslips, only a function from the amount to the net.
#pragma once

#include <functional>

namespace ravo {

struct SearchResult {
    enum class Outcome {
        Exact,       // the net is the target
        Nearest,     // rounding makes the net step over the target; this is as close as it gets
        Unreachable, // no amount moves the net that far
    };

    Outcome outcome = Outcome::Unreachable;
    double amount = 0;
    double net = 0;
};

// `netOf` must broadly rise with the amount when `raisesNet`, and fall otherwise. Amounts are tried
// and nets compared at `decimals` decimals. The last call of `netOf` is not always the answer.
SearchResult searchAmount(const std::function<double(double)>& netOf, double target, bool raisesNet,
                          int decimals);

} // namespace ravo
