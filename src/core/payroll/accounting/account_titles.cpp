#include "core/payroll/accounting/account_titles.h"

#include "core/datamodel/records/F_CPG.h"
#include "core/runtime/text_forms.h"

namespace ravo {

namespace {

constexpr int largeur = decltype(F_CPG::CG_IntituleAbrege)::capacity;

// "retraite" within 5 characters is "retr.": it ends with a consonant. Empty when too little is
// left.
QString abbreviation(const QString& word, qsizetype width)
{
    constexpr int shortest = 3;
    QString start = word.left(width - 1);
    while (!start.isEmpty() && QStringView(u"AEIOUY'").contains(foldCharacter(start.back())))
        start.chop(1);
    return start.size() < shortest ? QString() : start + '.';
}

} // namespace

QString intituleAbrege(const QString& intitule)
{
    const QString whole = intitule.trimmed();
    if (whole.size() <= largeur)
        return whole;
    QStringList words;
    qsizetype used = 0; // with the blank after each
    for (const QString& word : whole.split(u' ', Qt::SkipEmptyParts)) {
        if (used + word.size() > largeur) {
            words << abbreviation(word, largeur - used);
            break;
        }
        words << word;
        used += word.size() + 1;
    }
    const auto links = [](const QString& word) { // "de", "à", "aux"
        constexpr int longest = 3;
        return word.isEmpty() || (word.size() <= longest && word.front().isLower());
    };
    while (words.size() > 1 && links(words.back()))
        words.removeLast();
    QString title = words.join(u' ').trimmed();
    if (title.endsWith(u','))
        title.chop(1);
    return title.isEmpty() ? whole.left(largeur) : title;
}

} // namespace ravo
