#include "core/forms/character_sets.h"

#include "core/platform/code_pages.h"
#include "core/runtime/texts.h"

namespace ravo {
namespace {

constexpr int lastCode = 255;
constexpr int lastSet = 32;

} // namespace

JeuCaracteres::JeuCaracteres(QStringView definition)
{
    for (const QStringView item : definition.split(u';', Qt::SkipEmptyParts)) {
        if (item.size() == 1 && item[0].isLetter()) {
            addClass(item[0].toUpper());
            continue;
        }
        const QList<QStringView> bounds = item.split(u'.', Qt::SkipEmptyParts);
        bool firstRead = false, lastRead = false;
        const int first = bounds.value(0).toUShort(&firstRead);
        const int last = bounds.value(bounds.size() - 1).toUShort(&lastRead);
        if (firstRead && lastRead)
            add(first, last);
    }
}

bool JeuCaracteres::contains(QChar character) const
{
    const char code = toCp1252(character);
    return fromCp1252(code) == character && codes_.test(static_cast<unsigned char>(code));
}

void JeuCaracteres::addClass(QChar letter)
{
    switch (letter.unicode()) {
    case u'A':
        add('A', 'Z');
        add('a', 'z');
        break;
    case u'C':
        add('0', '9');
        break;
    case u'D':
        add(32, 47);
        add(58, 64);
        add(91, 96);
        add(123, 127);
        break;
    case u'E':
        add(128, 168);
        break;
    case u'G':
        add(169, lastCode);
        break;
    case u'M':
        for (int code = 128; code <= lastCode; ++code) {
            if (fromCp1252(char(code)).isLetter())
                codes_.set(code);
        }
        break;
    case u'T':
        add(1, lastCode);
        break;
    }
}

void JeuCaracteres::add(int first, int last)
{
    for (int code = first; code <= std::min(last, lastCode); ++code)
        codes_.set(code);
}

JeuCaracteres SUNT_JeuCaracteres(int numero)
{
    const QString definition =
        numero > 0 && numero <= lastSet ? programText(textKey(u"CAR", numero, 2)) : QString();
    return JeuCaracteres(definition.isEmpty() ? QString("T") : definition);
}

} // namespace ravo
