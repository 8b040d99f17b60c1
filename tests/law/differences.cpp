#include "law/differences.h"

#include "law/life_text.h"
#include "law/paid_lives.h"

#include <algorithm>
#include <cmath>

namespace ravo::law {
namespace {

using std::chrono::days;

// Each payslip rounds its lines to cents, the price of an hour among them, and the days of leave of
// a brief contract to hundredths.
constexpr double rounding = 0.05;
constexpr double roundingOfPrice = 0.005;
constexpr double roundingOfDays = 0.02;
// Contributions follow a rounded pay. The general reduction of the year has a rate in hundredths of
// a percent (CSS, D241-7), which a cent of pay, or the last digit of its hours, may make the next
// one.
constexpr double mostOfPay = 0.5;
constexpr double stepOfReduction = 0.0001;

QString euros(double amount)
{
    return QString::number(amount, 'f', 2);
}

// All that was paid so far is compared: a month later is no difference, once it is there.
std::optional<Difference> ofGrossPay(const Life& life, const std::vector<Due>& paid,
                                     const std::vector<Due>& due)
{
    std::array<double, std::size(ofGross)> missing{};
    double ofPrices = 0, ofLeave = 0;
    double& salary = missing[1];
    double& leave = missing[2];
    const double& untaken = missing[3];
    for (std::size_t month = 0; month < due.size(); ++month) {
        double sum = 0;
        for (std::size_t part = 0; part < missing.size(); ++part) {
            const auto amount = ofGross[part].amount;
            missing[part] += due[month].*amount - paid[month].*amount;
            sum += missing[part];
        }
        ofPrices += due[month].more * 1.5 * roundingOfPrice;
        // A payslip has hundredths of hours, and half a day may have a half of one.
        const auto halfDays = std::ranges::count_if(life.absences, [=](const Absence& each) {
            return each.halfDay &&
                   std::max(each.told, monthOf(each.days.first)) == Month(month + 1);
        });
        if (halfDays != 0 && due[month].paidHours > 0)
            ofPrices += double(halfDays) * due[month].salary / due[month].paidHours / 200;
        // Who stays for less than a month is paid hundredths of days.
        if (due[month].left != std::round(due[month].left))
            ofLeave += std::abs(due[month].untaken / due[month].left) * roundingOfDays;
        // The days that are left are paid to the cent, or by a tenth of what was rounded before.
        if (due[month].untaken != 0)
            ofLeave += 0.015 + ofPrices / 10;
        // Those that he gives back have the price that was paid for them.
        if (due[month].left < 0)
            ofLeave += std::abs(leave);
        // Days of leave after a departure that is learnt later become untaken ones, at their price.
        if (std::abs(sum) <= rounding * double(month + 1) + ofPrices + ofLeave &&
            std::min(std::abs(untaken), std::abs(sum)) <= ofLeave)
            continue;
        // A day of leave takes its salary away.
        if (salary * leave < 0)
            leave += std::exchange(salary, 0);
        const auto worst =
            std::ranges::max_element(missing, {}, [=](double each) { return each * sum; });
        const QString part = ofGross[worst - missing.begin()].name;
        return Difference{
            life, part, sum < 0,
            QString("%1: month %2 pays %3 for %4 (%5 %6)")
                .arg(textOf(life))
                .arg(month + 1)
                .arg(euros(paid[month].gross()), euros(due[month].gross()), part, euros(-*worst))};
    }
    return std::nullopt;
}

std::optional<Difference> ofContributions(const Life& life, const std::vector<Due>& paid,
                                          const std::vector<Due>& due)
{
    const auto isPaidAfter = [&](const Contract& contract, Month month) {
        const std::optional<Day> end = endOf(contract);
        return end && monthOf(*end) <= month &&
               (contract.leavingTold > month || &contract == &life.contracts.back());
    };
    for (const auto& [name, amount] : contributions) {
        double missing = 0, gross = 0, paidGross = 0;
        double ofYear = 0, ofFormer = 0; // the gross pay, and that before the current contract
        bool atNextRate = false;
        for (std::size_t month = 0; month < due.size(); ++month) {
            // What comes after a departure belongs to its year.
            if (month % 12 == 0 && std::ranges::none_of(life.contracts, [&](const Contract& each) {
                    return isPaidAfter(each, Month(month));
                })) {
                missing = atNextRate ? 0 : missing;
                ofYear = ofFormer = 0;
            }
            if (std::ranges::any_of(life.contracts, [&](const Contract& each) {
                    return monthOf(each.hired) == Month(month + 1);
                }))
                ofFormer = ofYear;
            missing += due[month].*amount - paid[month].*amount;
            gross += due[month].gross();
            paidGross += paid[month].gross();
            ofYear += due[month].gross();
            const double allowed =
                2 * rounding * double(month + 1) + mostOfPay * std::abs(gross - paidGross);
            atNextRate = std::abs(missing) > allowed;
            // Each contract has a rate of its own, unless it goes on with the other.
            const bool isOneStep = std::ranges::any_of(
                std::array{ofYear, ofFormer, ofYear - ofFormer}, [=](double its) {
                    return std::abs(std::abs(missing) - stepOfReduction * its) <= allowed;
                });
            if (!atNextRate || (amount == &Due::reduction && isOneStep))
                continue;
            return Difference{life, name, missing < 0,
                              QString("%1: month %2 has %3 for %4 (%5 %6)")
                                  .arg(textOf(life))
                                  .arg(month + 1)
                                  .arg(euros(paid[month].*amount), euros(due[month].*amount), name,
                                       euros(-missing))};
        }
    }
    return std::nullopt;
}

// What a payslip below 0 leaves is taken back once, by the next ones, as far as the law lets them.
std::optional<Difference> ofNets(const Life& life, const std::vector<Net>& nets)
{
    double owed = 0;
    Net month;        // of its payslips so far
    double below = 0; // what those without any pay took, which may lower the month's pay or not
    for (const Net& net : nets) {
        if (net.month != month.month) {
            month = {.month = net.month};
            below = 0;
        }
        const double whole = net.paid + net.takenBack;
        month.paid += std::max(0.0, whole); // one below 0 takes back earlier pay
        below += std::min(0.0, whole);
        month.inKind += net.inKind;
        const auto dueOf = [&](double pay) {
            return std::max(0.0,
                            std::min({owed, whole,
                                      seizable(pay, month.inKind, month.month) - month.takenBack}));
        };
        const double due = dueOf(month.paid), least = dueOf(month.paid + below);
        month.takenBack += net.takenBack;
        if (net.takenBack > due + 0.011 || net.takenBack < least - 0.011)
            return Difference{life, "negative net", net.takenBack > due,
                              QString("%1: of %2, %3 owed, takes back %4 for %5")
                                  .arg(textOf(life), euros(whole), euros(owed),
                                       euros(net.takenBack), euros(due))};
        owed -= net.takenBack + std::min(0.0, whole);
    }
    return std::nullopt;
}

std::optional<Difference> difference(const Life& life, const PaidLife& paid)
{
    const std::vector<Due> due = law::due(life);
    std::optional<Difference> found = ofGrossPay(life, paid.payslips, due);
    if (!found)
        found = ofContributions(life, paid.payslips, due);
    return found ? found : ofNets(life, paid.nets);
}

// --- Simpler lives

class Simpler {
public:
    explicit Simpler(const Life& life) : life_(life) {}

