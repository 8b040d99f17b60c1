#include "core/runtime/text_forms.h"

#include <QRegularExpression>

#include <algorithm>

namespace ravo {
namespace {

QChar capital(QChar character)
{
    static constexpr QStringView accented = u"éêëèÉâäàåÄÅáªüûùÜúïîìíôöòÖóºÇçñÑÿãõýšžœæø";
    static constexpr QStringView plain = u"EEEEEAAAAAAAAUUUUUIIIIOOOOOOCCNNYAOYSZŒÆØ";
    static_assert(accented.size() == plain.size());
    if (character.unicode() < 128)
        return character.toUpper();
    const qsizetype index = accented.indexOf(character);
    return index < 0 ? character : plain[index];
}

QChar small(QChar character)
{
    return character.unicode() < 128 ? character.toLower() : character;
}

} // namespace

QString ConvertitCasse(QStringView source, Casse mode)
{
    QString text = source.toString();
    const int number = int(mode);
    if (mode == Casse::MajusculesAccentuees)
        return text.toUpper();
    const auto letters = Casse(number > 10 ? number - 10 : number);
    if (text.isEmpty() || letters < Casse::Majuscules || letters > Casse::Initiale)
        return text;
    std::ranges::transform(source, text.begin(), letters == Casse::Majuscules ? capital : small);
    if (letters == Casse::Initiale)
        text[0] = capital(source[0]);
    return number > 10 ? text.replace('\'', ' ') : text;
}

QChar foldCharacter(QChar character)
{
    if (character.unicode() >= 128 && character.decompositionTag() == QChar::Canonical)
        character = character.decomposition().front();
    return character == u'µ' ? character : character.toUpper();
}

QString foldText(QStringView text)
{
    QString folded(text.size(), Qt::Uninitialized);
    std::ranges::transform(text, folded.begin(), foldCharacter);
    return folded;
}

bool isBlank(QStringView text)
{
    return std::ranges::all_of(text, [](QChar character) { return character == ' '; });
}

QString trimmedRight(QStringView text)
{
    while (text.endsWith(' '))
        text.chop(1);
    return text.toString();
}

QString fixedWidth(QStringView text, int width)
{
    return text.toString().leftJustified(width, ' ', true);
}

QString avecEspacesInsecables(QString text)
{
    static const QRegularExpression gap("(?<=«) | (?=[;:?!»%€])|(?<=[0-9]) (?=[0-9]{3}(?![0-9]))");
    return text.replace(gap, QString(QChar::Nbsp));
}

QString zeroPadded(long long number, int digits)
{
    return QString("%1").arg(number, digits, 10, QChar('0'));
}

} // namespace ravo
