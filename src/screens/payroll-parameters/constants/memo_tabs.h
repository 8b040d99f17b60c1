// The tabs of the list of constants: all of them, one for each of nine memo codes, and the others.
#pragma once

#include "runtime/stored_types.h"

#include <array>

namespace ravo {

class ContexteStandard;

class OngletsMemo {
public:
    // Declares the tabs' commands.
    explicit OngletsMemo(ContexteStandard& liste);

    bool accepte(const ShortString<5>& memo) const;
    // Names and selects the tabs of the running screen.
    void affiche() const;
    // Lets the user change the nine codes, for this list or for the company.
    void CST_X_ParametresListe();

private:
    static constexpr int nbCodes = 9;
    static constexpr int ongletAutres = nbCodes + 1;

    std::array<ShortString<5>, 13> table_;
    int onglet_ = 0;
};

} // namespace ravo
