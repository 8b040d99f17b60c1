#include "toolkit/fields/grids/grid_view.h"

#include "toolkit/fields/lists/list_view.h"
#include "toolkit/windows/look/colours.h"

#include <QHeaderView>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>

#include <algorithm>

namespace ravo {
namespace {

constexpr int rowPadding = 10;
constexpr int arrowWidth = 14;
constexpr int iconSide = 16;
constexpr int widestHint = 1000;
constexpr int narrowestHint = 200;
constexpr int fewestRows = 3;
constexpr int roomForLongText = 120;

// Titles that line up with the values under them.
class Titles : public QHeaderView {
public:
    explicit Titles(Qt::Orientation orientation) : QHeaderView(orientation)
    {
        setSectionsClickable(true);
        setSectionResizeMode(Fixed);
        setMinimumSectionSize(1);
    }

protected:
    QSize sectionSizeFromContents(int section) const override
    {
        return QHeaderView::sectionSizeFromContents(section) + QSize(GridView::cellPadding, 0);
    }

    void paintSection(QPainter* painter, const QRect& area, int section) const override
    {
        QStyleOptionHeader title;
        initStyleOption(&title);
        initStyleOptionForIndex(&title, section);
        title.rect = area;
        style()->drawControl(QStyle::CE_HeaderSection, &title, painter, this);

        QFont bold = font();
        bold.setWeight(QFont::DemiBold);
        painter->setFont(bold);
        painter->setPen(Colour::quietText);
        const int padding = title.textAlignment & Qt::AlignHCenter ? 0 : GridView::cellPadding;
        const QRect room = area.adjusted(padding, 0, -padding, 0);
        QStringList lines = title.text.split(u'\n');
        for (QString& line : lines)
            line = painter->fontMetrics().elidedText(line, Qt::ElideRight, room.width());
        painter->drawText(room, title.textAlignment, lines.join(u'\n'));
    }
};

} // namespace

class GridView::Model : public QAbstractTableModel {
public:
    explicit Model(GridView& view) : QAbstractTableModel(&view), view_(view) {}

    using QAbstractTableModel::beginResetModel;
    using QAbstractTableModel::endResetModel;

    int rowCount(const QModelIndex&) const override { return view_.rowCount(); }
    int columnCount(const QModelIndex&) const override { return view_.columnCount(); }

    QVariant data(const QModelIndex& index, int role) const override
    {
        if (!index.isValid())
            return {};
        const GridCell& cell = view_.cell({index.row() + 1, index.column() + 1});
        if (role == Qt::CheckStateRole && cell.checked)
            return *cell.checked ? Qt::Checked : Qt::Unchecked;
        if (role == Qt::ToolTipRole && !cell.tip.isEmpty())
            return cell.tip;
        const bool cut = role == Qt::ToolTipRole &&
                         view_.fontMetrics().horizontalAdvance(cell.text) + 2 * cellPadding >
                             view_.columnWidth(index.column());
        return role == Qt::DisplayRole || cut ? cell.text : QVariant();
    }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (orientation == Qt::Vertical)
            return role == Qt::DisplayRole ? view_.rowTitles_.value(section) : QVariant();
        if (section < 0 || section >= view_.columnCount())
            return {};
        if (role == Qt::TextAlignmentRole)
            return int(view_.columns_[section].alignment | Qt::AlignVCenter);
        return role == Qt::DisplayRole ? view_.columns_[section].title : QVariant();
    }

private:
    const GridView& view_;
};

