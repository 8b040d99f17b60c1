#include "core/printing/form/editing.h"

#include <cmath>
#include <numeric>

namespace ravo {

namespace {

constexpr int PageBreakHeight = 10 * TwipsPerPixel;

int lengthOf(int wanted, int least)
{
    return std::clamp(wanted, least, LongestFormLength);
}

QPoint along(Qt::Orientation axis, int length)
{
    return axis == Qt::Horizontal ? QPoint(length, 0) : QPoint(0, length);
}

QRect aligned(QRect rect, Alignment alignment, const QRect& bounds, QSize largest, QSize smallest)
{
    switch (alignment) {
    case Alignment::Left:
        return rect.translated(bounds.left() - rect.left(), 0);
    case Alignment::Right:
        return rect.translated(bounds.right() - rect.right(), 0);
    case Alignment::Top:
        return rect.translated(0, bounds.top() - rect.top());
    case Alignment::Bottom:
        return rect.translated(0, bounds.bottom() - rect.bottom());
    case Alignment::Widest:
    case Alignment::Narrowest:
        rect.setWidth((alignment == Alignment::Widest ? largest : smallest).width());
        break;
    case Alignment::Tallest:
    case Alignment::Shortest:
        rect.setHeight((alignment == Alignment::Tallest ? largest : smallest).height());
        break;
    }
    return rect;
}

void copyGroup(FormObject& object, Attributes group, const FormObject& model)
{
    switch (group) {
    case Attributes::Colours:
        object.colour = model.colour;
        object.background = model.background;
        break;
    case Attributes::Frame:
        object.border = model.border;
        object.sides = model.sides;
        break;
    case Attributes::Justification:
        object.textFlags = model.textFlags;
        // In a line these flags are its direction; a cell keeps its own.
        if (object.kind != FormKind::Line && object.marker != ColumnMarker)
            object.vertical = model.vertical;
        break;
    case Attributes::Font:
        object.font = model.font;
        object.size = model.size;
        break;
    }
}

} // namespace

void place(TObjetItem& item, QRect wanted, const FormPage& page)
{
    FormObject& object = item.object;
    if (item.is(FormKind::PageBreak))
        wanted = {0, wanted.y(), sheetWidth(page.orientation), PageBreakHeight};
    const int least = std::max(item.is(FormKind::Line) ? object.thickness : 0, TwipsPerPixel);
    object.x = lengthOf(wanted.x(), 0);
    object.y = lengthOf(wanted.y(), 0);
    object.width = lengthOf(wanted.width(), least);
    object.height = lengthOf(wanted.height(), least);
    if (!item.cells.empty())
        setCellWidth(item, int(item.cells.size()) - 1, object.width - item.cells.back().object.x);
}

void RecalculePositions(TObjetItem& column)
{
    int x = 0;
    for (TObjetItem& cell : column.cells) {
        cell.object.x = x;
        cell.object.y = 0;
        cell.object.height = column.object.height;
        x = std::min(x + cell.object.width, LongestFormLength);
    }
    if (!column.cells.empty())
        column.object.width = x;
}

void setCellWidth(TObjetItem& column, int cell, int width)
{
    column.cells[cell].object.width = lengthOf(width, TwipsPerPixel);
    RecalculePositions(column);
}

QRect boundsOf(const FormBand& band, const ObjectRanks& ranks)
{
    QRect bounds;
    for (const int rank : ranks)
        bounds |= band.objects[rank].rect();
    return bounds;
}

int snapped(int length, int step)
{
    return step > 0 ? int(std::nearbyint(double(length) / step)) * step : length;
}

void setBounds(FormBand& band, const ObjectRanks& ranks, QRect bounds, const FormPage& page)
{
    bounds.moveTo(std::max(bounds.x(), 0), std::max(bounds.y(), 0));
    const QPoint shift = bounds.topLeft() - boundsOf(band, ranks).topLeft();
    for (const int rank : ranks) {
        TObjetItem& item = band.objects[rank];
        place(item, ranks.size() == 1 ? bounds : item.rect().translated(shift), page);
    }
}

void Aligne(FormBand& band, const ObjectRanks& ranks, Alignment alignment, const FormPage& page)
{
    const QRect bounds = boundsOf(band, ranks);
    QSize largest(0, 0), smallest = bounds.size();
    for (const int rank : ranks) {
        largest = largest.expandedTo(band.objects[rank].rect().size());
        smallest = smallest.boundedTo(band.objects[rank].rect().size());
    }
    for (const int rank : ranks) {
        TObjetItem& item = band.objects[rank];
        place(item, aligned(item.rect(), alignment, bounds, largest, smallest), page);
    }
}

void Centre(FormBand& band, const ObjectRanks& ranks, Qt::Orientation axis, const FormPage& page)
{
    const int left = twipsOfTenths(page.margins[FormObject::LeftSide]);
    const int room =
        sheetWidth(page.orientation) - left - twipsOfTenths(page.margins[FormObject::RightSide]);
    for (const int rank : ranks) {
        QRect rect = band.objects[rank].rect();
        if (axis == Qt::Horizontal)
            rect.moveLeft(left + (room - rect.width()) / 2);
        else
            rect.moveTop((band.height - rect.height()) / 2);
        place(band.objects[rank], rect, page);
    }
}

void InsereEspace(FormBand& band, Qt::Orientation axis, int from, int amount, const FormPage& page)
{
    for (TObjetItem& item : band.objects) {
        if ((axis == Qt::Horizontal ? item.object.x : item.object.y) >= from)
            place(item, item.rect().translated(along(axis, amount)), page);
    }
}

std::vector<TObjetItem> repetitions(const std::vector<TObjetItem>& items, Qt::Orientation axis,
                                    int spacing, int count)
{
    std::vector<TObjetItem> copies;
    for (int rank = 1; rank <= count; ++rank) {
        for (TObjetItem copy : items) {
            FormObject& object = copy.object;
            int& start = axis == Qt::Horizontal ? object.x : object.y;
            start += rank * ((axis == Qt::Horizontal ? object.width : object.height) + spacing);
            if (!copy.is(FormKind::PageBreak) && start <= LongestFormLength)
                copies.push_back(std::move(copy));
        }
    }
    return copies;
}

void AppliqueAttributs(TObjetItem& item, Attributes group, const FormObject& model)
{
    copyGroup(item.object, group, model);
    for (TObjetItem& cell : item.cells)
        copyGroup(cell.object, group, model);
}

ObjectRanks moveRows(std::vector<TObjetItem>& rows, const ObjectRanks& ranks, int target)
{
    if (ranks.empty())
        return {};
    const int count = int(ranks.size());
    const int first = std::clamp(target < ranks.back() ? target : target - count + 1, 0,
                                 int(rows.size()) - count);
    std::vector<TObjetItem> block;
    for (const int rank : ranks) {
        const auto row = rows.begin() + rank - std::ssize(block);
        block.push_back(std::move(*row));
        rows.erase(row);
    }
    rows.insert(rows.begin() + first, block.begin(), block.end());
    ObjectRanks moved(count);
    std::iota(moved.begin(), moved.end(), first);
    return moved;
}

} // namespace ravo
