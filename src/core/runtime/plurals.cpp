#include "core/runtime/plurals.h"

#include <QRegularExpression>

#include <optional>

namespace ravo {

QString accordeEnNombre(const QString& texte)
{
    // A number may have thousands apart, and decimals: 1,50 is singular.
    static const QRegularExpression parts(
        "(\\d+(?:[\\s\\x{a0}\\x{202f}]\\d{3})*)(?:,\\d+)?|\\(s\\)");
    QString accorde;
    qsizetype done = 0;
    std::optional<bool> several;
    for (const QRegularExpressionMatch& part : parts.globalMatch(texte)) {
        if (part.hasCaptured(1)) {
            const QString digits = part.captured(1);
            several = digits.size() > 1 || digits > "1";
            continue;
        }
        if (!several)
            continue;
        accorde += texte.mid(done, part.capturedStart() - done) + (*several ? "s" : "");
        done = part.capturedEnd();
    }
    return accorde + texte.mid(done);
}

QString enPhrase(const QString& texte)
{
    constexpr QStringView ends = u".?!:…";
    const bool stays = texte.isEmpty() || texte.contains(u'\n') || ends.contains(texte.back());
    return stays ? texte : texte + u'.';
}

} // namespace ravo
