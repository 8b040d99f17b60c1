#include "toolkit/windows/layout/layout_builder.h"

#include "toolkit/windows/icons.h"
#include "toolkit/windows/layout/containers.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/layout/screen_body.h"
#include "toolkit/windows/screen_window.h"

#include <QGridLayout>
#include <QScopedValueRollback>

namespace ravo {

namespace {

constexpr int labelGap = 10;
constexpr int firstLineInset = 4; // brings a label level with the first of several choices
constexpr int rowGap = 6;
constexpr int blockGap = 10;

QHBoxLayout* rowIn(QWidget* widget, int spacing)
{
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins({});
    row->setSpacing(spacing);
    return row;
}

QGridLayout* gridIn(QWidget* widget)
{
    auto* grid = new QGridLayout(widget);
    grid->setContentsMargins({});
    grid->setHorizontalSpacing(labelGap);
    grid->setVerticalSpacing(rowGap);
    return grid;
}

QLabel* plainLabel(const QString& text, const QString& style = {})
{
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    if (!style.isEmpty())
        applyTextStyle(*label, style);
    return label;
}

} // namespace

bool LayoutBuilder::fill(QWidget& block, std::span<const ScreenItem> items, int margin)
{
    LabelColumn labels;
    const QScopedValueRollback own(labels_, &labels);
    const bool tall = stack(block, items);
    block.layout()->setContentsMargins(margin, margin, margin, margin);
    for (const auto& [grid, indent] : labels.indents)
        grid->setColumnMinimumWidth(0, labels.end - indent);
    return tall;
}

bool LayoutBuilder::stack(QWidget& block, std::span<const ScreenItem> items)
{
    QGridLayout* grid = gridIn(&block);
    grid->setColumnStretch(1, 1);
    if (std::ranges::count(items, ScreenItem::Groupe, &ScreenItem::kind) > 0 && !inCard_)
        grid->setVerticalSpacing(blockGap);

    bool tall = false;
    int row = 0;
    for (const ScreenItem& item : items) {
        const Piece piece = build(item);
        if (!piece.widget)
            continue;
        if (item.has("Wx")) {
            const QRect place(item.number("Wx"), item.number("Wy"), item.number("Wcx"),
                              item.number("Wcy"));
            delete piece.label;
            if (auto* placed = dynamic_cast<TEditChamps*>(piece.widget))
                placed->setLabel(nullptr);
            piece.widget->setParent(&block);
            piece.widget->setGeometry(place);
            block.setMinimumSize(
                block.minimumSize().expandedTo({place.right() + 1, place.bottom() + 1}));
            continue;
        }
        addRow(*grid, row, piece);
        if (piece.tall)
            grid->setRowStretch(row - 1, item.number("Poids", 1));
        tall = tall || piece.tall;
    }
    if (!tall)
        grid->addItem(new QSpacerItem(0, 0, QSizePolicy::Minimum, QSizePolicy::Minimum), row, 0);
    grid->setRowStretch(row, tall ? 0 : 1);
    return tall;
}

void LayoutBuilder::alignLabel(QGridLayout& grid, const QLabel& label)
{
    const int indent = inCard_ ? TContainerElastic::sideMargin : 0;
    labels_->indents[&grid] = indent;
    labels_->end = std::max(labels_->end, indent + label.sizeHint().width());
}

void LayoutBuilder::addRow(QGridLayout& grid, int& row, const Piece& piece)
{
    const Qt::Alignment alignment = piece.wide ? Qt::Alignment() : Qt::AlignLeft;
    if (piece.label && !piece.tall) {
        const bool severalLines =
            piece.widget->sizeHint().height() > 2 * piece.label->sizeHint().height() + rowGap;
        if (severalLines)
            piece.label->setContentsMargins(0, firstLineInset, 0, 0);
        grid.addWidget(piece.label, row, 0, severalLines ? Qt::AlignTop : Qt::Alignment());
        grid.addWidget(piece.widget, row++, 1, alignment);
        alignLabel(grid, *piece.label);
        return;
    }
    if (piece.label)
        grid.addWidget(piece.label, row++, 0, 1, 2);
    grid.addWidget(piece.widget, row++, 0, 1, 2, alignment);
}

LayoutBuilder::Piece LayoutBuilder::build(const ScreenItem& item)
{
    switch (item.kind) {
    case ScreenItem::Champ:
        return field(item);
    case ScreenItem::Texte:
        return text(item);
    case ScreenItem::Ligne:
        return line(item);
    case ScreenItem::Tableau:
        return table(item);
    case ScreenItem::Colonnes:
        return columns(item);
    case ScreenItem::Separation:
        return splitter(item);
    case ScreenItem::Boutons:
        return {buttonRow(item)};
    case ScreenItem::Onglets:
        return pages(body_.tabs_.emplace_back(new TCustomOngletFP(body_.ecran_, item)));
    case ScreenItem::Pages:
        return pages(body_.pageLists_.emplace_back(new TListEcran(body_.ecran_, item)));
    case ScreenItem::Trait:
        return {makeRule()};
    case ScreenItem::Espace: {
        auto* gap = new QWidget;
        gap->setFixedHeight(rowGap);
        return {gap};
    }
    default:
        return block(item);
    }
}

LayoutBuilder::Piece LayoutBuilder::field(const ScreenItem& item)
{
    TEditChamps* control = createField(body_.ecran_, item);
    if (!control) {
        body_.unbuilt_.push_back(&item);
        return {};
    }
    body_.fields_.push_back(control);
    body_.pageOf_[control] = page_;
    if (isInvisible(item.champ.TypeChamp)) {
        control->setParent(&body_);
        control->hide();
        return {};
    }

    Piece piece{control};
    piece.tall = control->sizePolicy().verticalPolicy() & QSizePolicy::ExpandFlag;
    piece.wide = piece.tall || item.flag("Etire") ||
                 (control->sizePolicy().horizontalPolicy() & QSizePolicy::ExpandFlag);
    if (item.flag("Etire") && control->editor()) {
        control->setSizePolicy(QSizePolicy::Expanding, control->sizePolicy().verticalPolicy());
        control->editor()->setSizePolicy(control->sizePolicy());
        control->editor()->setMaximumWidth(QWIDGETSIZE_MAX);
    }
    if (item.has("Style") && control->editor())
        applyTextStyle(*control->editor(), item.attribute("Style"));
    if (!item.text.isEmpty() && !control->showsOwnCaption()) {
        piece.label = plainLabel(item.text);
        control->setLabel(piece.label);
    }
    if (item.has("Unite") && control->layout())
        control->layout()->addWidget(plainLabel(' ' + item.attribute("Unite"), "note"));
    return piece;
}

LayoutBuilder::Piece LayoutBuilder::text(const ScreenItem& item)
{
    auto* sentence = body_.texts_.emplace_back(new TStatic2(item));
    if (!item.has("Icone"))
        return {sentence};

    const int size = item.number("TailleIcone", 22);
    auto* picture = new QLabel;
    picture->setPixmap(icon(item.attribute("Icone")).pixmap(size));
    auto* both = new QWidget;
    QHBoxLayout* row = rowIn(both, size / 2);
    row->addWidget(picture, 0, Qt::AlignTop);
    row->addWidget(sentence, 1);
    return {both};
}

void LayoutBuilder::followFieldsSince(std::size_t first, QWidget* widget)
{
    std::vector<TEditChamps*> fields(body_.fields_.begin() + first, body_.fields_.end());
    std::erase_if(fields,
                  [](TEditChamps* field) { return isInvisible(field->descripteur().TypeChamp); });
    if (!fields.empty())
        body_.followers_.push_back({widget, std::move(fields)});
}

LayoutBuilder::Piece LayoutBuilder::line(const ScreenItem& item)
{
    const std::size_t first = body_.fields_.size();
    Piece whole{new QWidget};
    QHBoxLayout* row = rowIn(whole.widget, labelGap - 2);
    if (!item.text.isEmpty())
        whole.label = plainLabel(item.text);

    bool stretches = false;
    for (const ScreenItem& child : item.children) {
        if (child.kind == ScreenItem::Espace) {
            row->addStretch(1);
            stretches = true;
            continue;
        }
        Piece piece = build(child);
        if (!piece.widget)
            continue;
        if (child.kind == ScreenItem::Texte && !child.has("Icone")) {
            body_.texts_.back()->setWordWrap(false);
            piece.wide = false;
        }
        if (piece.label && row->isEmpty() && !whole.label) {
            whole.label = piece.label;
        } else if (piece.label) {
            piece.label->setIndent(row->isEmpty() ? 0 : labelGap);
            row->addWidget(piece.label);
        }
        row->addWidget(piece.widget, piece.wide ? child.number("Poids", 1) : 0);
        stretches = stretches || piece.wide;
        whole.tall = whole.tall || piece.tall;
    }
    if (!stretches)
        row->addStretch(1);
    followFieldsSince(first, whole.widget);
    if (!item.text.isEmpty())
        followFieldsSince(first, whole.label);
    return whole;
}

LayoutBuilder::Piece LayoutBuilder::table(const ScreenItem& item)
{
    const std::size_t first = body_.fields_.size();
    auto* widget = new QWidget;
    QGridLayout* grid = gridIn(widget);
    const QStringList titles = item.attribute("Titres").split(';');
    for (int column = 0; column < titles.size() && item.has("Titres"); ++column)
        grid->addWidget(plainLabel(titles[column], "note"), 0, column + 1);

    int row = 0;
    for (const ScreenItem& cells : item.children) {
        const std::size_t firstOfRow = body_.fields_.size();
        ++row;
        int column = 0;
        for (const ScreenItem& cell : cells.children) {
            const Piece piece = build(cell);
            if (piece.label && !item.has("Titres") && cells.text.isEmpty()) {
                const bool leads = column == 0;
                grid->addWidget(piece.label, row, leads ? 0 : ++column);
                if (leads)
                    alignLabel(*grid, *piece.label);
            } else {
                if (auto* control = dynamic_cast<TEditChamps*>(piece.widget)) {
                    control->setLabel(nullptr);
                    if (item.has("Titres") || cell.text.isEmpty())
                        control->setAccessibleName(cells.text + '/' + titles.value(column));
                }
                delete piece.label;
            }
            if (piece.widget)
                grid->addWidget(piece.widget, row, ++column,
                                piece.wide ? Qt::Alignment() : Qt::AlignLeft);
        }
        if (cells.text.isEmpty())
            continue;
        QLabel* label = plainLabel(cells.text);
        grid->addWidget(label, row, 0);
        followFieldsSince(firstOfRow, label);
        alignLabel(*grid, *label);
    }
    grid->setColumnStretch(grid->columnCount(), 1);
    followFieldsSince(first, widget);
    return {widget};
}

LayoutBuilder::Piece LayoutBuilder::block(const ScreenItem& item)
{
    const std::size_t first = body_.fields_.size();
    Piece piece;
    if (item.kind == ScreenItem::Groupe || item.kind == ScreenItem::Volet) {
        auto* card = new TContainerElastic(item, inCard_);
        const QScopedValueRollback inside(inCard_, true);
        piece = {card, nullptr, stack(card->content(), item.children)};
    } else {
        piece.widget = new QWidget;
        piece.tall = stack(*piece.widget, item.children);
    }
    followFieldsSince(first, piece.widget);
    return piece;
}

// A child of columns or of a splitter: its labels line up only among themselves.
LayoutBuilder::Piece LayoutBuilder::standingAlone(const ScreenItem& item)
{
    const std::size_t first = body_.fields_.size();
    Piece piece{new QWidget};
    piece.tall = fill(*piece.widget, {&item, 1});
    if (item.kind == ScreenItem::Groupe) {
        // Cards side by side are as high as each other.
        auto* grid = static_cast<QGridLayout*>(piece.widget->layout());
        grid->setRowStretch(0, 1);
        grid->setRowStretch(1, 0);
    }
    followFieldsSince(first, piece.widget);
    return piece;
}

LayoutBuilder::Piece LayoutBuilder::columns(const ScreenItem& item)
{
    Piece whole{new QWidget};
    QHBoxLayout* row = rowIn(whole.widget, inCard_ ? 2 * blockGap : blockGap);
    for (const ScreenItem& child : item.children) {
        const Piece piece = standingAlone(child);
        row->addWidget(piece.widget, child.number("Poids", 1));
        whole.tall = whole.tall || piece.tall;
    }
    return whole;
}

LayoutBuilder::Piece LayoutBuilder::splitter(const ScreenItem& item)
{
    auto* bars = new TQNSplitter(body_.ecran_.NumeroEcran(), item);
    for (const ScreenItem& child : item.children) {
        QWidget* pane = standingAlone(child).widget;
        if (child.champ.TypeChamp == FieldKind::ExplorerBar) // it has a width of its own
            pane->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
        bars->addWidget(pane);
    }
    bars->LitPosition();
    return {bars, nullptr, !item.children.empty()};
}

LayoutBuilder::Piece LayoutBuilder::pages(TPageEcran* control)
{
    Piece piece{control};
    for (const ScreenItem& child : control->item().children) {
        auto* page = new ScreenPage(child, page_);
        const QScopedValueRollback inside(page_, page);
        piece.tall = fill(*page, child.children) || piece.tall;
        control->addPage(page);
    }
    return piece;
}

QWidget* LayoutBuilder::buttonRow(const ScreenItem& item)
{
    auto* widget = new QWidget;
    QHBoxLayout* row = rowIn(widget, 8);
    if (std::ranges::count(item.children, ScreenItem::Espace, &ScreenItem::kind) == 0)
        row->addStretch(1);
    for (const ScreenItem& child : item.children) {
        if (child.kind == ScreenItem::Espace) {
            row->addStretch(1);
            continue;
        }
        const Piece piece = build(child);
        if (piece.label)
            row->addWidget(piece.label);
        if (piece.widget)
            row->addWidget(piece.widget);
    }
    return widget;
}

} // namespace ravo
