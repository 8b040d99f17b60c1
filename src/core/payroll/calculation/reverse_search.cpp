#include "core/payroll/calculation/reverse_search.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>

namespace ravo {

namespace {

// Amounts and nets are counted in units of their last decimal, so the search has no rounding of
// its own.
using Units = std::int64_t;

constexpr double LargestAmount = 999'999'999.99;

// Every contribution is rounded on its own, so one more cent of gross can lower the net by a cent
// for each line. A net that bisection steps over is therefore often reached a few cents away.
constexpr Units Neighbourhood = 30;

// Works on the amount oriented so that the net rises with it.
class Search {
public:
    Search(const std::function<double(double)>& netOf, double target, bool raisesNet, int decimals)
        : netOf_(netOf), scale_(std::pow(10.0, decimals)), sign_(raisesNet ? 1 : -1),
          target_(toUnits(target))
    {
    }

    SearchResult run()
    {
        const Units gapAtZero = gapAt(0);
        if (gapAtZero == 0)
            return best(SearchResult::Outcome::Exact);

        const std::optional<Units> beyond = amountBeyondTarget(gapAtZero < 0 ? 1 : -1);
        if (!beyond)
            return best(SearchResult::Outcome::Unreachable);

        const Units crossing = bisect(std::min<Units>(0, *beyond), std::max<Units>(0, *beyond));
        for (Units distance = 1; distance <= Neighbourhood && !isExact(); ++distance) {
            if (gapAt(crossing - distance) != 0)
                gapAt(crossing + distance);
        }
        return best(isExact() ? SearchResult::Outcome::Exact : SearchResult::Outcome::Nearest);
    }

private:
    Units toUnits(double value) const { return std::llround(value * scale_); }
    double toAmount(Units units) const { return double(sign_ * units) / scale_; }
    bool isExact() const { return bestGap_ == 0; }

    // One trial: how far the net is above the target.
    Units gapAt(Units amount)
    {
        const Units gap = toUnits(netOf_(toAmount(amount))) - target_;
        if (!bestGap_ || std::abs(gap) < std::abs(*bestGap_)) {
            bestGap_ = gap;
            bestAmount_ = amount;
        }
        return gap;
    }

    std::optional<Units> amountBeyondTarget(int direction)
    {
        const Units first = target_ == 0 ? toUnits(1) : 2 * std::abs(target_);
        for (Units size = first; size <= toUnits(LargestAmount); size *= 10) {
            if (gapAt(direction * size) * direction >= 0)
                return direction * size;
        }
        return std::nullopt;
    }

    Units bisect(Units low, Units high)
    {
        while (high - low > 1 && !isExact()) {
            const Units middle = low + (high - low) / 2;
            (gapAt(middle) < 0 ? low : high) = middle;
        }
        return high;
    }

    SearchResult best(SearchResult::Outcome outcome) const
    {
        return {outcome, toAmount(bestAmount_), double(target_ + *bestGap_) / scale_};
    }

    const std::function<double(double)>& netOf_;
    const double scale_;
    const int sign_;
    const Units target_;
    std::optional<Units> bestGap_;
    Units bestAmount_ = 0;
};

} // namespace

SearchResult searchAmount(const std::function<double(double)>& netOf, double target, bool raisesNet,
                          int decimals)
{
    if (!(std::abs(target) <= LargestAmount))
        return {};
    return Search(netOf, target, raisesNet, decimals).run();
}

} // namespace ravo
