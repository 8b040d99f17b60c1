#include "toolkit/fields/lists/list_view.h"

#include "core/forms/field_text.h"
#include "toolkit/fields/lists/list_model.h"
#include "toolkit/windows/look/style.h"

#include <QColorDialog>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QToolTip>

#include <limits>
#include <numeric>

namespace ravo {

namespace {

constexpr int cellPadding = 8;
constexpr int rowPadding = 10;
constexpr int sortArrowWidth = 14;
constexpr int iconSize = 16;
constexpr int iconWidth = 20; // with the gap that follows
constexpr int narrowestFitted = 61;
constexpr int widestFitted = 420;
constexpr int widestHint = 900;
constexpr int shortestCut = 100; // a text is cut to no less, nor to less than its column asks for
constexpr int gaugeWidth = 120;
constexpr int rowsMeasured = 200;
constexpr int typingPause = 2000; // milliseconds after which a key starts a new search

const QColor headerColour(244, 246, 249);
const QColor ruleColour(214, 219, 226);
const QColor stripeColour(248, 248, 248);
const QColor sortTint(0, 40, 100, 8);

QFont bold(QFont font)
{
    font.setWeight(QFont::DemiBold);
    return font;
}

// Takes what is lacking from the columns, as far as each can give.
void narrow(std::vector<int>& widths, const std::vector<int>& least, int lacking)
{
    const int room =
        std::reduce(widths.begin(), widths.end()) - std::reduce(least.begin(), least.end());
    if (lacking <= 0 || room <= 0)
        return;
    for (std::size_t column = 0; column < widths.size(); ++column) {
        const int own = widths[column] - least[column];
        widths[column] -= (own * std::min(lacking, room) + room - 1) / room;
    }
}

// Rows read as one band: no frame around the current cell, and room on both sides of each text.
class CellDelegate : public QStyledItemDelegate {
public:
    CellDelegate(QObject* parent, const ListModel& model)
        : QStyledItemDelegate(parent), model_(model)
    {
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override
    {
        QStyleOptionViewItem cell = option;
        initStyleOption(&cell, index);
        const bool selected = cell.state & QStyle::State_Selected;

        painter->save();
        painter->fillRect(cell.rect, selected ? cell.palette.highlight() : cell.backgroundBrush);
        if (!selected && index.column() == model_.sortColumn())
            painter->fillRect(cell.rect, sortTint);

        QRect room = cell.rect.adjusted(cellPadding, 0, -cellPadding, 0);
        if (const QVariant gauge = index.data(ListModel::GaugeRole); gauge.isValid())
            paintGauge(*painter, room, gauge.toDouble(), cell.palette);
        const QRect picture(room.left(), room.center().y() - iconSize / 2 + 1, iconSize, iconSize);
        if (const QVariant mark = index.data(ListModel::MarkRole); mark.isValid()) {
            paintMark(*painter, picture, mark.toBool(), cell.palette);
            room.setLeft(room.left() + iconWidth);
        } else if (!cell.icon.isNull()) {
            cell.icon.paint(painter, picture);
            room.setLeft(room.left() + iconWidth);
        }
        painter->setFont(cell.font);
        painter->setPen(cell.palette.color(selected ? QPalette::HighlightedText : QPalette::Text));
        QString line = cell.text.section(QChar::LineSeparator, 0, 0);
        // The blanks before a number that is a code set its order, not its place.
        if (const QString code = line.trimmed();
            std::ranges::all_of(code, [](QChar c) { return c.isDigit(); }))
            line = code;
        painter->drawText(room, cell.displayAlignment | Qt::TextSingleLine,
                          cell.fontMetrics.elidedText(line, Qt::ElideRight, room.width()));
        painter->restore();
    }

    // The whole of a text that its column cuts.
    bool helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                   const QModelIndex& index) override
    {
        if (event->type() != QEvent::ToolTip)
            return QStyledItemDelegate::helpEvent(event, view, option, index);
        const QString text = index.data().toString();
        const bool picture =
            index.data(ListModel::MarkRole).isValid() || index.data(Qt::DecorationRole).isValid();
        const int room = option.rect.width() - 2 * cellPadding - (picture ? iconWidth : 0);
        const bool cut = text.contains(QChar::LineSeparator) ||
                         option.fontMetrics.horizontalAdvance(text) > room;
        const QString whole = text.toHtmlEscaped().replace(QChar::LineSeparator, "<br>");
        QToolTip::showText(event->globalPos(), cut ? "<p>" + whole + "</p>" : QString(), view);
        return true;
    }

private:
    static void paintMark(QPainter& painter, QRectF box, bool ticked, const QPalette& palette)
    {
        box.adjust(0.5, 0.5, -0.5, -0.5);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(ticked ? palette.color(QPalette::Highlight) : ruleColour.darker(115));
        painter.setBrush(palette.base());
        painter.drawRoundedRect(box, 3, 3);
        if (!ticked)
            return;
        painter.setPen(QPen(palette.highlight(), 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        const QPointF centre = box.center();
        painter.drawPolyline(
            QPolygonF({centre + QPointF(-4, 0), centre + QPointF(-1, 3), centre + QPointF(4, -3)}));
    }

    static void paintGauge(QPainter& painter, QRect room, double percent, const QPalette& palette)
    {
        constexpr int height = 8;
        QRectF bar(room.left(), room.center().y() - height / 2 + 1, room.width(), height);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(ruleColour);
        painter.drawRoundedRect(bar, height / 2, height / 2);
        bar.setWidth(bar.width() * std::clamp(percent, 0.0, 100.0) / 100);
        painter.setBrush(palette.color(QPalette::Highlight).darker(130));
        painter.drawRoundedRect(bar, height / 2, height / 2);
    }

    const ListModel& model_;
};

// Flat titles, aligned like the values under them.
class TMSColonne : public QHeaderView {
public:
    TMSColonne() : QHeaderView(Qt::Horizontal)
    {
        setSectionsClickable(true);
        setSectionsMovable(true);
        setMinimumSectionSize(2);
        setStretchLastSection(true);
    }

protected:
    QSize sectionSizeFromContents(int) const override
    {
        return {narrowestFitted, fontMetrics().height() + rowPadding + 4};
    }

    void paintSection(QPainter* painter, const QRect& rect, int section) const override
    {
        const auto& list = static_cast<const ListModel&>(*model());
        const auto alignment =
            Qt::Alignment(list.headerData(section, orientation(), Qt::TextAlignmentRole).toInt());
        const bool sorted = section == list.sortColumn();

        painter->fillRect(rect, headerColour);
        painter->setPen(ruleColour);
        painter->drawLine(rect.bottomLeft(), rect.bottomRight());
        if (visualIndex(section) < count() - 1)
            painter->drawLine(rect.right(), rect.top() + 7, rect.right(), rect.bottom() - 7);

        QRect room = rect.adjusted(cellPadding, 0, -cellPadding, 0);
        if (sorted)
            paintArrow(*painter, room, alignment, list.sortOrder());
        painter->setFont(bold(font()));
        painter->setPen(palette().color(QPalette::Text).lighter(sorted ? 100 : 190));
        const QString title = list.columns()[section].title;
        painter->drawText(room, alignment,
                          painter->fontMetrics().elidedText(title, Qt::ElideRight, room.width()));
    }

private:
    // On the side that the title leaves free; takes its place out of `room`.
    void paintArrow(QPainter& painter, QRect& room, Qt::Alignment title, Qt::SortOrder order) const
    {
        const bool onLeft = title & Qt::AlignRight;
        const QPointF centre(onLeft ? room.left() + 4 : room.right() - 4, room.center().y() + 1);
        const double tip = order == Qt::AscendingOrder ? -2.5 : 2.5;
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(palette().text());
        painter.drawPolygon(QPolygonF(
            {centre + QPointF(-4, -tip), centre + QPointF(4, -tip), centre + QPointF(0, tip)}));
        painter.restore();
        room.adjust(onLeft ? sortArrowWidth : 0, 0, onLeft ? 0 : -sortArrowWidth, 0);
    }
};

} // namespace

TPiedTotaux::TPiedTotaux(QTableView& view, const ListModel& model)
    : QWidget(&view), view_(view), model_(model)
{
    setFont(bold(font()));
}

void TPiedTotaux::recompute()
{
    texts_.clear();
    for (int rank = 0; const ListColumn& column : model_.columns()) {
        double total = column.isTotalled() ? model_.total(rank) : 0;
        texts_ << (column.isTotalled() ? displayText(column.champ, total) : QString());
        ++rank;
    }
    update();
}

void TPiedTotaux::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), headerColour);
    painter.setPen(ruleColour);
    painter.drawLine(rect().topLeft(), rect().topRight());
    bool titled = false;
    for (int place = 0; place < model_.columnCount(); ++place) {
        const int rank = view_.horizontalHeader()->logicalIndex(place);
        const ListColumn& column = model_.columns()[rank];
        if (column.aspect != ListColumn::Aspect::Text)
            continue;
        const bool holdsTitle = !std::exchange(titled, true) && !column.isTotalled();
        const QRect room(view_.columnViewportPosition(rank) + cellPadding, 0,
                         view_.columnWidth(rank) - 2 * cellPadding, height());
        painter.setPen(column.colour.isValid() ? column.colour : palette().color(QPalette::Text));
        painter.drawText(room, alignmentOf(column.champ) | Qt::AlignVCenter,
                         holdsTitle ? "Total" : text(rank));
    }
}

