#include "core/forms/screen_description.h"

namespace ravo {

int ScreenItem::number(const QString& name, int otherwise) const
{
    bool isNumber = false;
    const int value = attribute(name).toInt(&isNumber);
    return isNumber ? value : otherwise;
}

bool ScreenItem::flag(const QString& name, bool otherwise) const
{
    if (!has(name))
        return otherwise;
    return number(name) != 0 || attribute(name).compare("true", Qt::CaseInsensitive) == 0;
}

} // namespace ravo
