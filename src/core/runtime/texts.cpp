#include "core/runtime/texts.h"

#include "core/runtime/choice_tables.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/text_sources.h"

#include <optional>

namespace ravo {
namespace {

std::optional<KeyedTexts> installed;

QString padded(QStringView key)
{
    return key.toString().leftJustified(textKeyLength);
}

QString textOfCodeI(int table, int code)
{
    return programText(textKey(u"I", table, 2) + codeLetter(code));
}

} // namespace

const KeyedTexts& programTexts()
{
    if (installed)
        return *installed;
    static const KeyedTexts sources = readProgramTextSources();
    return sources;
}

void installProgramTexts(KeyedTexts texts)
{
    installed = std::move(texts);
    MES_LibereTablesCodes();
}

QString textKey(QStringView prefix, int number, int digits)
{
    return prefix.toString() + zeroPadded(number, digits);
}

QString programText(QStringView key)
{
    const auto found = programTexts().find(padded(key));
    return found == programTexts().end() ? QString() : found->second;
}

bool hasProgramText(QStringView key)
{
    return programTexts().contains(padded(key));
}

std::vector<KeyedText> programTextsWithPrefix(QStringView prefix)
{
    const KeyedTexts& texts = programTexts();
    std::vector<KeyedText> found;
    for (auto it = texts.lower_bound(prefix.toString());
         it != texts.end() && it->first.startsWith(prefix); ++it)
        found.push_back({it->first, it->second});
    return found;
}

QString LibelleCodeC(int number)
{
    return programText(textKey(u"C", number, 3));
}

QString LibelleCodeAR(int number)
{
    return programText(textKey(u"AR", number, 4));
}

QString LibelleCodeIM(int number)
{
    return programText(textKey(u"IM", number, 4));
}

QString LibelleCodeP(int number)
{
    return programText(textKey(u"P", number, 5)).section(';', 0, 0);
}

QString LibelleCodeI(int table, int code)
{
    QString text = textOfCodeI(table, code);
    const qsizetype marker = text.indexOf(";X");
    return marker < 0 ? text : text.remove(marker, 2);
}

TextAndValue LibelleCodeIValeur(int table, int code)
{
    const QString text = textOfCodeI(table, code);
    const qsizetype marker = text.indexOf(";Q");
    if (marker < 0)
        return {text};
    return {text.left(marker), text.mid(marker + 2).section(';', 0, 0).toInt()};
}

QString DonneTexte(int number, const QString& fallback)
{
    const QString text = programText(textKey(u"L", number, 5));
    return text.isEmpty() ? fallback : text;
}

} // namespace ravo