void TPiedTotaux::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (const int column = view_.columnAt(event->pos().x()); column >= 0)
        onDoubleClick(column);
}

ListView::ListView(ListModel& model) : model_(model)
{
    setHorizontalHeader(new TMSColonne);
    setModel(&model);
    setItemDelegate(new CellDelegate(this, model));
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setEditTriggers(NoEditTriggers);
    setTabKeyNavigation(false);
    setShowGrid(false);
    setAlternatingRowColors(!ancienAspect());
    setHorizontalScrollMode(ScrollPerPixel);
    setVerticalScrollMode(ScrollPerItem);
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + rowPadding);

    QPalette colours = palette();
    colours.setColor(QPalette::AlternateBase, stripeColour);
    setPalette(colours);

    // A new column takes the stretch from the one that was last, which then narrows.
    connect(&model, &ListModel::columnsAboutToBeInserted, this, [this] { adjusting_ = true; });
    connect(&model, &ListModel::columnsInserted, this, [this] { adjusting_ = false; });
    connect(&model, &ListModel::modelAboutToBeReset, this, [this] { adjusting_ = true; });
    connect(&model, &ListModel::modelReset, this, [this] { adjusting_ = false; });
    connect(horizontalHeader(), &QHeaderView::sectionMoved, this, &ListView::columnsChanged);
    connect(horizontalHeader(), &QHeaderView::sectionResized, this, [this](int section) {
        // The last column follows the window, which is no choice of the user's.
        const QScopedValueRollback last(adjusting_,
                                        adjusting_ || horizontalHeader()->visualIndex(section) ==
                                                          model_.columnCount() - 1);
        columnsChanged();
    });
}

