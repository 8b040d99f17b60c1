// The tools that check, convert or anonymise a whole company. Their rules are in
// core/maintenance/checks/ and core/maintenance/conversion/.
#pragma once

#include <functional>

namespace ravo {

class Class_PSC;

// What the shell lends to the tools that work on other companies than the open one.
struct AccesAuxSocietes {
    // Whether the user may go into that company: his level, then its password. A refusal is told.
    std::function<bool(Class_PSC&)> autorise;
    // Does the work with no company open, then goes back into the one that the user had.
    std::function<void(const std::function<void()>& work)> horsSociete;
};

void registerCare(const AccesAuxSocietes& acces);

} // namespace ravo
