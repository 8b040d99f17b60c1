#include "app/shell/commands/navigation_defaults.h"

#include "app/shell/commands/dispatcher.h"
#include "core/session/commands.h"
#include "core/session/function_list.h"
#include "toolkit/screens/bars/menu_catalogue.h"

#include <map>

namespace ravo {
namespace {

constexpr int lastOrder = 9999;

std::vector<NavigationItem> itemsOf(int group)
{
    std::multimap<int, NavigationItem> byOrder;
    for (const Fonction& function : functionList()) {
        if (!function.marker('A') || function.marker('G').value_or("").toInt() != group ||
            !findCommand(commandOfRightCode(function.number())))
            continue;
        const int order = function.marker('T').value_or("").toInt();
        byOrder.emplace(order == 0 ? lastOrder : order,
                        NavigationItem{function.marker('N').value_or(function.label()),
                                       function.marker('I').value_or(""), function.number()});
    }
    const auto items = byOrder | std::views::values;
    return {items.begin(), items.end()};
}

} // namespace

NavigationGroups PRGROOT_RemplitBarreNavigation(ListeGroupes liste)
{
    QString numbers;
    for (const KeyedText& record : programTextsWithPrefix(textKey(u"LV", int(liste), 3)))
        numbers += record.text;
    NavigationGroups groups;
    for (const int number : numberList(numbers)) {
        const QStringList fields = programText(textKey(u"GR", number, 3)).split(';');
        if (!fields[0].isEmpty())
            groups.push_back({fields[0], fields.value(1) == "G", itemsOf(number)});
    }
    return groups;
}

} // namespace ravo