    std::vector<Life> all()
    {
        dropFacts();
        for (std::size_t rank = 0; rank < life_.contracts.size(); ++rank)
            simplifyContract(rank);
        simplifyFacts();
        return lives_;
    }

private:
    template <typename Change>
    void add(const Change& change)
    {
        Life life = life_;
        change(life);
        if (textOf(life) != textOf(life_))
            lives_.push_back(life);
    }

    template <typename T>
    void dropEach(std::vector<T> Life::*facts)
    {
        for (std::size_t rank = 0; rank < (life_.*facts).size(); ++rank)
            add([=](Life& life) { (life.*facts).erase((life.*facts).begin() + rank); });
    }

    void dropFacts()
    {
        add([](Life& life) {
            life = {.contracts = {life.contracts.front()}};
            life.contracts.front().terms.resize(1);
        });
        if (life_.contracts.size() > 1)
            add([](Life& life) { life.contracts.pop_back(); });
        dropEach(&Life::absences);
        dropEach(&Life::payments);
        dropEach(&Life::moreHours);
        dropEach(&Life::cars);
        dropEach(&Life::secondPayslips);
        add([](Life& life) { life.planned = false; });
        add([](Life& life) { life.formerLeave = {}; });
    }

    void simplifyContract(std::size_t rank)
    {
        const auto change = [=, this](const auto& change) {
            add([=](Life& life) { change(life.contracts[rank]); });
        };
        change([](Contract& c) { c.terms.resize(1); });
        change([](Contract& c) { c.prolonged = {}; });
        change([](Contract& c) { c.byTheHour = false, c.terms.front().pay = 2000; });
        change([](Contract& c) { c.settledAlone = false; });
        change([](Contract& c) {
            c.leavingTold = c.hiredTold = 0;
            c.settledAlone = false;
        });
        if (rank + 1 == life_.contracts.size()) {
            change([](Contract& c) { c.left = {}; });
            change([](Contract& c) {
                c.nature = Nature::Permanent;
                c.term = c.prolonged = {};
                c.reason = Leaving::Resignation;
            });
        }
        change([](Contract& c) {
            if (c.left)
                c.left = firstDay(monthOf(*c.left) + 1) - days(1);
        });
        change([](Contract& c) { c.hired = firstDay(monthOf(c.hired)); });
        if (rank == 0)
            change([](Contract& c) { c.hired = firstDay(c.terms.front().from = 1); });
        for (std::size_t of = 0; of < life_.contracts[rank].terms.size(); ++of) {
            change([=](Contract& c) { c.terms[of].week = {}; });
            change([=](Contract& c) { c.terms[of].hours = 151.67, c.terms[of].week = {}; });
            if (!life_.contracts[rank].byTheHour)
                change([=](Contract& c) { c.terms[of].pay = of == 0 ? 2000 : 3000; });
        }
    }

