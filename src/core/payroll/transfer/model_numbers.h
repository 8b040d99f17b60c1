// Which payslip model of the target is which of the source. Those of the plan have the same numbers
// everywhere. The others have the next number that was free where they were made, so the same
// number may be that of quite another model: they are known by their titles.
#pragma once

#include "core/datamodel/records/F_BMOD.h"

#include <functional>
#include <map>
#include <set>

namespace ravo {

struct TDescripteurBase;

class NumerosDesModeles {
public:
    // `arrive`: whether a model of the source is copied.
    NumerosDesModeles(const TDescripteurBase* source, const TDescripteurBase* cible,
                      const std::function<bool(const F_BMOD&)>& arrive);

    // The number there of a model of the source, or the one that it will have; 0 for one that the
    // target lacks and does not get.
    int deLaCible(int code) const;
    // Whether only the target has the model of that number.
    bool estPropre(int numero) const;

private:
    std::map<int, int> numeros_; // by those of the source
    std::set<int> propres_;
};

} // namespace ravo