void ListView::columnsChanged()
{
    if (totals_)
        totals_->update();
    if (adjusting_)
        return;
    arrangedByUser_ = true;
    if (onArranged)
        onArranged();
}

void paintEmptyText(QTableView& table, const QString& text)
{
    QPainter painter(table.viewport());
    painter.setPen(table.palette().color(QPalette::PlaceholderText));
    painter.drawText(table.viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap, text);
}

void ListView::setEmptyText(const QString& text)
{
    emptyText_ = text;
    viewport()->update();
}

void ListView::showTotals()
{
    if (totals_)
        return;
    totals_ = new TPiedTotaux(*this, model_);
    totals_->onDoubleClick = [this](int column) { chooseColour(column); };
    totals_->show();
    updateGeometries();
}

void ListView::chooseColour(int column)
{
    QColor& colour = model_.columns()[column].colour;
    const QColor chosen = QColorDialog::getColor(colour.isValid() ? colour : Qt::black, this,
                                                 "Couleur de la colonne");
    if (!chosen.isValid())
        return;
    colour = chosen == Qt::black ? QColor() : chosen;
    columnsChanged();
    viewport()->update();
}

void ListView::resetColumns()
{
    const QScopedValueRollback adjusting(adjusting_, true);
    QHeaderView& header = *horizontalHeader();
    for (int column = 0; column < header.count(); ++column)
        header.moveSection(header.visualIndex(column), column);
    header.setVisible(std::ranges::any_of(
        model_.columns(), [](const ListColumn& column) { return !column.title.isEmpty(); }));
    arrangedByUser_ = false;
    neededWidths_.clear();
    tightWidths_.clear();
    wholeWidths_.clear();
    fitColumns();
}

