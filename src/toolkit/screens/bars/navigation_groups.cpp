#include "toolkit/screens/bars/navigation_groups.h"

#include <QSettings>

namespace ravo {
namespace {

const QString nameKey = "/Nom du groupe";
const QString iconSizeKey = "/Type d'icone";

QString section(std::size_t group)
{
    return "Groupe Outlook N°" + QString::number(group + 1);
}

QString itemKey(std::size_t group, std::size_t item)
{
    return section(group) + "/Item N°" + QString::number(item + 1);
}

NavigationItem parseItem(const QString& text)
{
    const QStringList parts = text.split(';');
    if (parts[0].compare("F", Qt::CaseInsensitive) == 0)
        return {parts.value(1), parts.value(2), parts.value(3).toInt()};
    return {.name = parts.value(1), .path = text.section(';', 2)};
}

QString textOf(const NavigationItem& item)
{
    if (item.path.isEmpty())
        return "F;" + item.name + ';' + item.icon + ';' + QString::number(item.command);
    return "R;" + item.name + ';' + item.path;
}

} // namespace

bool isValidNavigationName(const QString& name)
{
    return !name.trimmed().isEmpty() && !name.contains(';');
}

NavigationGroups readNavigationGroups(QSettings& settings)
{
    NavigationGroups groups;
    for (std::size_t number = 0;; ++number) {
        NavigationGroup group{settings.value(section(number) + nameKey).toString(),
                              settings.value(section(number) + iconSizeKey).toString() == "G"};
        if (group.name.isEmpty())
            return groups;
        while (settings.contains(itemKey(number, group.items.size())))
            group.items.push_back(
                parseItem(settings.value(itemKey(number, group.items.size())).toString()));
        groups.push_back(std::move(group));
    }
}

void writeNavigationGroups(QSettings& settings, const NavigationGroups& groups)
{
    for (std::size_t number = 0; settings.contains(section(number) + nameKey); ++number)
        settings.remove(section(number));
    for (std::size_t number = 0; number < groups.size(); ++number) {
        const NavigationGroup& group = groups[number];
        settings.setValue(section(number) + nameKey, group.name);
        settings.setValue(section(number) + iconSizeKey, group.largeIcons ? "G" : "P");
        for (std::size_t item = 0; item < group.items.size(); ++item)
            settings.setValue(itemKey(number, item), textOf(group.items[item]));
    }
}

} // namespace ravo
