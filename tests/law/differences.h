// Where the pay of a life differs from what the law says, and the shortest life that shows it.
#pragma once

#include "law/law.h"

#include <QString>

#include <vector>

namespace ravo::law {

struct Part {
    const char* name;
    double Due::*amount;
};
constexpr Part ofGross[] = {{"extras", &Due::extras},
                            {"salary", &Due::salary},
                            {"leave", &Due::leave},
                            {"untaken leave", &Due::untaken},
                            {"end of contract", &Due::endOfContract}};
constexpr Part contributions[] = {{"employee's contributions", &Due::employee},
                                  {"employer's contributions", &Due::employer},
                                  {"general reduction", &Due::reduction}};

struct Difference {
    Life life;
    QString part; // of the pay
    bool tooMuch = false;
    QString text; // on one line: the life, what was paid and what is due
};

std::vector<Difference> differences(const std::vector<Life>& lives);

// Drops or simplifies one fact after the other, for as long as the difference stays.
std::vector<Difference> shortest(std::vector<Difference> differences);

} // namespace ravo::law
