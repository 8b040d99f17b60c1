#include "ui/fields/choices/choices.h"

#include "runtime/code_tables.h"
#include "ui/windows/icons.h"

namespace ravo {

std::vector<Choice> choicesOf(int table)
{
    std::vector<Choice> choices;
    for (const CodeTable::Entry& entry : codeTable(table).entries) {
        if (!entry.marked)
            choices.push_back({entry.code - 1, LibelleCodeTable(table, entry.code).trimmed()});
    }
    return choices;
}

QIcon choiceIcon(const ScreenItem& item, int value)
{
    const QString name = item.attribute("Icones").split(u';').value(value);
    return name.isEmpty() ? QIcon() : icon(name);
}

QString withoutMnemonic(QString text)
{
    return text.replace(u'&', "&&");
}

} // namespace ravo
