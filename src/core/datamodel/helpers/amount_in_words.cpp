#include "core/datamodel/helpers/amount_in_words.h"

#include "core/datamodel/company/company.h"
#include "core/runtime/amounts.h"
#include "core/runtime/text_forms.h"
#include "core/runtime/texts.h"

#include <QRegularExpression>
#include <QStringList>

#include <cmath>

namespace ravo {

namespace {

// Words 1 to 16 are those numbers, and the tens from twenty to sixty follow each other.
enum Word { Twenty = 17, Hundred = 22, Thousand = 23, Million = 24, Billion = 25 };
constexpr int labelBeforeWords = 250;
constexpr long long firstAmountTooLarge = 1'000'000'000'000;

QString word(int slot)
{
    return slot == 0 ? QString() : LibelleCodeC(labelBeforeWords + slot);
}

QString joined(QStringList words, const QString& separator)
{
    words.removeAll(QString());
    return words.join(separator);
}

QString spaced(const QStringList& words)
{
    return joined(words, " ");
}

// Below a hundred the words are hyphenated, but around "et".
QString SOMLET_Groupe2(int number)
{
    if (number <= 16)
        return word(number);
    if (number < 20)
        return joined({word(10), word(number - 10)}, "-");
    if (number >= 80)
        return joined({word(4), word(Twenty), SOMLET_Groupe2(number - 80)}, "-");
    const int tens = std::min(number / 10, 6);
    const int rest = number - tens * 10;
    return joined({word(Twenty + tens - 2), SOMLET_Groupe2(rest)}, rest % 10 == 1 ? " et " : "-");
}

QString SOMLET_Groupe3(int number)
{
    const int hundreds = number / 100;
    return spaced({word(hundreds > 1 ? hundreds : 0), word(hundreds > 0 ? Hundred : 0),
                   SOMLET_Groupe2(number % 100)});
}

// "Cent" and "vingt" take their plural before a noun, but not before "mille".
QString beforeNoun(int number)
{
    const bool plural = (number > 100 && number % 100 == 0) || number % 100 == 80;
    return SOMLET_Groupe3(number) + (plural ? "s" : "");
}

QString wholeWords(long long number)
{
    const int units = int(number % 1000);
    const int thousands = int(number / 1000 % 1000);
    const auto large = [](long long count, Word name) {
        return count == 0 ? QString()
                          : beforeNoun(int(count)) + ' ' + word(name) + (count > 1 ? "s" : "");
    };
    if (number == 0)
        return "zéro";
    return spaced({large(number / 1'000'000'000, Billion),
                   large(number / 1'000'000 % 1000, Million),
                   SOMLET_Groupe3(thousands > 1 ? thousands : 0), word(thousands ? Thousand : 0),
                   beforeNoun(units), units == 0 && thousands == 0 ? "de" : ""});
}

QString unitName(long long count, const QString& plural, const std::optional<QString>& singular)
{
    if (count != 1)
        return plural;
    return singular.value_or(plural.endsWith('s', Qt::CaseInsensitive) ? plural.chopped(1)
                                                                       : plural);
}

} // namespace

QString SOMLET_MontantEnLettres(double montant, const MontantEnLettres& options)
{
    const int scale = int(std::lround(std::pow(10, std::clamp(options.decimales, 0, 3))));
    const double scaled =
        std::isfinite(montant) ? ArrondiDecimales(0, std::abs(montant) * scale) : 0;
    const auto digits = static_cast<long long>(std::fmod(scaled, firstAmountTooLarge * scale));
    const long long whole = digits / scale;
    const int fraction = int(digits % scale);

    const QString currency = options.monnaies
                                 ? *options.monnaies
                                 : parametresPaie().PP_MonnaieTenuePaie.Intitule.text().toLower();
    QString text = wholeWords(whole) + ' ' + unitName(whole, currency, options.monnaie);
    text.replace(QRegularExpression("\\bde (?=[aeiou])", QRegularExpression::CaseInsensitiveOption),
                 "d'");
    if (fraction != 0) {
        const QString cents = options.centiemes
                                  ? *options.centiemes
                                  : parametresPaie().PP_CentiemeMonnaie.text().toLower();
        text += ' ' + beforeNoun(fraction) + ' ' + unitName(fraction, cents, options.centieme);
    }

    if (options.prefixe.isEmpty())
        text[0] = text[0].toUpper();
    text.prepend(options.prefixe);
    if (text.size() > options.longueurMaximale) {
        const int kept = options.prefixe.startsWith(',') || options.prefixe.startsWith(':') ? 1 : 0;
        text = text.left(kept) + text.right(std::max(options.longueurMaximale - kept, 0));
    }
    return text.left(options.capacite);
}

int SOMLET_PositionCoupure(QString texte, int position, Etoiles etoiles)
{
    if (etoiles == Etoiles::Autour)
        texte.prepend('*');
    if (etoiles != Etoiles::Aucune)
        texte += '*';
    if (position < 1 || position >= texte.size())
        return position;
    // A word that fills the line would leave no room for the closing star.
    const bool endsWord = texte[position] == ' ' && etoiles != Etoiles::Autour;
    const int blank = int(texte.lastIndexOf(' ', position - 1));
    return endsWord || blank < 0 ? position : blank + 1;
}

QString SOMLET_LigneCheque(const QString& texte, int largeur, int partie)
{
    const int room = std::max(largeur - 1, 0);
    const int cut = std::min(SOMLET_PositionCoupure(texte, largeur, Etoiles::Autour), largeur);
    const QString starred = '*' + ConvertitCasse(texte);
    const QString first = trimmedRight(starred.left(cut)).left(room);
    if (partie == 1)
        return first + '*';
    const QString rest = starred.mid(first.size()).trimmed();
    return rest.isEmpty() ? rest : trimmedRight(('*' + rest).left(room)) + '*';
}

} // namespace ravo
