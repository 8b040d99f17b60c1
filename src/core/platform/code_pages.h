// The two 8-bit code pages of our files: 1252 everywhere, 850 where a format asks for it.
#pragma once

#include <QByteArray>
#include <QString>

#include <string_view>

namespace ravo {

// A character that the code page lacks becomes "?".
QByteArray toCp1252(QStringView text);
QByteArray toCp850(QStringView text);
char toCp1252(QChar character);

QString fromCp1252(std::string_view bytes);
QString fromCp850(std::string_view bytes);
QChar fromCp1252(char byte);

inline std::string_view bytesOf(const QByteArray& bytes)
{
    return {bytes.constData(), std::size_t(bytes.size())};
}

inline QString fromCp1252(const QByteArray& bytes)
{
    return fromCp1252(bytesOf(bytes));
}

inline QString fromCp850(const QByteArray& bytes)
{
    return fromCp850(bytesOf(bytes));
}

} // namespace ravo
