// People drawn from seeds, whom one company pays side by side. By hand:
//     RAVO_SEED=7 test_law       draws others
//     RAVO_LIVES=100 test_law    draws so many
#pragma once

#include "support/payroll/told_lives.h"

#include <algorithm>
#include <cstdint>

namespace ravo::law {

template <typename Person>
std::vector<Person> drawPeople(Person (*draw)(std::uint64_t), int usual)
{
    constexpr int peopleOfASeed = 1000;
    const int asked = qEnvironmentVariableIntValue("RAVO_LIVES");
    std::vector<Person> people(asked != 0 ? asked : usual);
    std::ranges::generate(people, [=, seed = qEnvironmentVariableIntValue("RAVO_SEED") *
                                             peopleOfASeed]() mutable { return draw(seed++); });
    return people;
}

// The tellings have to outlive them.
inline std::vector<test::Employe> employeesOf(const std::vector<test::Recit>& tellings)
{
    std::vector<test::Employe> employees;
    for (const test::Recit& each : tellings)
        employees.push_back({QString::number(employees.size() + 1).rightJustified(4, '0'), each});
    return employees;
}

} // namespace ravo::law
