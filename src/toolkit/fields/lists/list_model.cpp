#include "toolkit/fields/lists/list_model.h"

#include "core/forms/field_text.h"
#include "core/runtime/text_forms.h"
#include "toolkit/windows/icons.h"

#include <QFont>
#include <QRegularExpression>

#include <algorithm>
#include <map>

namespace ravo {

namespace {

QString searchText(const QString& text)
{
    return foldText(QStringView(text).trimmed());
}

// "2400" finds 2 400,00.
QString withoutBlanks(QString number)
{
    return number.removeIf([](QChar c) { return c.isSpace(); });
}

// "non cadre" is "Non-cadre".
QStringList wordsOf(const QString& text)
{
    QString words = foldText(text);
    std::ranges::replace_if(
        words, [](QChar c) { return !c.isLetterOrNumber(); }, u' ');
    return words.split(u' ', Qt::SkipEmptyParts);
}

QString lettersOf(const QString& text)
{
    return wordsOf(text).join(QString());
}

QString initialsOf(const QString& text)
{
    QString initials;
    for (const QString& word : wordsOf(text))
        initials += word.front();
    return initials;
}

// "lebihan" begins "LE BIHAN". The text is folded, and the letters are those of lettersOf().
bool begins(QStringView text, QStringView letters)
{
    for (const QChar shown : text) {
        if (letters.isEmpty())
            return true;
        if (!shown.isLetterOrNumber())
            continue;
        if (shown != letters.front())
            return false;
        letters = letters.mid(1);
    }
    return letters.isEmpty();
}

bool beginsAWord(QStringView text, QStringView letters)
{
    bool within = false;
    for (qsizetype at = 0; at < text.size(); ++at) {
        const bool isLetter = text[at].isLetterOrNumber();
        if (isLetter && !within && begins(text.mid(at), letters))
            return true;
        within = isLetter;
    }
    return false;
}

QString shownText(const ListColumn& column, const ListCell& cell)
{
    switch (column.aspect) {
    case ListColumn::Aspect::Gauge:
        return {};
    case ListColumn::Aspect::Mark:
        return QString(cell.text).remove('*').trimmed();
    default:
        return cell.text;
    }
}

QVariant valid(const QColor& colour)
{
    return colour.isValid() ? colour : QVariant();
}

} // namespace

void ListModel::setColumns(std::deque<ListColumn> columns)
{
    beginResetModel();
    columns_ = std::move(columns);
    sortColumn_ = searchColumn_ = -1;
    forgetCells();
    endResetModel();
}

void ListModel::addColumn(ListColumn column)
{
    beginInsertColumns({}, columnCount(), columnCount());
    columns_.push_back(std::move(column));
    forgetCells();
    endInsertColumns();
}

void ListModel::forgetCells()
{
    for (ListRow& row : rows_)
        row.cells.clear();
}

void ListModel::setRows(std::deque<ListRow> rows)
{
    beginResetModel();
    rows_ = std::move(rows);
    arrange();
    endResetModel();
}

int ListModel::rowOf(RowPosition position) const
{
    const auto found =
        std::ranges::find(order_, position, [this](int rank) { return rows_[rank].position; });
    return found == order_.end() ? -1 : int(found - order_.begin());
}

// Several words may go over several columns, as "martin paul".
QString ListModel::searchedText(const ListRow& row, int column, bool severalWords) const
{
    QString text = foldText(cell(row, column).text);
    if (!severalWords)
        return text;
    std::vector<int> searched = searchedColumns();
    std::ranges::sort(searched);
    for (const int next : searched) {
        if (next > column)
            text += u' ' + foldText(cell(row, next).text);
    }
    return text;
}

int ListModel::beginning(const QString& typed) const
{
    const QString letters = lettersOf(typed), number = withoutBlanks(searchText(typed));
    const bool severalWords = wordsOf(typed).size() > 1;
    for (const int column : searchedColumns()) {
        if (letters.isEmpty() || column >= columnCount())
            break;
        for (int shown = 0; shown < rowCount(); ++shown) {
            if (columns_[column].isNumeric()
                    ? withoutBlanks(cell(row(shown), column).text).startsWith(number)
                    : begins(searchedText(row(shown), column, severalWords), letters))
                return shown;
        }
    }
    return -1;
}

QStringList ListModel::texts(int shown) const
{
    QStringList texts;
    for (int column = 0; column < columnCount(); ++column) {
        if (columns_[column].aspect == ListColumn::Aspect::Text && !columns_[column].isNumeric())
            texts << cell(row(shown), column).text;
    }
    return texts;
}

ListModel::Named ListModel::named(const QString& name, bool aWordDoes) const
{
    const QStringList words = wordsOf(name);
    const QString letters = words.join(QString());
    const auto find = [&](const auto& shows) {
        std::vector<int> rows;
        for (int shown = 0; shown < rowCount(); ++shown) {
            if (shows(texts(shown)))
                rows.push_back(shown);
        }
        return rows;
    };
    // "Congés payés" is also "Congés payés (jours ouvrables)", which has it twice with its short
    // title.
    static const QRegularExpression unit("\\(.*\\)$");
    const auto cellsNamed = [&](const QStringList& cells) {
        return std::ranges::count_if(cells, [&](QString text) {
            return lettersOf(text) == letters || lettersOf(text.remove(unit)) == letters;
        });
    };
    const auto cellsShortened = [&](const QStringList& cells) { // "CP"
        return std::ranges::count_if(cells, [&](QString text) {
            return letters.size() > 1 && initialsOf(text.remove(unit)) == letters;
        });
    };
    // Those that have it in the most cells.
    const auto best = [&](const auto& cellsThat) {
        std::map<std::ptrdiff_t, std::vector<int>> byCells;
        for (int shown = 0; shown < rowCount(); ++shown)
            byCells[cellsThat(texts(shown))].push_back(shown);
        byCells.erase(0);
        return byCells.empty() ? std::vector<int>() : byCells.rbegin()->second;
    };
    const auto isPart = [&](const QString& text) { return beginsAWord(foldText(text), letters); };
    if (words.isEmpty())
        return {};
    if (auto rows = best(cellsNamed); !rows.empty())
        return {rows, true};
    if (auto rows = find([&](auto cells) {
            const QStringList all = wordsOf(cells.join(u' '));
            return std::ranges::all_of(words, [&](auto& word) { return all.contains(word); });
        });
        (words.size() > 1 || aWordDoes) && !rows.empty())
        return {rows, true};
    if (auto rows = best(cellsShortened); !rows.empty())
        return {rows, false};
    return {best([&](const QStringList& cells) { return std::ranges::count_if(cells, isPart); }),
            false};
}

void ListModel::setSort(int column, Qt::SortOrder order)
{
    sortColumn_ = column;
    sortOrder_ = order;
    setSearchColumn(column);
}

void ListModel::setSearchColumn(int column)
{
    searchColumn_ = column;
    setRows(std::move(rows_));
}

int ListModel::searchColumn() const
{
    if (searchColumn_ >= 0)
        return searchColumn_;
    const auto titled = std::ranges::find_if(columns_, [](const ListColumn& column) {
        return !column.title.isEmpty() && column.aspect == ListColumn::Aspect::Text;
    });
    return titled == columns_.end() ? 0 : int(titled - columns_.begin());
}

std::vector<int> ListModel::searchedColumns() const
{
    std::vector<int> searched{searchColumn()};
    if (columns_.empty() || !together_.contains(columns_[searched.front()].title))
        return searched;
    for (int column = 0; column < std::ssize(columns_); ++column) {
        if (column != searched.front() && together_.contains(columns_[column].title))
            searched.push_back(column);
    }
    return searched;
}

void ListModel::setFilter(const QString& text)
{
    filter_ = searchText(text);
    setRows(std::move(rows_));
}

void ListModel::arrange()
{
    const std::vector<int> searched = searchedColumns();
    const QString number = withoutBlanks(filter_), letters = lettersOf(filter_);
    const bool severalWords = wordsOf(filter_).size() > 1;
    order_.clear();
    for (int rank = 0; rank < std::ssize(rows_); ++rank) {
        const auto matches = [&](int column) {
            if (columns_[column].isNumeric())
                return withoutBlanks(foldText(cell(rows_[rank], column).text)).contains(number);
            const QString text = searchedText(rows_[rank], column, severalWords);
            return text.contains(filter_) || (!letters.isEmpty() && beginsAWord(text, letters));
        };
        if (!isFiltered() || std::ranges::any_of(searched, matches))
            order_.push_back(rank);
    }
    if (sortColumn_ >= 0)
        sortShown();
}

void ListModel::sortShown()
{
    std::vector<std::pair<double, QString>> keys(rows_.size());
    for (const int rank : order_) {
        const ListCell& sorted = cell(rows_[rank], sortColumn_);
        keys[rank] = {columns_[sortColumn_].isNumeric() ? sorted.number : 0,
                      searchText(sorted.text)};
    }
    const bool ascending = sortOrder_ == Qt::AscendingOrder;
    std::ranges::stable_sort(order_, [&](int left, int right) {
        return ascending ? keys[left] < keys[right] : keys[right] < keys[left];
    });
}

double ListModel::total(int column) const
{
    double sum = 0;
    for (const int rank : order_) {
        if (const double number = cell(rows_[rank], column).number; number != ListCell::noNumber)
            sum += number;
    }
    return sum;
}

const ListCell& ListModel::cell(const ListRow& row, int column)
{
    static const ListCell notLoaded{{}, ListCell::noNumber, {}};
    return column < std::ssize(row.cells) ? row.cells[column] : notLoaded;
}

int ListModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(order_.size());
}

int ListModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(columns_.size());
}

QVariant ListModel::data(const QModelIndex& index, int role) const
{
    static const CellLook plain;
    if (!index.isValid()) // Ctrl+C asks for the current cell even when there is none
        return {};
    const ListColumn& column = columns_[index.column()];
    const ListCell& shown = cell(row(index.row()), index.column());
    const CellLook& look = shown.look ? *shown.look : plain;

    switch (role) {
    case Qt::DisplayRole:
        return shownText(column, shown);
    case Qt::TextAlignmentRole:
        return int(alignmentOf(column.champ) | Qt::AlignVCenter);
    case Qt::DecorationRole:
        return look.icon.isEmpty() ? QVariant() : icon(look.icon);
    case Qt::ForegroundRole:
        return valid(look.text.isValid() ? look.text : column.colour);
    case Qt::BackgroundRole:
        return valid(look.background);
    case Qt::FontRole:
        if (look.bold) {
            QFont bold;
            bold.setBold(true);
            return bold;
        }
        return {};
    case MarkRole:
        return column.aspect == ListColumn::Aspect::Mark ? shown.text.contains('*') : QVariant();
    case GaugeRole:
        return column.aspect == ListColumn::Aspect::Gauge ? shown.number : QVariant();
    default:
        return {};
    }
}

QVariant ListModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || section >= columnCount())
        return {};
    if (role == Qt::DisplayRole)
        return columns_[section].title;
    if (role == Qt::TextAlignmentRole)
        return int(alignmentOf(columns_[section].champ) | Qt::AlignVCenter);
    return {};
}

} // namespace ravo
