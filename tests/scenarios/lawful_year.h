// A year's wages as the law has them, worked out apart from the program and its plan
// (tests/core/payroll/reference/README.md), in a company of up to 19 people. Months count from
// January 2026. A contribution of the plan has its line in LawfulYear::pay.
#pragma once

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <optional>
#include <vector>

namespace ravo::test {

inline double cents(double amount)
{
    return std::round(amount * 100) / 100;
}

struct PayLine {
    int item = 0;
    double base = 0;
    double employeeRate = 0, employee = 0;
    double employerRate = 0, employer = 0;
};

struct MonthOfPay {
    std::vector<PayLine> lines; // the contributions
    double gross = 0;
    double ceiling = 0;
    double taxable = 0;
    double tax = 0;
    double employee = 0;
    double employer = 0;
    double reduction = 0; // the general one, which has lowered the employer's

    double net() const { return gross - employee - tax; }
};

// The social security ceiling of a month.
inline double ceilingOf(int month)
{
    return month <= 12 ? 4005 : 4075;
}

// The rate of income tax of whoever has none of his own, paid in that month.
inline double usualTaxRate(double taxable, int month = 1)
{
    constexpr double rates[] = {0,    0.5,  1.3,  2.1,  2.9, 3.5, 4.1, 5.3, 7.5, 9.9,
                                11.9, 13.8, 15.8, 17.9, 20,  24,  28,  33,  38};
    constexpr double fromJanuary[] = {1620, 1683, 1791, 1911, 2042, 2151,  2294,  2714,  3107, 3539,
                                      3983, 4648, 5574, 6974, 8711, 12091, 16376, 25706, 55062};
    constexpr double fromMay[] = {1635, 1698, 1807, 1928, 2060, 2170,  2315,  2738,  3135, 3571,
                                  4019, 4690, 5624, 7037, 8789, 12200, 16523, 25937, 55558};
    const auto& below = month < 5 ? fromJanuary : fromMay;
    const auto rank = std::upper_bound(std::begin(below), std::end(below), taxable) - below;
    return rank < std::ssize(rates) ? rates[rank] : 43;
}

class LawfulYear {
public:
    // In percent: what the company and the employee have of their own.
    struct Rates {
        double accidents = 1;
        double mobility = 0;
        std::optional<double> tax = {};
        int staff = 11;
        bool manager = false;
        int first = 1; // month of work
    };
    explicit LawfulYear(const Rates& rates) : rates_(rates), month_(rates.first) {}
    // One that goes on after another. Whoever has been absent since then has no ceiling of his own
    // (CSS, R242-2): what he is paid has the place that the last year with one has left.
    LawfulYear(const Rates& rates, const LawfulYear& before) : LawfulYear(rates)
    {
        before_ = before.sums_.ceiling > 0 ? before.sums_ : before.before_;
    }

    // The next month's. `part` is that of its days in which he was employed, `worked` that of its
    // pay which absences left him.
    MonthOfPay pay(double gross, double part = 1, double worked = 1)
    {
        const int month = month_++;
        return pay(gross, {.part = part,
                           .ceiling = part,
                           .hours = 151.67 * worked,
                           .of = month,
                           .paidIn = month});
    }

