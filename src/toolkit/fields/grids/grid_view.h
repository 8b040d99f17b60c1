// The picture of a grid: a snapshot of its cells, the cell cursor and the scrolling. It asks
// nothing of the screen, so painting never moves a file. Rows and columns count from 1.
#pragma once

#include <QIcon>
#include <QTableView>

#include <optional>
#include <vector>

namespace ravo {

struct Cellule {
    int ligne = 0; // 0: none
    int colonne = 0;

    auto operator<=>(const Cellule&) const = default;
};

struct GridCell {
    QString text;
    QIcon icon;
    std::optional<bool> checked;
    QColor background; // both invalid for the usual ones
    QColor foreground;
    QString tip; // in place of the text that its column cuts
    bool bold = false;
    bool shaded = false; // it has no meaning in this row
};
using GridRow = std::vector<GridCell>;

struct GridColumn {
    QString title;
    Qt::Alignment alignment = Qt::AlignLeft;
    int width = 0;          // the least, in pixels
    bool stretches = false; // takes the room that is left
    bool readOnly = false;
    bool offersChoices = false;
};

class GridView : public QTableView {
public:
    static constexpr int cellPadding = 7;

    GridView();

    // To be placed under the view. It scrolls by whole columns, and never the frozen ones.
    QScrollBar* columnBar() const { return columnBar_; }

    void setColumns(std::vector<GridColumn> columns);
    void setRows(std::vector<GridRow> rows);
    void setRowTitles(const QStringList& titles);
    void freezeColumns(int count);
    void setRowsWanted(int count) { rowsWanted_ = count; }
    // The current row doesn't tint the cells that the screen colours, as those of a calendar.
    void setColoursExplained() { coloursExplained_ = true; }
    // What it says when it has no row.
    void setEmptyText(const QString& text) { emptyText_ = text; }

    int rowCount() const { return int(rows_.size()); }
    int columnCount() const { return int(columns_.size()); }
    const GridColumn& column(int colonne) const { return columns_[colonne - 1]; }
    int rowsInView() const;
    bool contains(Cellule place) const;
    const GridCell& cell(Cellule place) const { return rows_[place.ligne - 1][place.colonne - 1]; }
    void setCell(Cellule place, GridCell cell);
    const std::vector<GridRow>& rows() const { return rows_; }

    // Marks the current row and, unless `wholeRow`, frames the cell.
    void showCursor(Cellule place, bool wholeRow);
    void reveal(Cellule place);
    QRect cellRect(Cellule place) const;
    Cellule cellAt(QPoint point) const;
    // Called when the cells have moved on the screen.
    std::function<void()> moved;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    void scrollTo(const QModelIndex&, ScrollHint) override {} // see reveal()

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    class Model;
    class Painter;

    QModelIndex indexOf(Cellule place) const;
    int widthOf(int firstIndex, int endIndex) const;
    int scrollToShow(int columnIndex) const;
    int heightFor(int rows) const;
    void layOutColumns();

    Model* model_;
    QScrollBar* columnBar_;
    std::vector<GridColumn> columns_;
    std::vector<GridRow> rows_;
    QStringList rowTitles_;
    QString emptyText_;
    Cellule cursor_;
    bool wholeRow_ = false;
    bool coloursExplained_ = false;
    int frozen_ = 0;
    int rowsWanted_ = 8;
};

} // namespace ravo
