// The snapshot of a list's rows, in the order that the user sees them.
//
// The model never reads a file: the list field hands it positions and cells. The cells of a long
// list come in blocks as it is scrolled; a sort, a filter and totals need them all.
#pragma once

#include "core/forms/lists/list_descriptor.h"
#include "toolkit/fields/lists/list_column.h"

#include <QAbstractTableModel>

#include <deque>

namespace ravo {

struct ListRow {
    RowPosition position = 0;
    std::vector<ListCell> cells; // empty until they are loaded
    QString order = {};          // see DescripteurListe::cleDeTri
};

class ListModel : public QAbstractTableModel {
public:
    using QAbstractTableModel::QAbstractTableModel;

    std::deque<ListColumn>& columns() { return columns_; }
    const std::deque<ListColumn>& columns() const { return columns_; }
    // Both forget the cells.
    void setColumns(std::deque<ListColumn> columns);
    void addColumn(ListColumn column);

    // In the order of the walk.
    void setRows(std::deque<ListRow> rows);
    std::deque<ListRow>& allRows() { return rows_; }

    // These take and answer the numbers of the rows shown, from 0.
    ListRow& row(int shown) { return rows_[order_[shown]]; }
    const ListRow& row(int shown) const { return rows_[order_[shown]]; }
    int rowOf(RowPosition position) const; // -1 when it is not shown
    // The first row of which a searched text begins so, whatever its blanks, hyphens and
    // apostrophes; -1 without any.
    int beginning(const QString& typed) const;

    // The rows that show this name: whole, in one cell or, word by word, in several; or else as a
    // part of a cell. One word of a cell is a name where `aWordDoes`.
    struct Named {
        std::vector<int> rows;
        bool whole = false;
    };
    Named named(const QString& name, bool aWordDoes = false) const;

    void setSort(int column, Qt::SortOrder order);
    int sortColumn() const { return sortColumn_; }
    Qt::SortOrder sortOrder() const { return sortOrder_; }
    // The column sorted or chosen last, or else the first one that has a title.
    void setSearchColumn(int column);
    int searchColumn() const;
    // The titles of columns that are searched together, whenever one of them is the search column.
    void setSearchedTogether(const QStringList& titles) { together_ = titles; }
    // The search column, then those that go with it.
    std::vector<int> searchedColumns() const;
    // Shows only the rows that have this text in one of them.
    void setFilter(const QString& text);
    bool isFiltered() const { return !filter_.isEmpty(); }
    bool isArranged() const { return isFiltered() || sortColumn_ >= 0; }

    double total(int column) const;

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

    // The value of a gauge, and whether a mark is ticked; invalid for other cells.
    static constexpr int GaugeRole = Qt::UserRole;
    static constexpr int MarkRole = Qt::UserRole + 1;

private:
    void arrange();
    void sortShown();
    void forgetCells();
    static const ListCell& cell(const ListRow& row, int column);
    QStringList texts(int shown) const;
    QString searchedText(const ListRow& row, int column, bool severalWords) const;

    std::deque<ListColumn> columns_; // handlers keep references to their descriptors
    std::deque<ListRow> rows_;
    std::vector<int> order_;
    int sortColumn_ = -1;
    int searchColumn_ = -1;
    Qt::SortOrder sortOrder_ = Qt::AscendingOrder;
    QStringList together_;
    QString filter_;
};

} // namespace ravo
