// The designer's commands that change the form. A dialog works on the form itself, so that
// "Appliquer" shows at once; when it is cancelled, what it was given is put back.
#include "core/platform/code_pages.h"
#include "core/printing/form/form_reading.h"
#include "core/printing/form/form_writing.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/designer/designer.h"
#include "toolkit/designer/dialogs/object_dialog.h"
#include "toolkit/designer/dialogs/object_lists.h"
#include "toolkit/designer/dialogs/page_dialogs.h"
#include "toolkit/designer/dialogs/variable_dialog.h"
#include "toolkit/designer/view/work_area.h"

#include <QApplication>
#include <QClipboard>
#include <QMimeData>
#include <QtMath>

#include <numeric>
#include <ranges>

namespace ravo {

namespace {

const QString ClipboardType = "application/x-ravo-form-objects";
const QString VariablesType = "application/x-ravo-form-variables"; // a description on each line
constexpr int PasteStep = 6 * TwipsPerPixel;
// The handles around the selection count as part of it.
constexpr int SelectionMargin = 6 * TwipsPerPixel;

ObjectRanks ranksFrom(std::size_t first, std::size_t end)
{
    ObjectRanks ranks(end - first);
    std::iota(ranks.begin(), ranks.end(), int(first));
    return ranks;
}

bool hasOwnText(const TObjetItem& item)
{
    return item.is(FormKind::Text) || item.is(FormKind::Frame) || item.is(FormKind::RoundedFrame);
}

// What they take from the text.
int bordersOf(const FormObject& object)
{
    constexpr int Borders = 3 * TwipsPerPixel;
    return object.thickness + (object.border == FormBorder::None ? 0 : Borders);
}

// The variables of one column that the other does not hold.
std::vector<TObjetItem*> variablesOnlyIn(TObjetItem& column, TObjetItem& other)
{
    std::vector<TObjetItem*> variables = variablesOf(column);
    for (const TObjetItem* known : variablesOf(other)) {
        const auto same = std::ranges::find(variables, known->data, &TObjetItem::data);
        if (same != variables.end())
            variables.erase(same);
    }
    return variables;
}

} // namespace

// --- Adding and removing

void TFormulaire::AjouteBande(BandKind kind)
{
    FormBand band{.kind = options_.blockBandsOnly ? BandKind::Block : kind};
    if ((band.kind == BandKind::Header && form_.hasHeader()) ||
        (!options_.blockBandsOnly && !editBand(band)))
        return;
    form_.bands.push_back(band);
    zone_->Reorganise();
    zone_->select(int(form_.bands.size()) - 1, {});
    zone_->showCurrentBand();
}

void TFormulaire::SupprimeBande()
{
    remove(ranksFrom(0, currentBand()->objects.size()));
    form_.bands.erase(form_.bands.begin() + zone_->currentBand());
}

void TFormulaire::CreeObjet(int band, QPoint at)
{
    TObjetItem item = newFormObject(tool_.value_or(FormKind::Text), at, form_.page);
    if (pendingVariable_) {
        item.data = pendingVariable_->data;
        item.object.text = pendingVariable_->object.text;
    }
    const int proposed = item.rect().width();
    ChoisitOutil({});
    zone_->select(band, {});
    append({item});
    if (options_.editsVariables || !item.is(FormKind::Variable))
        editSelection(ObjectAspect::All);
    forEachSelected([&](TObjetItem& created) {
        QRect rect = created.rect();
        // Unless the user gave it another width, what it shows is not cut.
        if (rect.width() != proposed || fittingWidth(created) <= proposed)
            return;
        rect.setWidth(fittingWidth(created));
        place(created, rect, form_.page);
    });
    refresh();
}

void TFormulaire::append(std::vector<TObjetItem> items)
{
    std::vector<TObjetItem>& objects = currentBand()->objects;
    const ObjectRanks ranks = ranksFrom(objects.size(), objects.size() + items.size());
    std::ranges::move(items, std::back_inserter(objects));
    zone_->Reorganise();
    zone_->select(zone_->currentBand(), ranks);
    if (!variableAdded)
        return;
    for (TObjetItem* variable : selectedVariables())
        variableAdded(*variable);
}

// Of the variables of these objects, in their order.
QStringList TFormulaire::describe(const std::vector<TObjetItem>& items) const
{
    QStringList descriptions;
    for (TObjetItem item : items) {
        for (const TObjetItem* variable : variablesOf(item))
            descriptions << (describeVariable ? describeVariable(*variable) : QString());
    }
    return descriptions;
}

void TFormulaire::appendCopies(std::vector<TObjetItem> items, QStringList descriptions)
{
    std::vector<TObjetItem> adopted;
    for (TObjetItem& item : items) {
        bool whole = true;
        for (TObjetItem* variable : variablesOf(item)) {
            const QString description =
                descriptions.isEmpty() ? QString() : descriptions.takeFirst();
            whole = whole && (!adoptVariable || adoptVariable(*variable, description));
        }
        if (whole)
            adopted.push_back(std::move(item));
    }
    if (adopted.size() < items.size())
        MAIN_AfficheBoite(Boite::Information, programText(u"FORCOP"));
    if (!adopted.empty())
        append(std::move(adopted));
}

void TFormulaire::remove(const ObjectRanks& ranks)
{
    TermineSelection();
    std::vector<TObjetItem>& objects = currentBand()->objects;
    for (const int rank : std::views::reverse(ranks)) {
        announceRemoval(objects[rank]);
        objects.erase(objects.begin() + rank);
    }
    refresh();
}

void TFormulaire::announceRemoval(TObjetItem& item)
{
    for (const TObjetItem* variable : variablesOf(item)) {
        if (variableRemoved)
            variableRemoved(*variable);
    }
}

// --- The clipboard

std::vector<TObjetItem> TFormulaire::selectedOrAll()
{
    std::vector<TObjetItem> items;
    forEachSelected([&](const TObjetItem& item) { items.push_back(item); });
    return items.empty() ? currentBand()->objects : items;
}

void TFormulaire::Copie()
{
    auto* data = new QMimeData;
    const std::vector<TObjetItem> items = selectedOrAll();
    data->setData(ClipboardType, clipboardBytes(items));
    data->setData(VariablesType, describe(items).join(u'\n').toUtf8());
    QApplication::clipboard()->setMimeData(data);
    pastes_ = 0;
}

void TFormulaire::Coupe()
{
    Copie();
    remove(zone_->hasSelection() ? selection() : ranksFrom(0, currentBand()->objects.size()));
}

void TFormulaire::Supprime()
{
    if (zone_->hasSelection())
        remove(selection());
    else if (!currentBand()->objects.empty() &&
             MAIN_AfficheBoite(Boite::Question, programText(u"FORSUP")) == Reponse::Oui)
        remove(ranksFrom(0, currentBand()->objects.size()));
}

void TFormulaire::Colle()
{
    const QMimeData* data = QApplication::clipboard()->mimeData();
    std::vector<TObjetItem> items = readClipboard(data ? data->data(ClipboardType) : QByteArray());
    std::erase_if(items, [](const TObjetItem& item) { return item.is(FormKind::PageBreak); });
    if (items.empty())
        return bip_erreur();
    const int shift = ++pastes_ * PasteStep;
    for (TObjetItem& item : items)
        place(item, item.rect().translated(shift, shift), form_.page);
    appendCopies(std::move(items), QString::fromUtf8(data->data(VariablesType)).split(u'\n'));
}

void TFormulaire::Repete()
{
    const std::optional<RepetitionRequest> request = askRepetition();
    if (!request)
        return;
    std::vector<TObjetItem> copies =
        repetitions(selectedOrAll(), request->axis, request->spacing, request->count);
    const QStringList descriptions = describe(copies);
    appendCopies(std::move(copies), descriptions);
}

// --- Dialogs

void TFormulaire::forEachSelected(const std::function<void(TObjetItem&)>& change)
{
    for (const int rank : selection())
        change(currentBand()->objects[rank]);
}

std::vector<TObjetItem*> TFormulaire::selectedVariables()
{
    std::vector<TObjetItem*> variables;
    forEachSelected([&](TObjetItem& item) {
        std::ranges::copy(variablesOf(item), std::back_inserter(variables));
    });
    return variables;
}

void TFormulaire::editSelection(ObjectAspect aspect)
{
    ObjectRanks emptied;
    for (const int rank : selection()) {
        const TObjetItem& item = currentBand()->objects[rank];
        const bool column = item.is(FormKind::Column) && aspect == ObjectAspect::All;
        if (column)
            editColumn(rank);
        else
            editObject(rank, aspect);
        if (column && item.cells.empty())
            emptied.push_back(rank);
    }
    if (!emptied.empty())
        remove(emptied);
}

void TFormulaire::editObject(int rank, ObjectAspect aspect)
{
    TObjetItem& item = currentBand()->objects[rank];
    const TObjetItem before = item;
    const auto apply = [&](const TObjetItem& edited) {
        item = edited;
        place(item, edited.rect(), form_.page);
        refresh();
    };
    if (!editProperties({before, rank + 1, aspect, options_, apply}))
        item = before;
    refresh();
}

void TFormulaire::editColumn(int rank)
{
    TObjetItem& column = currentBand()->objects[rank];
    TObjetItem before = column;
    if (!editColumnCells(column, rank + 1, options_, [this] { refresh(); }))
        column = before;
    refresh();
    for (TObjetItem* variable : variablesOnlyIn(before, column))
        announceRemoval(*variable);
    for (TObjetItem* variable : variablesOnlyIn(column, before)) {
        if (variableAdded)
            variableAdded(*variable);
    }
}

void TFormulaire::editTogether(ObjectAspect aspect, Attributes group)
{
    const std::vector<TObjetItem> before = currentBand()->objects;
    TObjetItem model = before[selection().front()];
    if (group == Attributes::Justification)
        model.object.textFlags = form_text::Left | form_text::SingleLine;
    const auto apply = [&](const TObjetItem& edited) {
        forEachSelected([&](TObjetItem& item) { AppliqueAttributs(item, group, edited.object); });
        refresh();
    };
    if (!editProperties({model, 0, aspect, options_, apply}))
        currentBand()->objects = before;
}

void TFormulaire::editFont()
{
    FormObject model = currentBand()->objects[selection().front()].object;
    if (chooseFont(model, options_))
        forEachSelected(
            [&](TObjetItem& item) { AppliqueAttributs(item, Attributes::Font, model); });
}

void TFormulaire::editData()
{
    const std::vector<TObjetItem*> variables = selectedVariables();
    if (variables.empty())
        bip_erreur();
    for (TObjetItem* variable : variables)
        EditeReference(*variable);
}

void TFormulaire::listObjects()
{
    TermineSelection();
    const auto edit = [this](int rank) {
        zone_->select(zone_->currentBand(), {rank});
        editSelection(ObjectAspect::All);
        TermineSelection();
    };
    listBandObjects(*currentBand(), {.edit = edit,
                                     .remove = [this](int rank) { remove({rank}); },
                                     .moved = [this] { refresh(); }});
}

// --- Sizes and places

// The width of its text, or of an ordinary value of its variable; 0 for an object that has neither
// or that wraps them.
int TFormulaire::fittingWidth(const TObjetItem& item) const
{
    const FormObject& object = item.object;
    const bool variable = item.is(FormKind::Variable);
    const QString shown = variable           ? QString(int(item.data[MaskDescriptor::Width]), u'n')
                          : hasOwnText(item) ? fromCp1252(object.text)
                                             : QString();
    if (shown.isEmpty() || object.textFlags & form_text::Wrapped)
        return 0;
    return qCeil(zone_->painter().typefaceOf(object).layOut(shown).width) + bordersOf(object) +
           object.indentX * (object.textFlags & form_text::Centre ? 2 : 1);
}

void TFormulaire::fitToText(Qt::Orientation axis)
{
    forEachSelected([&](TObjetItem& item) {
        QRect rect = item.rect();
        if (axis == Qt::Vertical && (hasOwnText(item) || item.is(FormKind::Variable)))
            rect.setHeight(qCeil(zone_->painter().typefaceOf(item.object).height()) +
                           bordersOf(item.object));
        else if (axis == Qt::Horizontal && fittingWidth(item) != 0)
            rect.setWidth(fittingWidth(item));
        place(item, rect, form_.page);
    });
}

void TFormulaire::changeSpace(Qt::Orientation axis, bool removing)
{
    FormBand& band = *currentBand();
    const std::optional<SpaceRequest> request = askSpace(band, axis, removing);
    if (!request || request->amount == 0)
        return;
    const QRect bounds = boundsOf(band, selection());
    const bool across = axis == Qt::Horizontal;
    const int start = across ? bounds.x() : bounds.y();
    const int from = request->after ? start + (across ? bounds.width() : bounds.height())
                                    : start - SelectionMargin;
    InsereEspace(band, axis, from, removing ? -request->amount : request->amount, form_.page);
    TermineSelection();
}

void TFormulaire::stepSelection(QPoint direction, bool resizing)
{
    const QSize grid(form_.page.gridX, form_.page.gridY);
    const QPoint step(direction.x() * grid.width(), direction.y() * grid.height());
    QRect bounds = boundsOf(*currentBand(), selection());
    if (resizing)
        bounds.setSize(bounds.size() + QSize(step.x(), step.y()));
    else
        bounds.translate(step);
    bounds.moveTo(snapped(bounds.x(), grid.width()), snapped(bounds.y(), grid.height()));
    if (resizing && step.x() > 0)
        bounds.setWidth(snapped(bounds.width(), grid.width()));
    if (resizing && step.y() > 0)
        bounds.setHeight(snapped(bounds.height(), grid.height()));
    setBounds(*currentBand(), selection(), bounds, form_.page);
}

void TFormulaire::stepColours(QPoint direction)
{
    const auto stepped = [](FormColour colour, int step) {
        return step == 0 ? colour
                         : (colour % FormPaletteSize + FormPaletteSize + step) % FormPaletteSize;
    };
    forEachSelected([&](TObjetItem& item) {
        FormObject model = item.object;
        model.colour = stepped(model.colour, direction.x());
        model.background = stepped(model.background, -direction.y());
        AppliqueAttributs(item, Attributes::Colours, model);
    });
}

} // namespace ravo
