// Toolbars and status bars as data/menus/*.bars describes them: see the README there.
#pragma once

#include <QString>

#include <map>
#include <vector>

namespace ravo {

struct EntreeOutil {
    enum Kind { Button, IconButton, Separator, Stretch, MenuCombo, CodeCombo, Edit };

    Kind kind = Button;
    int number = 0;   // the command; for a combo, its menu or its code table
    int dropDown = 0; // of a button: record "TBD<nnn>"
};

struct VoletBarreEtat {
    static constexpr int shared = -1;

    int width = shared; // in pixels, or a share of the room that is left
    int text = 0;       // record "SB<nnnn>"
    bool progress = false;
};

struct BarDefinition {
    std::vector<int> menus;
    std::vector<EntreeOutil> tools;
    std::vector<VoletBarreEtat> panes;
};

// Throws SourceError on a malformed file.
const std::map<QString, BarDefinition>& barDefinitions();

// Empty when there is none of that name.
BarDefinition barDefinition(const QString& name);

// The user's own tools for a screen, from "DEFINE_TOOLBAR<n>" of his settings, or else `standard`.
std::vector<EntreeOutil> toolsOfLayout(int layout, const std::vector<EntreeOutil>& standard);

} // namespace ravo