void ListView::fitColumns()
{
    const std::vector<int> before = neededWidths_;
    neededWidths_.resize(model_.columnCount());
    tightWidths_.resize(model_.columnCount());
    wholeWidths_.resize(model_.columnCount());
    for (int column = 0; column < model_.columnCount(); ++column) {
        const auto [needed, tight, whole] = contentWidth(column);
        neededWidths_[column] = std::max(neededWidths_[column], needed);
        tightWidths_[column] = std::max(tightWidths_[column], tight);
        wholeWidths_[column] = std::max(wholeWidths_[column], whole);
    }
    if (neededWidths_ != before)
        updateGeometry();
    shareWidth();
}

ListView::ContentWidth ListView::contentWidth(int rank) const
{
    const ListColumn& column = model_.columns()[rank];
    const QFontMetrics titleMetrics(bold(font()));
    const int title = titleMetrics.horizontalAdvance(column.title);
    int width = totals_ ? titleMetrics.horizontalAdvance(totals_->text(rank)) : 0;
    if (column.aspect == ListColumn::Aspect::Gauge)
        width = std::max(width, gaugeWidth);

    const int first = std::max(rowsInSight().first - rowsMeasured / 4, 0);
    const int last = std::min(first + rowsMeasured, model_.rowCount());
    for (int row = first; row < last; ++row) {
        const std::vector<ListCell>& cells = model_.row(row).cells;
        if (cells.empty())
            continue;
        const CellLook* look = cells[rank].look.get();
        const QFontMetrics metrics = look && look->bold ? titleMetrics : fontMetrics();
        const bool pictured =
            column.aspect == ListColumn::Aspect::Mark || (look && !look->icon.isEmpty());
        const QString text = model_.index(row, rank).data().toString();
        width = std::max(width, metrics.horizontalAdvance(text) + (pictured ? iconWidth : 0));
    }
    const auto fitted = [&](int arrow, int least) {
        const int asked = std::max(width, title == 0 ? 0 : title + arrow) + 2 * cellPadding + 2;
        return std::clamp(asked, least, widestFitted);
    };
    const int pictured = 2 * cellPadding + iconWidth;
    const bool marks = column.aspect == ListColumn::Aspect::Mark;
    return {
        std::max(fitted(sortArrowWidth, marks ? pictured : narrowestFitted), column.givenWidth()),
        fitted(rank == model_.sortColumn() ? sortArrowWidth : 0, pictured),
        width + 2 * cellPadding + 2};
}

