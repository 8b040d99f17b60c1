// The table that shows a list: its look, the widths of its columns and its totals.
#pragma once

#include "toolkit/fields/lists/list_layout.h"

#include <QElapsedTimer>
#include <QTableView>

#include <functional>

namespace ravo {

class ListModel;

// Says in the middle of a table without rows what it would hold.
void paintEmptyText(QTableView& table, const QString& text);

// The totals of the amount columns, under the rows.
class TPiedTotaux : public QWidget {
public:
    TPiedTotaux(QTableView& view, const ListModel& model);

    void recompute();
    // Empty for a column that has no total.
    QString text(int column) const { return texts_.value(column); }

    std::function<void(int column)> onDoubleClick;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    QTableView& view_;
    const ListModel& model_;
    QStringList texts_;
};

class ListView : public QTableView {
public:
    explicit ListView(ListModel& model);

    void setEmptyText(const QString& text);
    void setWantedRows(int rows) { wantedRows_ = rows; }

    void showTotals();
    TPiedTotaux* totals() const { return totals_; } // null until they are shown

    // Puts the columns back in their own order, with the widths that their content asks.
    void resetColumns();
    // Measures the loaded cells again. A column never narrows by it, and once the user has arranged
    // the columns nothing moves them.
    void fitColumns();
    ListLayout columnLayout() const;
    void applyLayout(const ListLayout& layout);
    bool arrangedByUser() const { return arrangedByUser_; }

    // First and last; the last may lie beyond the rows.
    std::pair<int, int> rowsInSight() const;

    std::function<void()> onArranged; // the user moved, resized or coloured a column
    std::function<void()> onRowsInSight;
    std::function<void(const QString& typed)> onTyped;

    void keyboardSearch(const QString& search) override;
    void forgetTyped() { typed_.clear(); } // the next key starts a new search
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void updateGeometries() override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;

private:
    struct ContentWidth {
        int needed;
        int tight; // without the room for a sort arrow
        int whole; // with all of a long text
    };
    ContentWidth contentWidth(int column) const;
    void shareWidth();
    void chooseColour(int column);
    void columnsChanged();

    ListModel& model_;
    TPiedTotaux* totals_ = nullptr;
    QString emptyText_;
    QString typed_;
    QElapsedTimer lastKey_;
    std::vector<int> neededWidths_;
    std::vector<int> tightWidths_;
    std::vector<int> wholeWidths_;
    int wantedRows_ = 10;
    bool arrangedByUser_ = false;
    bool adjusting_ = false; // the columns are being changed by the list, not by the user
    bool placingTotals_ = false;
};

} // namespace ravo
