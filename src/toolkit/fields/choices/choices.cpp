#include "toolkit/fields/choices/choices.h"

#include "core/runtime/choice_tables.h"
#include "toolkit/windows/icons.h"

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
