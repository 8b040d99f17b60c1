#include "core/platform/code_pages.h"

#include <iconv.h>

#include <algorithm>
#include <array>

namespace ravo {
namespace {

// iconv is asked once for the 256 characters; conversions are then table lookups.
class CodePage {
public:
    explicit CodePage(const char* name)
    {
        const iconv_t converter = iconv_open("UTF-16LE", name);
        if (converter == reinterpret_cast<iconv_t>(-1))
            qFatal("iconv does not know %s", name);
        for (std::size_t code = 0; code < characters_.size(); ++code) {
            // An unassigned byte keeps its own number, so that any bytes survive a round trip.
            characters_[code] = char16_t(code);
            char byte = char(code);
            char* in = &byte;
            char* out = reinterpret_cast<char*>(&characters_[code]);
            std::size_t inLeft = 1;
            std::size_t outLeft = sizeof(char16_t);
            iconv(converter, &in, &inLeft, &out, &outLeft);
        }
        iconv_close(converter);
    }

    QChar decode(char byte) const { return characters_[static_cast<unsigned char>(byte)]; }

    char encode(QChar character) const
    {
        // French typography's narrow no-break space is the ordinary one here.
        const char16_t code = character == u'\u202f' ? u'\u00a0' : character.unicode();
        if (code < characters_.size() && characters_[code] == code)
            return char(code);
        const auto found = std::ranges::find(characters_, code);
        return found == characters_.end() ? '?' : char(found - characters_.begin());
    }

    QString decode(std::string_view bytes) const
    {
        QString text(qsizetype(bytes.size()), Qt::Uninitialized);
        std::ranges::transform(bytes, text.begin(), [this](char byte) { return decode(byte); });
        return text;
    }

    QByteArray encode(QStringView text) const
    {
        QByteArray bytes(text.size(), Qt::Uninitialized);
        std::ranges::transform(text, bytes.begin(), [this](QChar c) { return encode(c); });
        return bytes;
    }

private:
    std::array<char16_t, 256> characters_;
};

const CodePage& cp1252()
{
    static const CodePage page("CP1252");
    return page;
}

const CodePage& cp850()
{
    static const CodePage page("CP850");
    return page;
}

} // namespace

QByteArray toCp1252(QStringView text)
{
    return cp1252().encode(text);
}

QByteArray toCp850(QStringView text)
{
    return cp850().encode(text);
}

char toCp1252(QChar character)
{
    return cp1252().encode(character);
}

QString fromCp1252(std::string_view bytes)
{
    return cp1252().decode(bytes);
}

QString fromCp850(std::string_view bytes)
{
    return cp850().decode(bytes);
}

QChar fromCp1252(char byte)
{
    return cp1252().decode(byte);
}

} // namespace ravo
