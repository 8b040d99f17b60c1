// Numbers that an office gave to a company or to a person, as people read them.
#pragma once

#include <QString>

namespace ravo {

// "99912345800013" is "999 123 458 00013", "191048599005376" is "1 91 04 85 990 053 76". A text
// that has the length of none of them stays as it is.
QString officialNumberInGroups(const QString& number);

} // namespace ravo
