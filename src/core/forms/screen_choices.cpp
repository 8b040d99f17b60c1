#include "core/forms/screen_choices.h"

#include "core/forms/screen_reader.h"
#include "core/runtime/text_forms.h"

namespace ravo {
namespace {

struct Shown {
    QHash<QString, int> tables;
    QHash<QString, QStringList> labels;
};

void addFields(const ScreenItem& item, Shown& shown)
{
    auto& tables = shown.tables;
    const DescripteurChamp& champ = item.champ;
    const QString name = champ.NomDonnee.section('.', 1);
    const int table = champ.TypeChamp == FieldKind::Boolean       ? tableOuiNon
                      : champ.TypeChamp == FieldKind::Enumeration ? champ.CodeMulti
                                                                  : 0;
    if (!name.isEmpty() && table != 0 && tables.value(name, table) != table)
        tables[name] = 0;
    else if (!name.isEmpty() && table != 0)
        tables[name] = table;
    if (!name.isEmpty() && !item.text.isEmpty())
        shown.labels[name] << foldText(item.text);
    for (const ScreenItem& child : item.children)
        addFields(child, shown);
}

const Shown& shownFields()
{
    static const Shown shown = [] {
        Shown all;
        for (const int numero : screenFiles().uniqueKeys())
            addFields(readScreen(numero).root, all);
        return all;
    }();
    return shown;
}

} // namespace

int tableDuChamp(const QString& champ)
{
    return shownFields().tables.value(champ);
}

QStringList libellesDuChamp(const QString& champ)
{
    return shownFields().labels.value(champ);
}

} // namespace ravo
