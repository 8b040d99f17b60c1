// The choices of an enumeration, as combos, radio groups and grid cells offer them.
#pragma once

#include "core/forms/screen_description.h"

#include <QIcon>

#include <vector>

namespace ravo {

struct Choice {
    int value; // 0 for the code A, whatever codes the table skips
    QString text;

    bool operator==(const Choice&) const = default;
};

// The codes of a table that are not hidden, in order.
std::vector<Choice> choicesOf(int table);

// The picture of a value: the icon of that rank in the attribute Icones.
QIcon choiceIcon(const ScreenItem& item, int value);

// A text as a button or a menu must get it to show its "&".
QString withoutMnemonic(QString text);

} // namespace ravo
