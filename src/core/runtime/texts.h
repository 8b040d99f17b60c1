// The program's texts by key: messages, labels, code tables. The program reads them from its
// message file; tools and tests get them straight from data/messages/. A missing text is empty.
#pragma once

#include <QString>

#include <map>
#include <vector>

namespace ravo {

// Keys are padded with blanks to this length, so the map has the order of the message file.
constexpr int textKeyLength = 6;
using KeyedTexts = std::map<QString, QString>;

// Until texts are installed they are those of data/messages/.
const KeyedTexts& programTexts();
void installProgramTexts(KeyedTexts texts);

// `prefix` and `number` on `digits` digits: textKey(u"C", 7, 3) is "C007".
QString textKey(QStringView prefix, int number, int digits);

// `key` need not be padded.
QString programText(QStringView key);
bool hasProgramText(QStringView key);

struct KeyedText {
    QString key;
    QString text;
};
std::vector<KeyedText> programTextsWithPrefix(QStringView prefix);

QString LibelleCodeC(int number);
QString LibelleCodeAR(int number);
QString LibelleCodeIM(int number);
QString LibelleCodeP(int number);

// `code` is 1 for the letter A.
QString LibelleCodeI(int table, int code);
struct TextAndValue {
    QString text;
    int value = 0;
};
TextAndValue LibelleCodeIValeur(int table, int code);

// Texts of the lower layers (engine, SQL, printing), by number: records "L<nnnnn>".
QString DonneTexte(int number, const QString& fallback = {});

} // namespace ravo
