// The columns of a list field, its sort and its two searches.
#include "core/forms/lists/list_properties.h"
#include "core/forms/lists/list_walk.h"
#include "core/forms/lists/typed_name.h"
#include "core/runtime/texts.h"
#include "toolkit/fields/lists/column_chooser.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/fields/lists/list_model.h"
#include "toolkit/fields/lists/list_view.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/screen_window.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>
#include <QScopedValueRollback>
#include <QToolTip>

namespace ravo {

namespace {

constexpr int searchBoxWidth = 340;
constexpr int searchBoxIcons = 70; // the magnifier and the clear button
constexpr int libelleListeVide = 16;

QStringList propertiesByPlace(ListLayout layout)
{
    std::ranges::sort(layout.columns, {}, &ColumnLayout::place);
    QStringList names;
    for (const ColumnLayout& column : layout.columns)
        names << column.property;
    return names;
}

// What `known` says of the columns that have the same names.
ListLayout carriedOver(ListLayout layout, const ListLayout& known)
{
    for (ColumnLayout& column : layout.columns) {
        const auto same =
            std::ranges::find(known.columns, column.property, &ColumnLayout::property);
        if (same != known.columns.end())
            column = {column.place, same->width, same->colour, column.property};
    }
    return layout;
}

bool isMarkColumn(const ListColumn& column)
{
    return column.aspect == ListColumn::Aspect::Mark;
}

// By which the user's settings know a column of the screen.
QString propertyOf(const ListColumn& column)
{
    const DescripteurChamp& champ = column.champ;
    return champ.NomDonnee.isEmpty() ? QString("%1.%2").arg(champ.CodeFile).arg(champ.CodeChamp)
                                     : champ.NomDonnee;
}

ListColumn markColumn()
{
    DescripteurChamp champ;
    champ.NoFonction = procMarqueLigne;
    ListColumn column(champ, {});
    column.property = "*";
    return column;
}

QString countText(int shown, int all)
{
    const QLocale french(QLocale::French);
    const QString rows = french.toString(shown) + (shown > 1 ? " lignes" : " ligne");
    return shown == all ? rows : rows + " sur " + french.toString(all);
}

} // namespace

int TList2::columnCount() const
{
    return model_->columnCount();
}

void TList2::setColumns(std::deque<ListColumn> columns)
{
    if (marksShown_ && !std::ranges::any_of(columns, isMarkColumn))
        columns.push_front(markColumn());
    if (columns.size() > maxListColumns)
        columns.erase(columns.begin() + maxListColumns, columns.end());
    for (ListColumn& column : columns)
        column.champ.controle = this;
    const QScopedValueRollback busy(busy_, true);
    model_->setColumns(std::move(columns));
    view_->resetColumns();
    updateSearchPane();
}

void TList2::AjouteColonne(DescripteurChamp champ, const QString& titre)
{
    // A workspace screen runs its init again each time it comes to the front.
    const bool known = std::ranges::any_of(model_->columns(), [&](const ListColumn& column) {
        const DescripteurChamp& other = column.champ;
        const bool sameNumbers =
            other.CodeFile == champ.CodeFile && other.CodeChamp == champ.CodeChamp;
        return column.title == titre &&
               (champ.NomDonnee.isEmpty() ? sameNumbers : other.NomDonnee == champ.NomDonnee);
    });
    if (known || columnCount() >= maxListColumns)
        return;
    champ.controle = this;
    champ.NoListe = descripteur().NoListe;
    champ.set(FieldFlag::InList, true);
    model_->addColumn({std::move(champ), titre});
    view_->horizontalHeader()->setVisible(!titre.isEmpty() ||
                                          !view_->horizontalHeader()->isHidden());
    if (filled_) {
        Lie();
        refreshCells();
    }
}

void TList2::MontreMarques()
{
    if (!std::exchange(marksShown_, true))
        setColumns(model_->columns());
}

void TList2::Lie()
{
    TEditChamps::Lie();
    for (ListColumn& column : model_->columns()) {
        if (!ecran().bind(column.champ))
            column.useOwnValue();
    }
}

// At the first fill, when the screen has added its own columns.
void TList2::restoreLayout()
{
    if (std::exchange(layoutRead_, true))
        return;
    const auto layout = LitDisposition(settingsName_);
    if (layout && !layout->parametree && std::ssize(layout->columns) == columnCount())
        view_->applyLayout(*layout);
}

void TList2::saveLayout() const
{
    EcritDisposition(settingsName_, view_->columnLayout());
}

void TList2::FixeParametrages(const QStringList& noms)
{
    if (noms == parametrages_)
        return;
    parametrages_ = noms;
    if (noms.front().startsWith("F_") && propres_.empty())
        std::ranges::remove_copy_if(model_->columns(), std::back_inserter(propres_), isMarkColumn);
    view_->horizontalHeader()->setToolTip("Clic droit : choisir les colonnes");

    const auto layout = LitDisposition(settingsName_);
    if (!layout || !layout->parametree)
        return;
    ChoixColonnes choix(proprietes());
    choix.restore(propertiesByPlace(*layout));
    if (choix.chosen().empty())
        return;
    AppliqueProprietes(choix.chosen());
    view_->applyLayout(carriedOver(view_->columnLayout(), *layout));
}

void TList2::ChoisitParametrage()
{
    const ListLayout before = view_->columnLayout();
    std::optional<TListProperty> chosen;
    ecran().run([&] {
        chosen = ListeChamps_Choisir(proprietes(),
                                     before.parametree ? propertiesByPlace(before) : QStringList());
    });
    if (!chosen || chosen->empty())
        return;
    RechargeCourante();
    const bool arranged = view_->arrangedByUser();
    AppliqueProprietes(*chosen);
    FixeEtat(Answer::Refill);
    if (arranged && before.parametree)
        view_->applyLayout(carriedOver(view_->columnLayout(), before));
    saveLayout();
}

TListProperty TList2::proprietes() const
{
    TListProperty propres;
    for (const ListColumn& column : propres_) {
        propres.push_back({.name = propertyOf(column),
                           .longName = column.title,
                           .obligatoire = propres.empty(),
                           .defaut = true,
                           .champ = column.champ});
    }
    return readListProperties(parametrages_, std::move(propres));
}

void TList2::AppliqueProprietes(const TListProperty& proprietes)
{
    std::deque<ListColumn> columns;
    for (const TProperty& propriete : proprietes) {
        const auto own = std::ranges::find(propres_, propriete.name, propertyOf);
        ListColumn& column = columns.emplace_back(
            own == propres_.end() ? ListColumn(propriete.champ, propriete.longName) : *own);
        column.property = propriete.name;
        column.champ.NoListe = descripteur().NoListe;
    }
    setColumns(std::move(columns));
    ecran().run([this] { Lie(); });
}

void TList2::MontrePied()
{
    if (PiedVisible())
        return;
    view_->showTotals();
    if (filled_)
        refreshCells();
}

bool TList2::PiedVisible() const
{
    return view_->totals() != nullptr;
}

QString TList2::titleOf(ValueRef value) const
{
    const auto& columns = model_->columns();
    const auto shown = std::ranges::find(
        columns, value, [](const ListColumn& column) { return column.champ.donnee; });
    return shown == columns.end() ? QString() : shown->title;
}

void TList2::TriColonne(int column)
{
    const auto liste = declared();
    if (!liste || column < 0 || column >= columnCount())
        return;
    if (!liste->fichier)
        return rearrange([&] { model_->setSearchColumn(column); });
    const bool again = column == model_->sortColumn() && model_->sortOrder() == Qt::AscendingOrder;
    rearrange([&] { model_->setSort(column, again ? Qt::DescendingOrder : Qt::AscendingOrder); });
}

void TList2::rearrange(const std::function<void()>& change)
{
    walking([&](DescripteurListe& liste) {
        const Place before = place();
        loadAll(liste);
        change();
        show(liste, before);
    });
}

void TList2::searchTyped(const QString& typed)
{
    walking([this](DescripteurListe& liste) { loadAll(liste); });
    const int row = model_->beginning(typed);
    selectRow(row);
    unknown_ = row < 0 ? typed.trimmed() : QString();
    tellUnknown(unknown_);
}

void TList2::tellUnknown(const QString& typed)
{
    const QString said =
        typed.isEmpty() ? QString() : QString("Aucune ligne ne commence par « %1 »").arg(typed);
    QToolTip::showText(view_->viewport()->mapToGlobal(QPoint()), said, view_);
}

// Who typed a name that one row has is spared the choice: the list closes before it is shown.
void TList2::chooseTypedName()
{
    if (!ecran().modal() || activation_.kind != Command::Screen)
        return;
    const std::optional<TypedName> name = std::exchange(typedName(), std::nullopt);
    if (!name)
        return;
    walking([this](DescripteurListe& liste) { loadAll(liste); });
    // "maternité" is enough among a few natures, where it can't be a code that is still to be
    // created.
    constexpr int few = 10;
    const auto [rows, whole] = model_->named(name->text, name->listWanted && rowCount() <= few);
    if (!rows.empty())
        selectRow(rows.front());
    // Return would take one that nobody asked for.
    if (rows.size() != 1 && rowCount() > 1 && name->listWanted)
        selectNone(rows.empty() ? 0 : rows.front());
    if (whole && rows.size() == 1)
        Active();
    if (!name->listWanted || rowCount() == 0)
        ecran().FermeEcran(resultatNonModal);
}

void TList2::CreeVoletRecherche()
{
    if (search_)
        return;
    search_ = new QLineEdit;
    search_->setClearButtonEnabled(true);
    search_->addAction(icon("edit-find"), QLineEdit::LeadingPosition);
    search_->setFocusPolicy(Qt::ClickFocus);
    search_->installEventFilter(this);
    connect(search_, &QLineEdit::textChanged, this,
            [this](const QString& text) { rearrange([&] { model_->setFilter(text); }); });

    count_ = new QLabel;
    count_->setForegroundRole(QPalette::PlaceholderText);

    auto* pane = new QHBoxLayout;
    pane->addWidget(search_, 4);
    pane->addStretch(1);
    pane->addWidget(count_);
    static_cast<QBoxLayout*>(editor()->layout())->insertLayout(0, pane);
    updateSearchPane();
}

void TList2::updateSearchPane()
{
    const QString empty =
        item().has("Vide") ? item().attribute("Vide") : LibelleCodeC(libelleListeVide);
    view_->setEmptyText(model_->isFiltered() ? "Aucune ligne ne correspond à la recherche" : empty);
    if (!search_)
        return;
    QStringList titles;
    for (const int column : columnCount() > 0 ? model_->searchedColumns() : std::vector<int>())
        titles << model_->columns()[column].title;
    const QString title = titles.join(", ");
    const QString asked =
        title.isEmpty() ? "Rechercher" : QString("Rechercher dans « %1 »").arg(title);
    search_->setPlaceholderText(asked);
    const int needed = search_->fontMetrics().horizontalAdvance(asked) + searchBoxIcons;
    search_->setMaximumWidth(std::clamp(needed, searchBoxWidth, 2 * searchBoxWidth));
    count_->setText(countText(rowCount(), int(model_->allRows().size())));
}

} // namespace ravo