    void simplifyFacts()
    {
        for (std::size_t rank = 0; rank < life_.absences.size(); ++rank) {
            const auto change = [=, this](const auto& change) {
                add([=](Life& life) { change(life.absences[rank]); });
            };
            change([](Absence& a) { a.told = 0; });
            change([](Absence& a) { a.halfDay = false; });
            change([](Absence& a) { a.days.last = a.days.first; });
            change(
                [](Absence& a) { a.days.last = a.days.first + (a.days.last - a.days.first) / 2; });
        }
        for (std::size_t rank = 0; rank < life_.payments.size(); ++rank)
            add([=](Life& life) { life.payments[rank].amount = 100; });
        for (std::size_t rank = 0; rank < life_.moreHours.size(); ++rank) {
            add([=](Life& life) { life.moreHours[rank].stillMore = 0; });
            add([=](Life& life) { life.moreHours[rank].hours = 1; });
        }
        for (std::size_t rank = 0; rank < life_.cars.size(); ++rank)
            add([=](Life& life) { life.cars[rank].value = 100; });
    }

    const Life& life_;
    std::vector<Life> lives_;
};

} // namespace

std::vector<Difference> differences(const std::vector<Life>& lives)
{
    const std::vector<PaidLife> paid = pay(lives);
    std::vector<Difference> found;
    for (std::size_t rank = 0; rank < lives.size(); ++rank) {
        if (const auto his = difference(lives[rank], paid[rank]))
            found.push_back(*his);
    }
    return found;
}

std::vector<Difference> shortest(std::vector<Difference> found)
{
    // All the candidates of a round live side by side, those of all the differences too.
    for (std::vector<bool> open(found.size(), true); std::ranges::count(open, true) != 0;) {
        std::vector<Life> candidates;
        std::vector<std::size_t> whose;
        for (std::size_t rank = 0; rank < found.size(); ++rank) {
            if (!open[rank])
                continue;
            std::ranges::copy(Simpler(found[rank].life).all(), std::back_inserter(candidates));
            whose.resize(candidates.size(), rank);
        }
        open.assign(found.size(), false);
        const std::vector<PaidLife> paid = pay(candidates);
        for (std::size_t candidate = 0; candidate < candidates.size(); ++candidate) {
            const std::size_t rank = whose[candidate];
            const auto still = difference(candidates[candidate], paid[candidate]);
            if (open[rank] || !still || still->part != found[rank].part ||
                still->tooMuch != found[rank].tooMuch)
                continue;
            found[rank] = *still;
            open[rank] = true;
        }
    }
    return found;
}

} // namespace ravo::law
