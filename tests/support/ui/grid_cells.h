// Typing in the cells of a grid, as a user does.
#pragma once

#include "support/ui/scenario.h"
#include "toolkit/fields/grids/grid_field.h"

namespace ravo::test {

inline GridView& gridInSight(Scenario& user)
{
    const auto& fields = user.screen().fields();
    const auto grid = std::ranges::find_if(fields, [](const TEditChamps* field) {
        return dynamic_cast<const TTableur0*>(field) && field->isVisible();
    });
    if (grid == fields.end())
        throw std::runtime_error("no grid here: " + user.boxText().toStdString());
    return static_cast<const TTableur0*>(*grid)->view();
}

// In the first grid in sight, of which rows and columns count from 0.
inline void fillCell(Scenario& user, int row, int column, const QString& text)
{
    const GridView& view = gridInSight(user);
    user.click(*view.viewport(), view.cellRect({row + 1, column + 1}).center());
    user.type(text);
    user.press(Qt::Key_Return);
}

// The row of that grid that has this text in a cell.
inline int rowWith(Scenario& user, const QString& text)
{
    const auto& rows = gridInSight(user).rows();
    const auto row = std::ranges::find_if(rows, [&](const GridRow& cells) {
        return std::ranges::find(cells, text, &GridCell::text) != cells.end();
    });
    if (row == rows.end())
        throw std::runtime_error("no row has " + text.toStdString());
    return int(row - rows.begin());
}

} // namespace ravo::test