class GridView::Painter : public QStyledItemDelegate {
public:
    explicit Painter(GridView& view) : QStyledItemDelegate(&view), view_(view) {}

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override
    {
        const Cellule place{index.row() + 1, index.column() + 1};
        const GridCell& cell = view_.cell(place);
        const GridColumn& column = view_.columns_[index.column()];
        if (cell.background == QColor(Qt::transparent))
            return; // there is no such cell
        const bool framed = place == view_.cursor_ && !view_.wholeRow_ && view_.hasFocus();

        painter->save();
        paintBackground(*painter, option.rect, place, framed);
        QRect room = option.rect.adjusted(cellPadding, 0, -cellPadding, 0);
        if (framed && column.offersChoices && !column.readOnly && !cell.shaded)
            paintArrow(*painter, room);
        if (cell.checked)
            paintCheck(*painter, option.rect, *cell.checked, !column.readOnly);
        else if (!cell.icon.isNull())
            cell.icon.paint(painter, centred(option.rect));
        else
            paintText(*painter, room, cell, column);
        if (framed) {
            painter->setPen(QPen(Colour::accent, 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
            painter->drawRect(QRectF(option.rect).adjusted(1, 1, -1, -1));
        }
        painter->restore();
    }

private:
    static QRect centred(const QRect& area)
    {
        return QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, {iconSide, iconSide}, area);
    }

    void paintBackground(QPainter& painter, const QRect& area, Cellule place, bool framed) const
    {
        const GridCell& cell = view_.cell(place);
        const bool readOnly = cell.shaded || view_.columns_[place.colonne - 1].readOnly;
        const QColor usual = readOnly ? Colour::window : Colour::card;
        painter.fillRect(area, cell.background.isValid() ? cell.background : usual);
        if (cell.shaded)
            painter.fillRect(area, QBrush(Colour::rule, Qt::BDiagPattern));
        // A tint rather than a fill, so that the colours given by the screen stay readable; none
        // where they are explained beside the grid.
        const bool explained = view_.coloursExplained_ && cell.background.isValid();
        if (place.ligne == view_.cursor_.ligne && !framed && !explained) {
            QColor tint = Colour::accent;
            tint.setAlpha(view_.wholeRow_ && view_.hasFocus() ? 56 : 26);
            painter.fillRect(area, tint);
        }
        painter.setPen(Colour::rule);
        painter.drawLine(area.bottomLeft(), area.bottomRight());
        painter.setPen(place.colonne == view_.frozen_ ? Colour::outline : Colour::rule);
        painter.drawLine(area.topRight(), area.bottomRight());
    }

    void paintText(QPainter& painter, const QRect& room, const GridCell& cell,
                   const GridColumn& column) const
    {
        QFont font = view_.font();
        font.setBold(cell.bold);
        painter.setFont(font);
        const QColor usual = view_.isEnabled() ? Colour::text : Colour::disabledText;
        painter.setPen(cell.foreground.isValid() ? cell.foreground : usual);
        painter.drawText(room, column.alignment | Qt::AlignVCenter | Qt::TextSingleLine,
                         painter.fontMetrics().elidedText(cell.text, Qt::ElideRight, room.width()));
    }

    void paintCheck(QPainter& painter, const QRect& area, bool checked, bool enabled) const
    {
        QStyleOptionButton box;
        box.initFrom(&view_);
        box.rect = centred(area);
        box.state = checked ? QStyle::State_On : QStyle::State_Off;
        box.state.setFlag(QStyle::State_Enabled, enabled);
        view_.style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &box, &painter, &view_);
    }

    // Takes its place out of `room`.
    void paintArrow(QPainter& painter, QRect& room) const
    {
        QStyleOption arrow;
        arrow.initFrom(&view_);
        room.setRight(room.right() - arrowWidth + cellPadding / 2);
        arrow.rect = QRect(room.right() + 1, room.top(), arrowWidth, room.height());
        view_.style()->drawPrimitive(QStyle::PE_IndicatorArrowDown, &arrow, &painter, &view_);
    }

    const GridView& view_;
};

GridView::GridView() : model_(new Model(*this)), columnBar_(new QScrollBar(Qt::Horizontal, this))
{
    setModel(model_);
    setItemDelegate(new Painter(*this));
    setEditTriggers(NoEditTriggers);
    setSelectionMode(NoSelection);
    setTabKeyNavigation(false);
    setAutoScroll(false);
    setCornerButtonEnabled(false);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setShowGrid(false);
    setHorizontalHeader(new Titles(Qt::Horizontal));
    setVerticalHeader(new Titles(Qt::Vertical));
    verticalHeader()->setDefaultAlignment(Qt::AlignCenter);
    verticalHeader()->setMinimumSectionSize(fontMetrics().height());
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + rowPadding);
    verticalHeader()->hide();
    columnBar_->hide();
    connect(columnBar_, &QScrollBar::valueChanged, this, [this] { layOutColumns(); });
}

void GridView::setColumns(std::vector<GridColumn> columns)
{
    model_->beginResetModel();
    columns_ = std::move(columns);
    for (GridRow& row : rows_)
        row.resize(columns_.size());
    model_->endResetModel();
    layOutColumns();
    updateGeometry();
}

void GridView::setRows(std::vector<GridRow> rows)
{
    const int top = verticalScrollBar()->value();
    model_->beginResetModel();
    rows_ = std::move(rows);
    for (GridRow& row : rows_)
        row.resize(columns_.size());
    model_->endResetModel();
    layOutColumns();
    updateGeometries();
    verticalScrollBar()->setValue(top);
}

void GridView::setRowTitles(const QStringList& titles)
{
    rowTitles_ = titles;
    verticalHeader()->show();
}

void GridView::freezeColumns(int count)
{
    frozen_ = std::max(count, 0);
    layOutColumns();
    viewport()->update();
}

int GridView::rowsInView() const
{
    return std::max(viewport()->height() / verticalHeader()->defaultSectionSize(), 1);
}

bool GridView::contains(Cellule place) const
{
    return place.ligne >= 1 && place.ligne <= rowCount() && place.colonne >= 1 &&
           place.colonne <= columnCount();
}

void GridView::setCell(Cellule place, GridCell cell)
{
    if (!contains(place))
        return;
    rows_[place.ligne - 1][place.colonne - 1] = std::move(cell);
    update(indexOf(place));
}

