// The program's fixed lists of choices, records "S<nnnn><letter>". Code 1 is the letter A; a table
// may skip letters. A table that is loaded in memory can have its texts changed for a company.
#pragma once

#include <QString>

#include <vector>

namespace ravo {

constexpr QChar codeLetter(int code)
{
    return QChar(char16_t(u'A' + code - 1));
}

struct CodeTable {
    struct Entry {
        int code = 0;
        QString text; // a "^" in it precedes the letter that picks the entry
        bool marked = false;
    };

    QString title;
    int width = 0; // a changed text is cut to it
    std::vector<Entry> entries;
};

// The table as it now stands, loaded or not; no entry when it does not exist.
CodeTable codeTable(int table);

// The text of a code without its "^"; empty when there is none.
QString LibelleCodeTable(int table, int code);

// The texts of the codes that are in a set of eight, whose first bit is code 1.
QString namesOfBits(unsigned char bits, int table);

// Keeps the table in memory; false when it does not exist.
bool ChargeTableCodes(int table);

// Loads the tables whose title begins with "*": all with "/CSP", none with "/NCSP".
void MES_ChargeTablesCodes();
void MES_LibereTablesCodes();

// Both act on a loaded table only.
void FixeLibelleCodeTable(int table, int code, const QString& text);
void MarqueCodeTable(int table, int code, bool marked);

} // namespace ravo
