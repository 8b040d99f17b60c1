#include "core/runtime/choice_tables.h"

#include "core/platform/switches.h"
#include "core/runtime/texts.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int maxEntryLength = 50;
constexpr int letterPosition = 5;

std::map<int, CodeTable> loaded;

QString tableKey(int table)
{
    return textKey(u"S", table, 4);
}

CodeTable readTable(int number)
{
    CodeTable table{tableKey(number)};
    for (const auto& [key, whole] : programTextsWithPrefix(tableKey(number))) {
        const QString text = whole.left(maxEntryLength);
        const QChar letter = key[letterPosition];
        if (letter == ' ') {
            table.title = text.startsWith('*') ? text.mid(1) : text;
            table.width = int(text.section(';', -1).size());
        } else if (letter >= 'A' && letter <= 'Z') {
            table.entries.push_back({letter.unicode() - u'A' + 1, text});
            table.width = std::max(table.width, int(text.size()));
        }
    }
    return table;
}

CodeTable::Entry* loadedEntry(int table, int code)
{
    const auto found = loaded.find(table);
    if (found == loaded.end())
        return nullptr;
    auto& entries = found->second.entries;
    const auto entry = std::ranges::find(entries, code, &CodeTable::Entry::code);
    return entry == entries.end() ? nullptr : &*entry;
}

} // namespace

CodeTable codeTable(int table)
{
    const auto found = loaded.find(table);
    return found == loaded.end() ? readTable(table) : found->second;
}

QString LibelleCodeTable(int table, int code)
{
    if (code < 1 || code > 26)
        return {};
    const CodeTable::Entry* entry = loadedEntry(table, code);
    QString text = entry ? entry->text : programText(tableKey(table) + codeLetter(code));
    const qsizetype marker = text.indexOf('^');
    return marker < 0 ? text : text.remove(marker, 1);
}

QString namesOfBits(unsigned char bits, int table)
{
    QStringList names;
    for (int rank = 0; rank < 8; ++rank) {
        if (bits >> rank & 1)
            names << LibelleCodeTable(table, rank + 1).trimmed();
    }
    return names.join(", ");
}

bool ChargeTableCodes(int table)
{
    if (programTextsWithPrefix(tableKey(table)).empty())
        return false;
    loaded[table] = readTable(table);
    return true;
}

void MES_ChargeTablesCodes()
{
    loaded.clear();
    if (ParametrePresent(u"/NCSP", Qt::CaseInsensitive))
        return;
    const bool all = ParametrePresent(u"/CSP", Qt::CaseInsensitive);
    for (const auto& [key, text] : programTextsWithPrefix(u"S")) {
        bool isTable = false;
        const int table = key.mid(1, 4).toInt(&isTable);
        const bool marked = key[letterPosition] == ' ' && text.startsWith('*');
        if (isTable && (all || marked) && !loaded.contains(table))
            ChargeTableCodes(table);
    }
}

void MES_LibereTablesCodes()
{
    loaded.clear();
}

void FixeLibelleCodeTable(int table, int code, const QString& text)
{
    if (CodeTable::Entry* entry = loadedEntry(table, code))
        entry->text = text.left(loaded[table].width);
}

void MarqueCodeTable(int table, int code, bool marked)
{
    if (CodeTable::Entry* entry = loadedEntry(table, code))
        entry->marked = marked;
}

} // namespace ravo
