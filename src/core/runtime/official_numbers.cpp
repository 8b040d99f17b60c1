#include "core/runtime/official_numbers.h"

#include <QStringList>

#include <algorithm>
#include <vector>

namespace ravo {

namespace {

struct Groups {
    qsizetype length;
    std::vector<int> sizes;
};

// SIREN, SIRET, and the social security number without and with its key.
const Groups knownGroups[] = {
    {9, {3, 3, 3}}, {14, {3, 3, 3, 5}}, {13, {1, 2, 2, 2, 3, 3}}, {15, {1, 2, 2, 2, 3, 3, 2}}};

} // namespace

QString officialNumberInGroups(const QString& number)
{
    const QString packed = QString(number).remove(u' ');
    const auto* const known = std::ranges::find(knownGroups, packed.size(), &Groups::length);
    if (known == std::end(knownGroups))
        return number;
    QStringList groups;
    qsizetype start = 0;
    for (const int size : known->sizes) {
        groups << packed.mid(start, size);
        start += size;
    }
    return groups.join(u' ');
}

} // namespace ravo
