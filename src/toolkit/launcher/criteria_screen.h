// The screen that edits the criteria of a selection record: for a report, a batch, or the order of
// the employee list.
#pragma once

#include "core/datamodel/records/F_SEL.h"

#include <bitset>

namespace ravo {

constexpr int EcranCriteresEdition = 1182; // with breaks and totals
constexpr int EcranTri = 1188;
constexpr int EcranSelection = 1189;

struct OptionsCriteres {
    int ecran = EcranCriteresEdition;
    // A sort has one more line than a plain selection, and may end with the order by name.
    bool tri = true;
    std::bitset<16> imposes = {}; // the kinds whose lines stay
};

// Modal. `criteres` changes only when the user validates, which is the answer.
bool SEL_G_ChoisitSelection(F_SEL& criteres, const OptionsCriteres& options = {});

// Lets the user pick a code of that kind of criterion, starting from `code`.
bool chooseBorne(int genre, QString& code);

// Whether one of the criteria has narrower bounds than it starts with.
bool restreint(const F_SEL& criteres);

void registerCriteriaScreen();

} // namespace ravo