// The room left over shows long texts whole. Then the columns that ask for it grow up to twice what
// they need, the others by half, and what remains goes to the first again. When some is lacking,
// the titles give that of the arrows of a sort that nobody asked for; then the longest texts are
// cut, all to one width, if all columns fit by it.
void ListView::shareWidth()
{
    if (arrangedByUser_ || std::ssize(neededWidths_) != model_.columnCount())
        return;
    const auto& columns = model_.columns();
    std::vector<int> widths = neededWidths_;
    const auto lacking = [&] {
        return std::reduce(widths.begin(), widths.end()) - viewport()->width();
    };
    int spare = std::max(-lacking(), 0);
    for (int rank = 0; rank < model_.columnCount(); ++rank) {
        const int more = std::clamp(wholeWidths_[rank] - widths[rank], 0, spare);
        widths[rank] += more;
        spare -= more;
    }
    narrow(widths, tightWidths_, lacking());
    const auto cutTo = [&](int longest) {
        std::vector<int> cut = widths;
        for (int rank = 0; rank < model_.columnCount(); ++rank) {
            if (!columns[rank].isNumeric() && !columns[rank].staysWhole)
                cut[rank] = std::min(cut[rank], std::max(longest, columns[rank].givenWidth()));
        }
        return cut;
    };
    const std::vector<int> least = cutTo(shortestCut);
    if (std::reduce(least.begin(), least.end()) <= viewport()->width()) {
        for (int longest = viewport()->width(); lacking() > 0; --longest)
            widths = cutTo(longest);
    }

    // To each in proportion, and at most `most` times what it needs.
    const int last = model_.columnCount() - 1;
    const auto share = [&](const auto& takes, double most) {
        int shares = 0;
        for (int rank = 0; rank <= last; ++rank)
            shares += takes(columns[rank]) ? neededWidths_[rank] : 0;
        const double part = shares == 0 ? 0 : std::min(double(spare) / shares, most);
        // The last column must get its needed width, from which it stretches.
        for (int rank = 0; rank <= last; ++rank) {
            const int more = takes(columns[rank]) ? int(part * neededWidths_[rank]) : 0;
            widths[rank] += rank == last ? 0 : more;
            spare -= more;
        }
    };
    constexpr double half = 0.5; // a code would otherwise stand far from its label
    const auto asks = [](const ListColumn& column) { return column.stretches; };
    const auto follows = [](const ListColumn& column) {
        return !column.stretches && column.aspect != ListColumn::Aspect::Mark;
    };
    share(asks, 1);
    share(follows, half);
    share(asks, std::numeric_limits<double>::infinity());

    const QScopedValueRollback adjusting(adjusting_, true);
    horizontalHeader()->setStretchLastSection(false);
    for (int rank = 0; rank <= last; ++rank)
        setColumnWidth(rank, widths[rank]);
    horizontalHeader()->setStretchLastSection(true);
}

ListLayout ListView::columnLayout() const
{
    ListLayout layout;
    for (int rank = 0; const ListColumn& column : model_.columns()) {
        const int place = horizontalHeader()->visualIndex(rank);
        // The last one is as wide as the window allows, which would bring a scroll bar next time.
        const bool stretched = place == model_.columnCount() - 1;
        const int width =
            stretched ? std::min(columnWidth(rank), contentWidth(rank).needed) : columnWidth(rank);
        layout.columns.push_back({place, width, column.colour, column.property});
        ++rank;
    }
    layout.parametree = std::ranges::none_of(
        model_.columns(), [](const ListColumn& column) { return column.property.isEmpty(); });
    return layout;
}

void ListView::applyLayout(const ListLayout& layout)
{
    const QScopedValueRollback adjusting(adjusting_, true);
    QHeaderView& header = *horizontalHeader();
    header.setStretchLastSection(false);
    std::vector<int> byPlace(layout.columns.size());
    for (int rank = 0; const ColumnLayout& column : layout.columns) {
        model_.columns()[rank].colour = column.colour;
        setColumnWidth(rank, column.width);
        byPlace[column.place] = rank++;
    }
    for (int place = 0; const int rank : byPlace)
        header.moveSection(header.visualIndex(rank), place++);
    header.setStretchLastSection(true);
    arrangedByUser_ = true;
}

