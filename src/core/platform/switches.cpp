#include "core/platform/switches.h"

namespace ravo {
namespace {

QStringList& storedArguments()
{
    static QStringList list;
    return list;
}

template <typename Iterator>
std::optional<QString> firstValue(Iterator first, Iterator last, QStringView prefix,
                                  Qt::CaseSensitivity sensitivity)
{
    for (; first != last; ++first) {
        if (first->startsWith(prefix, sensitivity))
            return first->mid(prefix.size());
    }
    return std::nullopt;
}

} // namespace

const QStringList& arguments()
{
    return storedArguments();
}

void setArguments(const QStringList& arguments)
{
    storedArguments() = arguments;
}

bool ParametrePresent(QStringView name, Qt::CaseSensitivity sensitivity)
{
    return arguments().contains(name, sensitivity);
}

std::optional<QString> switchValue(QStringView prefix, Qt::CaseSensitivity sensitivity)
{
    return firstValue(arguments().begin(), arguments().end(), prefix, sensitivity);
}

std::optional<QString> lastSwitchValue(QStringView prefix, Qt::CaseSensitivity sensitivity)
{
    return firstValue(arguments().rbegin(), arguments().rend(), prefix, sensitivity);
}

bool diagnosticMode()
{
    return ParametrePresent(u"/GIVRE", Qt::CaseInsensitive) ||
           ParametrePresent(u"/DAZED", Qt::CaseInsensitive) ||
           ParametrePresent(u"/NWBLV", Qt::CaseInsensitive);
}

} // namespace ravo
