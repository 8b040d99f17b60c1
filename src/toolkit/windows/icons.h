// Icons, by their name in the Breeze theme.
#pragma once

#include <QIcon>

namespace ravo {

// A null icon when the theme has none of that name.
QIcon icon(const QString& name);

} // namespace ravo