    // Of a month's payslips so far.
    struct Overtime {
        double gross = 0;
        double pensions = 0; // his contributions to them
        double pay = 0;      // for overtime
        double relief = 0;   // of it
    };
    struct Work {
        double part = 1;           // of the month's days in which he was employed
        double ceiling = 1;        // of the month's ceiling
        double hours = 151.67;     // which the pay is for, overtime included
        double overtime = 0;       // hours of it
        double overtimePay = 0;    // of the gross
        int contract = 0;          // each has a general reduction of its own
        Overtime* month = nullptr; // when it has several payslips
        bool hasFund = false;      // which pays his leave: the reduction is higher (CSS, D241-10)
        double lateGross = 0;      // what is learnt late of the year before
        double lateCeiling = 0;    // likewise
        int of = 1;                // the month that it pays
        int paidIn = 1;
    };
    MonthOfPay pay(double gross, const Work& work)
    {
        constexpr double health = 20;
        const Brackets before = bracketsSoFar();
        sums_.gross += gross - work.lateGross;
        const double ceiling = cents(ceilingOf(work.of) * work.ceiling);
        sums_.ceiling += ceiling;
        Brackets now = bracketsSoFar();
        // Each year has its own ceiling, whenever it is learnt (CSS, R242-2).
        now.add(Brackets(before_), -1);
        before_.gross += work.lateGross;
        before_.ceiling += ceilingOf(work.of - 12) * work.lateCeiling;
        now.add(Brackets(before_), 1);
        const double first = now.one - before.one;
        const double second = now.eight - before.eight - first;
        const double four = now.four - before.four;
        const double cover = cents(health * work.part);
        // What his employer pays of his covers bears the CSG.
        const double provident = rates_.manager ? cents(first * 0.015) : 0;
        const double csg = cents(gross - 0.0175 * four + cover + provident);

        MonthOfPay month{.gross = gross, .ceiling = ceiling};
        const auto add = [&](int item, double base, double employee, double employer) {
            if (base != 0)
                month.lines.push_back({item, base, employee, cents(base * employee / 100), employer,
                                       cents(base * employer / 100)});
        };
        add(2100, gross, 0, 13);
        add(2200, first, 6.9, 8.55);
        add(2210, gross, 0.4, 2.11);
        add(2300, gross, 0, 5.25);
        add(2400, gross, 0, rates_.accidents);
        add(2500, gross, 0, 0.3);
        // His employer owes these on the leave that a fund pays, too (CSS, D243-0-2).
        const double withLeave = work.hasFund ? 1.115 : 1;
        add(2600, first * withLeave, 0, 0.1);
        add(2630, gross * withLeave, 0, rates_.mobility);
        add(4100, four, 0, 4);
        add(4110, four, 0, 0.25);
        add(4200, gross, 0, 0.016);
        add(4300, gross * withLeave, 0, rates_.staff < 11 ? 0.55 : 1);
        add(4310, gross * withLeave, 0, 0.68);
        add(5100, first, 3.15, 4.72);
        add(5110, second, 8.64, 12.95);
        add(5200, first, 0.86, 1.29);
        add(5210, second, 1.08, 1.62);
        // Due on all pay of a year that exceeds its ceiling.
        add(5300, now.balanceOne - before.balanceOne, 0.14, 0.21);
        add(5310, now.balanceTwo - before.balanceTwo, 0.14, 0.21);
        if (rates_.manager) {
            add(5400, four, 0.024, 0.036);
            add(6100, first, 0, 1.5);
        }
        month.lines.push_back({6200, 0, 0, cover, 0, cover});
        add(6300, cover + provident, 0, rates_.staff < 11 ? 0 : 8);
        add(7100, csg, 6.8, 0);
        add(7110, csg, 2.9, 0);
        Overtime overtime = work.month ? *work.month : Overtime();
        overtime.gross += gross;
        overtime.pay += work.overtimePay;
        for (const PayLine& line : month.lines) {
            const bool pension = (line.item >= 2200 && line.item <= 2220) ||
                                 (line.item / 1000 == 5 && line.item != 5400);
            overtime.pensions += pension ? line.employee : 0;
        }
        if (overtime.pay != 0) {
            // Pensions aren't due on overtime, at the rate that they have in the month's pay (CSS,
            // L241-17 and D241-21), and it never adds to them.
            const double rate = std::max(0.0, std::min(0.1131, overtime.pensions / overtime.gross));
            const double relief = cents(overtime.pay * rate) - overtime.relief;
            month.lines.push_back({7500, work.overtimePay, 0, -relief});
            overtime.relief += relief;
        }
        if (work.month)
            *work.month = overtime;
        if (work.overtimePay != 0) {
            // The employer has 1.50 for each hour (L241-18), and only the CSG of its pay is taxed
            // (CGI, 81 quater).
            month.lines.push_back({7510, work.overtime, 0, 0, 0, -cents(work.overtime * 1.5)});
            month.taxable -= work.overtimePay * (1 - 0.9825 * 0.068);
        }
        ForReduction& contract = contracts_[work.contract];
        const double given = reduction(contract, work.hasFund);
        contract.gross += gross;
        // A year has 1820 hours of it (CSS, D241-7), where contracts say 151.67 a month. That
        // article keeps the minimum wage of January 2026.
        contract.minimum += 12.02 * work.hours / 151.67 * 1820 / 12;
        const double relief = month.reduction = reduction(contract, work.hasFund) - given;
        const double ofPension = cents(relief * 0.0601 / 0.3981);
        month.lines.push_back({7600, 0, 0, 0, 0, ofPension - relief});
        month.lines.push_back({7610, 0, 0, 0, 0, -ofPension});

        for (const PayLine& line : month.lines) {
            month.employee += line.employee;
            month.employer += line.employer;
            if (line.item != 7110)
                month.taxable -= line.employee;
        }
        month.taxable = cents(month.taxable + gross + cover);
        month.tax = cents(month.taxable *
                          rates_.tax.value_or(usualTaxRate(month.taxable, work.paidIn)) / 100);
        return month;
    }

private:
    struct Sums {
        double gross = 0;
        double ceiling = 0;

