// The order, widths and colours that the user gave to the columns of a list, as his configuration
// file keeps them.
#pragma once

#include <QColor>
#include <QString>

#include <optional>
#include <vector>

namespace ravo {

struct ColumnLayout {
    int place = 0; // from 0, left to right
    int width = 0;
    QColor colour = {};
    QString property = {};
};

struct ListLayout {
    bool parametree = false;           // the columns are optional ones, named by `property`
    std::vector<ColumnLayout> columns; // in the order of their creation
};

// Nothing when the section is missing or damaged.
std::optional<ListLayout> LitDisposition(const QString& section);
void EcritDisposition(const QString& section, const ListLayout& layout);

} // namespace ravo
