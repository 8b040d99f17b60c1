#include "core/database/sql/server/connection_string.h"

#include "core/platform/paths.h"
#include "core/platform/staged_file.h"

#include <QFile>
#include <QHash>
#include <QRegularExpression>
#include <QStringList>

#include <algorithm>

namespace ravo {

namespace {

constexpr QStringView section = u"[CONNECTION SQL]";
constexpr QStringView scrambledKey = u"PwdCrypt";
constexpr qsizetype fileLimit = 1024;

bool sameKey(QStringView a, QStringView b)
{
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

QStringView usualName(QStringView key)
{
    return sameKey(key, u"User") ? ConnectionKey::User : key;
}

// The stored form of a password keeps it from a passing glance, no more: the permissions of the
// file are what protects it.
class Scrambler {
public:
    std::uint8_t scramble(std::uint8_t plain)
    {
        const std::uint8_t stored = plain ^ advance();
        state_ ^= stored;
        return stored;
    }
    std::uint8_t descramble(std::uint8_t stored)
    {
        const std::uint8_t plain = stored ^ advance();
        state_ ^= stored;
        return plain;
    }

private:
    // The minimal standard generator of Park and Miller.
    std::uint8_t advance()
    {
        constexpr std::int64_t modulus = 2147483647;
        const std::int64_t next = (state_ > 0 ? state_ : 123459876) * 16807 % modulus;
        state_ = next > 0 ? next : modulus;
        return std::uint8_t(state_ >> 16);
    }

    std::int64_t state_ = 20260101;
};

QString scrambled(const QString& password)
{
    Scrambler scrambler;
    QStringList bytes;
    for (const char byte : password.toUtf8())
        bytes << QString::number(scrambler.scramble(byte));
    return bytes.join('-');
}

QString descrambled(const QString& stored)
{
    Scrambler scrambler;
    QByteArray bytes;
    for (const QString& number : stored.split('-', Qt::SkipEmptyParts))
        bytes += char(scrambler.descramble(std::uint8_t(number.toInt())));
    return QString::fromUtf8(bytes);
}

// Empty when the text is not a list of known keywords with their values.
QHash<QString, QString> postgresKeywords(const QString& text)
{
    static const QRegularExpression item(R"(\G\s*(host|port|user|password|dbname|sslmode)\s*=\s*)"
                                         R"((?|'((?:[^'\\]|\\.)*)'|((?:[^\s'\\]|\\.)+))\s*)");
    static const QRegularExpression escape(R"(\\(.))");
    QHash<QString, QString> keywords;
    qsizetype end = 0;
    for (const QRegularExpressionMatch& match : item.globalMatch(text)) {
        keywords[match.captured(1)] = match.captured(2).replace(escape, "\\1");
        end = match.capturedEnd();
    }
    return end == text.size() ? keywords : QHash<QString, QString>();
}

} // namespace

bool TStringConnection::LitSection(const QString& fileName)
{
    items_.clear();
    QFile file(productPath(fileName));
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return false;
    bool inSection = false;
    // Some editors begin a text with a mark.
    const QString text = QString::fromUtf8(file.read(fileLimit)).remove(QChar::ByteOrderMark);
    for (const QString& each : text.split('\n')) {
        const QString line = each.trimmed();
        if (line.startsWith('['))
            inSection = sameKey(line, section);
        else if (inSection && !line.startsWith(';'))
            addItem(line);
    }
    return !items_.empty();
}

bool TStringConnection::GSOC_CreeFichierConnexion(const QString& fileName) const
{
    QStringList lines{section.toString()};
    for (const auto& [key, value] : items_) {
        lines << (sameKey(key, ConnectionKey::Password)
                      ? scrambledKey.toString() + '=' + scrambled(value)
                      : key + '=' + value);
    }
    const QByteArray content = (lines.join('\n') + '\n').toUtf8();
    if (content.size() >= fileLimit || content.count('\n') != lines.size())
        return false;

    StagedFile file(productPath(fileName));
    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup |
                        QFile::WriteGroup);
    file.write(content);
    return file.publish();
}

std::optional<TStringConnection> TStringConnection::parse(const QString& text)
{
    TStringConnection items;
    const QHash<QString, QString> keywords = postgresKeywords(text);
    if (keywords.isEmpty()) {
        items.Decompose(text + ';');
        return items.value(ConnectionKey::Server).isEmpty() ? std::nullopt : std::optional(items);
    }
    const QString port = keywords["port"];
    items.set(ConnectionKey::Provider, "PostgreSQL");
    items.set(ConnectionKey::Server, keywords["host"] + (port.isEmpty() ? port : ',' + port));
    items.set(ConnectionKey::Catalog, keywords["dbname"]);
    items.set(ConnectionKey::User, keywords["user"]);
    items.set(ConnectionKey::Password, keywords["password"]);
    items.set(ConnectionKey::SslMode, keywords["sslmode"]);
    if (keywords["password"].isEmpty())
        items.set(ConnectionKey::Integrated, "SSPI");
    return items;
}

void TStringConnection::Decompose(const QString& text)
{
    QStringList items = text.split(';');
    items.removeLast();
    for (const QString& item : items)
        addItem(item);
}

void TStringConnection::addItem(const QString& item)
{
    const QString key = item.section('=', 0, 0).trimmed();
    const QString value = item.section('=', 1).trimmed();
    if (sameKey(key, scrambledKey))
        set(ConnectionKey::Password, descrambled(value));
    else
        set(key, value);
}

QString TStringConnection::value(QStringView key) const
{
    for (const TProprieteConnection& item : items_) {
        if (sameKey(item.key, usualName(key)))
            return item.value;
    }
    return {};
}

void TStringConnection::set(QStringView key, const QString& value)
{
    const auto item = std::ranges::find_if(items_, [&](const TProprieteConnection& item) {
        return sameKey(item.key, usualName(key));
    });
    if (item == items_.end())
        items_.push_back({usualName(key).toString(), value});
    else
        item->value = value;
    std::erase_if(items_, [](const TProprieteConnection& item) { return item.value.isEmpty(); });
}

bool TStringConnection::isIntegrated() const
{
    return sameKey(value(ConnectionKey::Integrated), u"SSPI");
}

TStringConnection TStringConnection::GSOC_ChaineAvecMotDePasse(const QString& user,
                                                               const QString& password) const
{
    TStringConnection items = *this;
    items.set(ConnectionKey::Integrated, {});
    items.set(ConnectionKey::User, user);
    items.set(ConnectionKey::Password, password);
    return items;
}

} // namespace ravo
