#include "core/runtime/latin1.h"

#include <map>

namespace ravo {

QString enLatin1(const QString& texte, QChar inconnu)
{
    static const std::map<QChar, const char*> others = {
        {u'œ', "oe"}, {u'Œ', "OE"}, {u'Ÿ', "Y"}, {u'’', "'"},   {u'‘', "'"},  {u'“', "\""},
        {u'”', "\""}, {u'–', "-"},  {u'—', "-"}, {u'€', "EUR"}, {u'…', "..."}};
    QString latin;
    for (const QChar c : texte) {
        const auto other = others.find(c);
        if (other != others.end())
            latin += QLatin1String(other->second);
        else
            latin += c.unicode() <= 0xFF && c.isPrint() ? c : inconnu;
    }
    return latin;
}

} // namespace ravo