void GridView::showCursor(Cellule place, bool wholeRow)
{
    cursor_ = place;
    wholeRow_ = wholeRow;
    selectionModel()->setCurrentIndex(indexOf(place), QItemSelectionModel::NoUpdate);
    viewport()->update();
}

void GridView::reveal(Cellule place)
{
    if (!contains(place))
        return;
    QScrollBar& rows = *verticalScrollBar();
    rows.setValue(std::clamp(rows.value(), place.ligne - rowsInView(), place.ligne - 1));
    if (const int index = place.colonne - 1; index >= frozen_ && !wholeRow_)
        columnBar_->setValue(std::clamp(columnBar_->value(), scrollToShow(index), index - frozen_));
}

QRect GridView::cellRect(Cellule place) const
{
    return visualRect(indexOf(place));
}

Cellule GridView::cellAt(QPoint point) const
{
    const QModelIndex index = indexAt(point);
    return {index.row() + 1, index.column() + 1};
}

QModelIndex GridView::indexOf(Cellule place) const
{
    return model_->index(place.ligne - 1, place.colonne - 1);
}

int GridView::widthOf(int firstIndex, int endIndex) const
{
    int width = 0;
    for (int index = firstIndex; index < std::min(endIndex, columnCount()); ++index)
        width += columns_[index].width;
    return width;
}

// The fewest columns to scroll past for this one to be whole.
int GridView::scrollToShow(int columnIndex) const
{
    const int room = viewport()->width() - widthOf(0, frozen_);
    int first = frozen_;
    while (first < columnIndex && widthOf(first, columnIndex + 1) > room)
        ++first;
    return first - frozen_;
}

void GridView::layOutColumns()
{
    {
        const QSignalBlocker laidOutHere(columnBar_);
        columnBar_->setRange(0, scrollToShow(columnCount() - 1));
        columnBar_->setPageStep(std::max(columnCount() - frozen_ - columnBar_->maximum(), 1));
    }
    // Later: shown while its layout is resizing this view, the bar would get no height.
    const auto showBar = [bar = columnBar_] { bar->setVisible(bar->maximum() > 0); };
    QMetaObject::invokeMethod(columnBar_, showBar, Qt::QueuedConnection);

    const int firstScrolled = frozen_ + columnBar_->value();
    const auto shown = [&](int index) { return index < frozen_ || index >= firstScrolled; };

    // The room that is left goes to the columns of text, or else to all.
    std::vector<int> takers, all;
    for (int index = 0; index < columnCount(); ++index) {
        setColumnHidden(index, !shown(index));
        setColumnWidth(index, columns_[index].width);
        if (shown(index))
            all.push_back(index);
        if (shown(index) && columns_[index].stretches && columnBar_->maximum() == 0)
            takers.push_back(index);
    }
    if (takers.empty())
        takers = all;
    int spare = viewport()->width() - widthOf(0, frozen_) - widthOf(firstScrolled, columnCount());
    if (columnBar_->maximum() > 0)
        std::erase_if(takers, [&](int index) { return index < frozen_; });
    for (int left = int(takers.size()); const int index : takers) {
        const int share = std::max(spare, 0) / left--;
        setColumnWidth(index, columns_[index].width + share);
        spare -= share;
    }
    if (moved)
        moved();
}

int GridView::heightFor(int rows) const
{
    const int header = horizontalHeader()->isHidden() ? 0 : horizontalHeader()->sizeHint().height();
    return header + rows * verticalHeader()->defaultSectionSize() + 2 * frameWidth();
}

QSize GridView::sizeHint() const
{
    const int titles = verticalHeader()->isHidden() ? 0 : verticalHeader()->sizeHint().width();
    const int width = titles + widthOf(0, columnCount()) + verticalScrollBar()->sizeHint().width() +
                      2 * frameWidth();
    const auto longTexts = int(std::ranges::count(columns_, true, &GridColumn::stretches));
    return {std::min(width + longTexts * roomForLongText, widestHint), heightFor(rowsWanted_)};
}

QSize GridView::minimumSizeHint() const
{
    return {std::min(sizeHint().width(), narrowestHint),
            heightFor(std::min(rowsWanted_, fewestRows))};
}

void GridView::paintEvent(QPaintEvent* event)
{
    QTableView::paintEvent(event);
    if (rows_.empty())
        paintEmptyText(*this, emptyText_);
}

void GridView::resizeEvent(QResizeEvent* event)
{
    QTableView::resizeEvent(event);
    layOutColumns();
}

void GridView::scrollContentsBy(int dx, int dy)
{
    QTableView::scrollContentsBy(dx, dy);
    if (moved)
        moved();
}

void GridView::focusInEvent(QFocusEvent* event)
{
    QAbstractScrollArea::focusInEvent(event); // an item view would choose a current cell
    viewport()->update();
}

void GridView::focusOutEvent(QFocusEvent* event)
{
    QTableView::focusOutEvent(event);
    viewport()->update();
}

} // namespace ravo
