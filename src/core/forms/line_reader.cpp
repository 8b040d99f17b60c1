#include "core/forms/line_reader.h"

#include "core/platform/paths.h"
#include "core/runtime/interaction.h"

#include <QFile>

#include <algorithm>

namespace ravo {
namespace {

constexpr QByteArrayView lineEnd("\r\n");
constexpr int descriptorLineLength = 1 + 25;
constexpr int separatorLineLength = 2; // "@X"

} // namespace

LecteurLignes::LecteurLignes(QByteArray bytes, Content content)
    : bytes_(std::move(bytes)), content_(content)
{
}

std::optional<LecteurLignes> LecteurLignes::fromFile(const QString& name, Content content)
{
    QFile file(productPath(name));
    if (!file.open(QIODevice::ReadOnly))
        return std::nullopt;
    QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError)
        return std::nullopt;
    return LecteurLignes(std::move(bytes), content);
}

std::optional<QByteArray> LecteurLignes::LitLigne(int maxLength)
{
    const qsizetype end = bytes_.indexOf(lineEnd, position_ + binaryLength());
    ended_ = end < 0;
    if (ended_)
        return std::nullopt;
    QByteArray line = bytes_.mid(position_, std::min<qsizetype>(end - position_, maxLength));
    position_ = end + lineEnd.size();
    return line;
}

void LecteurLignes::seek(qsizetype position)
{
    position_ = std::clamp<qsizetype>(position, 0, bytes_.size());
    ended_ = false;
}

// How many bytes of the next line cannot be its end.
qsizetype LecteurLignes::binaryLength() const
{
    const QByteArrayView rest = QByteArrayView(bytes_).sliced(position_);
    if (content_ == PlainLines || !rest.startsWith('@') || rest.size() < descriptorLineLength)
        return 0;
    const bool separator = rest[1] == 'X' && rest.sliced(separatorLineLength).startsWith(lineEnd);
    return separator ? 0 : descriptorLineLength;
}

std::optional<LecteurLignes> LecteurLignes_Ouvre(const QString& name)
{
    auto reader = LecteurLignes::fromFile(name, LecteurLignes::WithDescriptors);
    if (!reader)
        bip_erreur();
    return reader;
}

} // namespace ravo