std::pair<int, int> ListView::rowsInSight() const
{
    const int first = std::max(rowAt(0), 0);
    return {first, first + viewport()->height() / verticalHeader()->defaultSectionSize() + 1};
}

void ListView::keyboardSearch(const QString& search)
{
    if (!lastKey_.isValid() || lastKey_.hasExpired(typingPause))
        typed_.clear();
    lastKey_.start();
    typed_ += search;
    if (!typed_.trimmed().isEmpty())
        onTyped(typed_);
}

// The current cell is not shown, so it must not drag the view sideways.
void ListView::scrollTo(const QModelIndex& index, ScrollHint hint)
{
    const int left = horizontalScrollBar()->value();
    QTableView::scrollTo(index, hint);
    horizontalScrollBar()->setValue(left);
}

QSize ListView::sizeHint() const
{
    const int needed = std::reduce(neededWidths_.begin(), neededWidths_.end());
    const int width = needed + verticalScrollBar()->sizeHint().width() + 2 * frameWidth();
    return {std::clamp(width, minimumSizeHint().width(), widestHint),
            (wantedRows_ + 1) * verticalHeader()->defaultSectionSize() + rowPadding};
}

QSize ListView::minimumSizeHint() const
{
    constexpr int fewestRows = 3;
    return {3 * narrowestFitted, (fewestRows + 1) * verticalHeader()->defaultSectionSize()};
}

void ListView::keyPressEvent(QKeyEvent* event)
{
    QScrollBar& bar = *horizontalScrollBar();
    if (event->key() == Qt::Key_Left || event->key() == Qt::Key_Right)
        bar.setValue(bar.value() + (event->key() == Qt::Key_Left ? -1 : 1) * narrowestFitted);
    else if (event->key() == Qt::Key_Space && event->modifiers() == Qt::NoModifier)
        keyboardSearch(" ");
    else
        QTableView::keyPressEvent(event);
}

QModelIndex ListView::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    if (action == MoveHome || action == MoveEnd)
        return model_.index(action == MoveHome ? 0 : model_.rowCount() - 1, 0);
    if (action == MoveDown && modifiers == Qt::NoModifier && !selectionModel()->hasSelection())
        return currentIndex(); // the first one that it may select
    return QTableView::moveCursor(action, modifiers);
}

void ListView::paintEvent(QPaintEvent* event)
{
    QTableView::paintEvent(event);
    if (model_.rowCount() == 0)
        paintEmptyText(*this, emptyText_);
}

void ListView::resizeEvent(QResizeEvent* event)
{
    QTableView::resizeEvent(event);
    shareWidth();
    if (onRowsInSight)
        onRowsInSight();
}

void ListView::scrollContentsBy(int dx, int dy)
{
    QTableView::scrollContentsBy(dx, dy);
    if (dx != 0 && totals_)
        totals_->update();
    if (dy != 0 && onRowsInSight)
        onRowsInSight();
}

void ListView::updateGeometries()
{
    if (placingTotals_)
        return;
    QTableView::updateGeometries();
    if (!totals_)
        return;

    // The table has just reset its margins and sized its scroll bar without the footer.
    const QScopedValueRollback placing(placingTotals_, true);
    const int rowHeight = verticalHeader()->defaultSectionSize();
    QMargins margins = viewportMargins();
    margins.setBottom(rowHeight);
    setViewportMargins(margins);
    const QRect rows = viewport()->geometry();
    totals_->setGeometry(rows.left(), rows.bottom() + 1, rows.width(), rowHeight);
    const int rowsShown = std::max(rows.height() / rowHeight, 1);
    verticalScrollBar()->setRange(0, std::max(model_.rowCount() - rowsShown, 0));
    verticalScrollBar()->setPageStep(rowsShown);
}

} // namespace ravo
