#include "toolkit/designer/dialogs/object_lists.h"

#include "core/platform/code_pages.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "toolkit/designer/dialogs/designer_dialog.h"
#include "toolkit/designer/dialogs/object_dialog.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/lists/list_view.h"
#include "toolkit/screens/lists/memory_rows.h"

namespace ravo {

namespace {

using D = MaskDescriptor;

constexpr int KindTable = 7403;
enum Button { Add = 200, Edit, Remove, First, Last, Up, Down, MoveTo = 208 };

class ObjectRows : public DesignerDialog {
public:
    ObjectRows(std::vector<TObjetItem>& rows, ObjectActions actions)
        : rows_(rows), actions_(std::move(actions))
    {
        bind("number", number_);
        bind("kind", kind_);
        bind("rowName", name_);
        bind("rowText", text_);
        bind("codes", codes_);
        bind("width", width_);
        MemoryRows::declare(
            *this, 1, [this] { return count(); }, [this](int row) { load(row); });

        onRows(Edit, [this](const ObjectRanks& ranks) {
            actions_.edit(ranks.front());
            return ObjectRanks{ranks.front()};
        });
        onRows(Remove, [this](const ObjectRanks& ranks) {
            for (auto rank = ranks.rbegin(); rank != ranks.rend(); ++rank)
                actions_.remove(*rank);
            return ObjectRanks{std::max(ranks.front() - 1, 0)};
        });
        onRows(First, [this](const ObjectRanks& ranks) { return move(ranks, 0); });
        onRows(Last, [this](const ObjectRanks& ranks) { return move(ranks, count() - 1); });
        onRows(Up, [this](const ObjectRanks& ranks) { return move(ranks, ranks.front() - 1); });
        onRows(Down, [this](const ObjectRanks& ranks) { return move(ranks, ranks.back() + 1); });
        onRows(MoveTo, [this](const ObjectRanks& ranks) { return moveToTypedRank(ranks); });
    }

protected:
    int count() const { return int(rows_.size()); }

    // Fills the list again, with these neighbouring rows selected.
    ScreenAnswer show(const ObjectRanks& ranks)
    {
        ecran().Reaffiche();
        TList2& list = *TList2::find();
        if (!list.selectPosition(ranks.front() + 1))
            list.selectRow(list.rowCount() - 1);
        const QModelIndex first = list.view().currentIndex();
        list.view().selectionModel()->select(
            QItemSelection(first, first.siblingAtRow(first.row() + int(ranks.size()) - 1)),
            QItemSelectionModel::Select | QItemSelectionModel::Rows);
        return ScreenAnswer::Stay;
    }

private:
    // The action answers the rows to select.
    void onRows(int command, const std::function<ObjectRanks(const ObjectRanks&)>& action)
    {
        FIN_STD_DeclareCommande(command, [this, action] {
            const std::vector<std::size_t> chosen = lignesChoisies(1);
            const ObjectRanks ranks(chosen.rbegin(), chosen.rend());
            return ranks.empty() ? ScreenAnswer::Stay : show(action(ranks));
        });
    }

    ObjectRanks move(const ObjectRanks& ranks, int target)
    {
        const ObjectRanks moved = moveRows(rows_, ranks, target);
        actions_.moved();
        return moved;
    }

    ObjectRanks moveToTypedRank(const ObjectRanks& ranks)
    {
        int rank = 0;
        const auto dialog = std::make_shared<DesignerDialog>();
        dialog->bind("rank", rank);
        const bool given = runDialog(designer_screen::Rank, dialog) && rank > 0;
        return given ? move(ranks, rank - 1) : ObjectRanks{ranks.front()};
    }

    void load(int row)
    {
        number_ = row + 1;
        const TObjetItem& item = rows_[row];
        const bool label = item.object.marker == ColumnMarker && !item.hasData();
        kind_ = LibelleCodeTable(KindTable, label ? 1 : int(item.object.kind) + 1);
        name_ = fromCp1252(item.object.name);
        text_ = fromCp1252(item.object.text);
        width_ = tenthsOfTwips(item.object.width);
        codes_ = item.is(FormKind::Variable) ? QString("%1 / %2 / %3")
                                                   .arg(item.data[D::File])
                                                   .arg(item.data[D::Field])
                                                   .arg(item.data.word(D::Handler))
                                             : QString();
    }

    std::vector<TObjetItem>& rows_;
    ObjectActions actions_;
    int number_ = 0, width_ = 0;
    QString kind_, name_, text_, codes_;
};

class TDialColonne : public ObjectRows {
public:
    TDialColonne(TObjetItem& column, const DesignerOptions& options, std::function<void()> changed)
        : ObjectRows(column.cells, {.edit = [this](int rank) { editCell(rank); },
                                    .remove = [this](int rank) { removeCell(rank); },
                                    .moved = [this] { layOut(); }}),
          column_(column), options_(options), changed_(std::move(changed))
    {
        bind("text", label_);
        bind("name", columnName_);
        bindLength("x", x_);
        bindLength("y", y_);
        bindLength("height", height_);
        FIN_STD_DeclareCommande(Add, [this] { return AjouteColonne(); });
    }

private:
    void layOut()
    {
        RecalculePositions(column_);
        changed_();
    }

    void removeCell(int rank)
    {
        column_.cells.erase(column_.cells.begin() + rank);
        layOut();
    }

    bool editCell(int rank)
    {
        const TObjetItem before = column_.cells[rank];
        const auto apply = [&](const TObjetItem& edited) {
            column_.cells[rank] = edited;
            setCellWidth(column_, rank, edited.object.width);
            changed_();
        };
        const bool accepted =
            editProperties({before, rank + 1, ObjectAspect::All, options_, apply});
        if (!accepted)
            column_.cells[rank] = before;
        layOut();
        return accepted;
    }

    ScreenAnswer AjouteColonne()
    {
        bool variable = false;
        const auto question = std::make_shared<DesignerDialog>();
        question->bind("variable", variable);
        if (!runDialog(designer_screen::CellKind, question))
            return ScreenAnswer::Stay;
        const int rank = count();
        column_.cells.push_back(
            newColumnCell(column_, variable ? FormKind::Variable : FormKind::Frame));
        layOut();
        if (!editCell(rank))
            removeCell(rank);
        return show({rank});
    }

    bool accept() override
    {
        column_.object.text = storedText(label_);
        column_.object.name = storedText(columnName_);
        place(column_, {x_.twips(), y_.twips(), column_.object.width, height_.twips()}, {});
        return true;
    }

    TObjetItem& column_;
    DesignerOptions options_;
    std::function<void()> changed_;
    ShortString<FormObject::TextLimit> label_ =
        typedText<FormObject::TextLimit>(column_.object.text);
    ShortString<FormObject::NameLimit> columnName_ =
        typedText<FormObject::NameLimit>(column_.object.name);
    TypedLength x_ = column_.object.x, y_ = column_.object.y, height_ = column_.object.height;
};

} // namespace

void listBandObjects(FormBand& band, ObjectActions actions)
{
    runDialog(designer_screen::ObjectList,
              std::make_shared<ObjectRows>(band.objects, std::move(actions)));
}

bool editColumnCells(TObjetItem& column, int number, const DesignerOptions& options,
                     std::function<void()> changed)
{
    const auto dialog = std::make_shared<TDialColonne>(column, options, std::move(changed));
    dialog->title = numberedTitle(programText(u"FORCOL"), number, column.object);
    return runDialog(designer_screen::Column, dialog);
}

} // namespace ravo
