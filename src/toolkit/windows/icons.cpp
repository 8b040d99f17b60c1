#include "toolkit/windows/icons.h"

namespace ravo {

QIcon icon(const QString& name)
{
    return name.isEmpty() ? QIcon() : QIcon::fromTheme(name);
}

} // namespace ravo
