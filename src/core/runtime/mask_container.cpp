#include "core/runtime/mask_container.h"

#include "core/platform/paths.h"

#include <QFile>
#include <QtEndian>

namespace ravo {
namespace {

constexpr int countSize = 2;
constexpr int unreadBlockSize = 16;
constexpr int indexEntrySize = 8;

} // namespace

std::optional<ConteneurMasques> ConteneurMasques::open(const QString& name)
{
    QFile file(productPath(name));
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    ConteneurMasques container;
    container.content_ = file.readAll();
    const qsizetype size = container.content_.size();
    if (size < countSize ||
        size < countSize + (unreadBlockSize + indexEntrySize) * container.count())
        return std::nullopt;
    return container;
}

int ConteneurMasques::count() const
{
    return qFromLittleEndian<quint16>(content_.constData());
}

std::optional<ConteneurMasques::Masque> ConteneurMasques::masque(int number) const
{
    if (number < 1 || number > count())
        return std::nullopt;
    const char* entry = content_.constData() + countSize + unreadBlockSize * count() +
                        indexEntrySize * (number - 1);
    const qsizetype offset = qFromLittleEndian<quint32>(entry);
    const qsizetype imageSize = qFromLittleEndian<quint16>(entry + 4);
    const qsizetype tableSize = qFromLittleEndian<quint16>(entry + 6);
    if (offset == 0 || offset + imageSize + tableSize > content_.size())
        return std::nullopt;
    return Masque{content_.mid(offset, imageSize), content_.mid(offset + imageSize, tableSize)};
}

} // namespace ravo