        // An absence learnt late may take off more than the year has had.
        double upTo(int ceilings) const
        {
            return gross < 0 ? gross : std::min(gross, ceilings * std::max(ceiling, 0.0));
        }
        bool exceeds() const { return upTo(1) < gross; }
    };
    // The year's pay up to so many ceilings, and what of it bears the CET.
    struct Brackets {
        double one = 0, four = 0, eight = 0;
        double balanceOne = 0, balanceTwo = 0;

        explicit Brackets(const Sums& sums)
            : one(sums.upTo(1)), four(sums.upTo(4)), eight(sums.upTo(8)),
              balanceOne(sums.exceeds() * one), balanceTwo(sums.exceeds() * (eight - one))
        {
        }
        void add(const Brackets& other, int sign)
        {
            for (double Brackets::*part : {&Brackets::one, &Brackets::four, &Brackets::eight,
                                           &Brackets::balanceOne, &Brackets::balanceTwo})
                this->*part += sign * other.*part;
        }
    };
    Brackets bracketsSoFar() const
    {
        if (sums_.gross <= 0 || sums_.ceiling > 0)
            return Brackets(sums_);
        if (before_.ceiling <= 0) // he has never worked: all of it is below a ceiling
            return Brackets({sums_.gross, sums_.gross});
        Brackets both({before_.gross + sums_.gross, before_.ceiling + sums_.ceiling});
        both.add(Brackets(before_), -1);
        return both;
    }
    struct ForReduction {
        double gross = 0;
        double minimum = 0;
    };

    // Of the year so far: each payslip has what the earlier ones did not.
    static double reduction(const ForReduction& sums, bool hasFund)
    {
        if (sums.gross <= 0 || sums.gross >= 3 * sums.minimum)
            return 0;
        const double rate = 0.02 + 0.3781 * std::pow((3 * sums.minimum / sums.gross - 1) / 2, 1.75);
        const double due = cents(sums.gross * std::min(0.3981, std::round(rate * 10000) / 10000));
        return hasFund ? cents(due / 0.9) : due;
    }

    Rates rates_;
    int month_ = 1;
    Sums sums_;
    Sums before_; // of the last year that had a ceiling
    std::map<int, ForReduction> contracts_;
};

} // namespace ravo::test
