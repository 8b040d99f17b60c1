// Where the XML definitions of lists and zooms are found.
#pragma once

#include <QString>

namespace ravo {

// The file `name`, such as "LISTES\T_ETA.XML", under the product's RSC\XML folder, else among those
// that ship in data/xml/. Empty when it exists in neither, or when the name leaves those folders.
QString xmlResource(const QString& name);

} // namespace ravo
