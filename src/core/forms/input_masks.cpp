#include "core/forms/input_masks.h"

#include <array>

namespace ravo {
namespace {

constexpr int maxFormLength = 25;

// Marks an unused position in the codes of older files: valid there, but never typed.
constexpr QChar placeholder = char16_t(178);

std::array<MasqueSaisie, 10> maskSlots;

bool isSlot(int slot)
{
    return slot >= 1 && slot <= int(maskSlots.size());
}

bool isDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

bool isLetter(QChar c)
{
    return (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z');
}

bool isFree(QChar position)
{
    return QStringView(u"BFM").contains(position);
}

bool isLiteral(QChar position)
{
    return !isFree(position) && !QStringView(u"ATEL").contains(position);
}

QChar fillOf(const MasqueSaisie& mask, QChar position, bool maximum)
{
    switch (position.unicode()) {
    case u'A':
    case u'T':
        return maximum ? u'Z' : mask.remplissageA;
    case u'E':
        return maximum ? u'9' : mask.remplissageE;
    case u'L':
        return maximum ? u'Z' : mask.remplissageL;
    default:
        return isFree(position) ? u'?' : position;
    }
}

bool fits(const MasqueSaisie& mask, QChar position, QChar c)
{
    const bool letterOrBlank = isLetter(c) || c == u' ' || c == placeholder;
    switch (position.unicode()) {
    case u'A':
        return letterOrBlank || isDigit(c) || c == mask.remplissageA;
    case u'T':
        return letterOrBlank || isDigit(c) || c == u'_' || c == mask.remplissageA;
    case u'E':
        return isDigit(c) || c == mask.remplissageE;
    case u'L':
        return letterOrBlank || c == mask.remplissageL;
    default:
        return c == position;
    }
}

bool mayBeTyped(const MasqueSaisie& mask, QChar position, QChar c)
{
    if (c == placeholder)
        return false;
    return isFree(position) || fits(mask, position, c) || (c == u'_' && position != u'E') ||
           (position == u'T' && (c == u'+' || c == u'-'));
}

} // namespace

QString MasqueSaisie::complete(QString text, bool maximum, int maxLength) const
{
    if (cadreADroite && !text.isEmpty() && text.size() < forme.size()) {
        const QChar run = forme[text.size() - 1];
        qsizetype start = text.size() - 1;
        while (start > 0 && forme[start - 1] == run)
            --start;
        while (text.size() < forme.size() && forme[text.size()] == run)
            text.insert(start, fillOf(*this, run, false));
    }
    while (text.size() < forme.size())
        text += fillOf(*this, forme[text.size()], maximum);
    return text.left(maxLength);
}

bool MasqueSaisie::accepts(QStringView text) const
{
    if (text.size() > forme.size())
        return false;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (!fits(*this, forme[i], text[i]))
            return false;
    }
    return true;
}

std::optional<QString> MasqueSaisie::arrange(QStringView typed) const
{
    QString text;
    for (const QChar c : typed) {
        while (text.size() < forme.size() && isLiteral(forme[text.size()]) &&
               forme[text.size()] != c)
            text += forme[text.size()];
        if (text.size() < forme.size() && mayBeTyped(*this, forme[text.size()], c))
            text += c;
        else if (!isLiteral(c) || !forme.contains(c)) // else a literal that an edit has displaced
            return std::nullopt;
    }
    return text;
}

void MASQUE_Definit(int slot, const QString& forme, QChar remplissageA, QChar remplissageE,
                    QChar remplissageL, int justification)
{
    if (isSlot(slot))
        maskSlots[slot - 1] = {forme.left(maxFormLength), remplissageA, remplissageE, remplissageL,
                               justification == 1};
}

MasqueSaisie MASQUE_Lit(int slot)
{
    return isSlot(slot) ? maskSlots[slot - 1] : MasqueSaisie();
}

QString MASQUE_Applique(int slot, bool maximum, const QString& text, int maxLength)
{
    return isSlot(slot) ? maskSlots[slot - 1].complete(text, maximum, maxLength) : text;
}

bool MASQUE_Verifie(int slot, QStringView text)
{
    return MASQUE_Lit(slot).accepts(text);
}

} // namespace ravo
