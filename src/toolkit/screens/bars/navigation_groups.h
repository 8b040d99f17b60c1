// The groups of shortcuts of the navigation bar, and the user's own copy of them in his settings.
#pragma once

#include <QString>

#include <vector>

class QSettings;

namespace ravo {

struct NavigationItem {
    QString name;
    QString icon;
    int command = 0; // a right code: the command times 100
    QString path;    // not empty for a shortcut to a file

    bool operator==(const NavigationItem&) const = default;
};

struct NavigationGroup {
    QString name;
    bool largeIcons = false;
    std::vector<NavigationItem> items;

    bool operator==(const NavigationGroup&) const = default;
};

using NavigationGroups = std::vector<NavigationGroup>;

// A ";" would shift the other parts of an item when it is read back.
bool isValidNavigationName(const QString& name);

// None when the user has never changed the bar.
NavigationGroups readNavigationGroups(QSettings& settings);
void writeNavigationGroups(QSettings& settings, const NavigationGroups& groups);

} // namespace ravo
