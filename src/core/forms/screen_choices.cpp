#include "core/forms/screen_choices.h"

#include "core/forms/screen_reader.h"

namespace ravo {
namespace {

using Tables = QHash<QString, int>;

void addChoices(const ScreenItem& item, Tables& tables)
{
    const DescripteurChamp& champ = item.champ;
    const QString name = champ.NomDonnee.section('.', 1);
    const int table = champ.TypeChamp == FieldKind::Boolean       ? tableOuiNon
                      : champ.TypeChamp == FieldKind::Enumeration ? champ.CodeMulti
                                                                  : 0;
    if (!name.isEmpty() && table != 0 && tables.value(name, table) != table)
        tables[name] = 0;
    else if (!name.isEmpty() && table != 0)
        tables[name] = table;
    for (const ScreenItem& child : item.children)
        addChoices(child, tables);
}

} // namespace

int tableDuChamp(const QString& champ)
{
    static const Tables tables = [] {
        Tables all;
        for (const int numero : screenFiles().uniqueKeys())
            addChoices(readScreen(numero).root, all);
        return all;
    }();
    return tables.value(champ);
}

} // namespace ravo
