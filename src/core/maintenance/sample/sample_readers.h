// How the keywords of data/sample fill records. All of these throw PlanError on a mistake.
#pragma once

#include "core/payroll/constants/plan_text.h"
#include "core/runtime/value_ref.h"

#include <functional>
#include <map>

namespace ravo {
struct TRibCFONB;
}

namespace ravo::sample {

// What each keyword of an entry does.
using Reader = std::function<void(const PlanClause&)>;
using Readers = std::map<QString, Reader>;

void read(const PlanEntry& entry, const Readers& readers);
void require(bool done, const PlanEntry& entry);

DayNumber dateAt(const PlanClause& clause, int index);
QString inMask(int mask, const QString& code);

// A text, a date or a number, as the field is.
Reader into(ValueRef field);
Reader codeInto(int mask, ValueRef field);
Reader accountInto(TRibCFONB& rib);

template <typename Address>
Readers withAddress(Address& adresse, Readers readers)
{
    readers.insert({{"rue", into(adresse.Rue1)},
                    {"code-postal", into(adresse.CodePostal)},
                    {"commune", into(adresse.Commune)},
                    {"telephone", into(adresse.Telephone1)}});
    return readers;
}

} // namespace ravo::sample
