#include "core/forms/key_texts.h"

#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int echap = 27;
constexpr int maxKeyNameLength = 4;

struct Pair {
    bool ofCharacter; // else of a scan code
    int code;
    QString value;
};

// The "<code>=<value>;" pairs of a family of texts, in key order.
std::vector<Pair> pairsOf(QStringView family)
{
    std::vector<Pair> pairs;
    for (const KeyedText& record : programTextsWithPrefix(family)) {
        const bool ofCharacter = record.key.mid(family.size()).startsWith(u'C');
        for (const QString& pair : record.text.split(u';', Qt::SkipEmptyParts))
            pairs.push_back({ofCharacter, pair.section(u'=', 0, 0).toInt(), pair.section(u'=', 1)});
    }
    return pairs;
}

QKeyCombination characterKey(int caractere)
{
    switch (caractere) {
    case '\t':
        return Qt::Key_Tab;
    case '\r':
        return Qt::Key_Return;
    case echap:
        return Qt::Key_Escape;
    }
    if (caractere < ' ')
        return Qt::CTRL | Qt::Key(Qt::Key_A + caractere - 1);
    return Qt::Key(QChar(caractere).toUpper().unicode());
}

QKeyCombination scanCodeKey(int code)
{
    constexpr int f1 = 59, f10 = 68;
    if (code >= f1 && code <= f10)
        return Qt::Key(Qt::Key_F1 + code - f1);
    constexpr std::pair<int, Qt::Key> keys[] = {
        {71, Qt::Key_Home},   {72, Qt::Key_Up},    {73, Qt::Key_PageUp}, {75, Qt::Key_Left},
        {77, Qt::Key_Right},  {79, Qt::Key_End},   {80, Qt::Key_Down},   {81, Qt::Key_PageDown},
        {82, Qt::Key_Insert}, {83, Qt::Key_Delete}};
    for (const auto& [scanCode, key] : keys) {
        if (scanCode == code)
            return key;
    }
    return Qt::Key_unknown;
}

} // namespace

QString STRACCEL_NomTouche(Touche touche)
{
    const bool ofCharacter = touche.caractere != 0;
    QString name;
    for (const Pair& pair : pairsOf(u"ACCL")) {
        if (pair.ofCharacter == ofCharacter &&
            pair.code == (ofCharacter ? touche.caractere : touche.codeEtendu))
            name = pair.value.left(maxKeyNameLength);
    }
    return name;
}

QString STRACCEL_TexteBouton(int numero)
{
    return numero >= 0 && numero < 256 ? programText(textKey(u"BTN", numero, 3)) : QString();
}

Touche STRACCEL_Touche(int numero)
{
    Touche touche{.caractere = numero == 0 ? echap : 0};
    for (const Pair& pair : pairsOf(u"MESS")) {
        if (pair.code == numero)
            touche =
                pair.ofCharacter ? Touche{pair.value.toInt(), 0} : Touche{0, pair.value.toInt()};
    }
    return touche;
}

QKeyCombination keyCombination(Touche touche)
{
    return touche.caractere != 0 ? characterKey(touche.caractere) : scanCodeKey(touche.codeEtendu);
}

} // namespace ravo
