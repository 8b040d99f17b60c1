#include "toolkit/windows/layout/containers.h"

#include "core/forms/user_settings.h"
#include "core/runtime/text_forms.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/layout/fresh_sizes.h"
#include "toolkit/windows/look/colours.h"
#include "toolkit/windows/look/style.h"
#include "toolkit/windows/screen_window.h"

#include <QPainter>
#include <QToolButton>
#include <QVBoxLayout>

namespace ravo {

namespace {

constexpr int cardPadding = 10;
constexpr int widestSentence = 560;
constexpr int sizeOfWeight = 1000;

} // namespace

void applyTextStyle(QWidget& label, const QString& style)
{
    QFont font = label.font();
    font.setBold(style == "titre" || style == "gras" || style == "section");
    if (style == "titre")
        font.setPointSizeF(font.pointSizeF() * 1.3);
    label.setFont(font);

    static const QHash<QString, QColor> colours = {{"titre", Colour::heading},
                                                   {"section", Colour::heading},
                                                   {"note", Colour::quietText},
                                                   {"alerte", Colour::alert}};
    if (!colours.contains(style))
        return;
    QPalette palette = label.palette();
    palette.setColor(QPalette::WindowText, colours[style]);
    palette.setColor(QPalette::ButtonText, colours[style]);
    label.setPalette(palette);
}

QWidget* makeRule()
{
    auto* rule = new QWidget;
    rule->setFixedHeight(1);
    rule->setAutoFillBackground(true);
    QPalette palette = rule->palette();
    palette.setColor(QPalette::Window, Colour::rule);
    rule->setPalette(palette);
    return rule;
}

TContainerElastic::TContainerElastic(const ScreenItem& item, bool nested)
    : content_(new QWidget), nested_(nested)
{
    auto* column = new QVBoxLayout(this);
    const int side = nested ? 0 : sideMargin;
    column->setContentsMargins(side, nested ? 4 : cardPadding, side, nested ? 0 : cardPadding);
    column->setSpacing(7);
    column->addWidget(content_, 1);
    if (item.text.isEmpty())
        return;
    QWidget* title = item.kind == ScreenItem::Volet ? foldingTitle(item) : new QLabel(item.text);
    applyTextStyle(*title, "section");
    column->insertWidget(0, title);
}

QWidget* TContainerElastic::foldingTitle(const ScreenItem& item)
{
    auto* title = new QToolButton;
    title->setText(item.text);
    title->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    title->setAutoRaise(true);
    title->setFocusPolicy(Qt::NoFocus);
    const auto unfold = [this, title](bool unfolded) {
        content_->setHidden(!unfolded);
        title->setIcon(icon(unfolded ? "arrow-down" : "arrow-right"));
        setSizePolicy(QSizePolicy::Preferred,
                      unfolded ? QSizePolicy::Preferred : QSizePolicy::Fixed);
    };
    unfold(!item.flag("Replie"));
    connect(title, &QToolButton::clicked, this, [this, unfold] {
        TMyMDIChild* ecran = TMyMDIChild::containing(this);
        const bool unfolds = content_->isHidden();
        if (!unfolds && !ecran->leaveField())
            return;
        unfold(unfolds);
        if (!unfolds)
            return;
        // A box has no room to spare for what unfolds.
        forgetSizesIn(*ecran);
        if (auto* host = dynamic_cast<ScreenHost*>(ecran->parentWidget()))
            host->refit();
    });
    return title;
}

void TContainerElastic::paintEvent(QPaintEvent*)
{
    if (nested_ || ancienAspect())
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Colour::rule);
    painter.setBrush(Colour::card);
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 6, 6);
}

TQNSplitter::TQNSplitter(int ecran, const ScreenItem& item)
    : QSplitter(item.attribute("Sens") == "vertical" ? Qt::Vertical : Qt::Horizontal),
      key_(QString("ECRAN%1/SPLITTER%2").arg(ecran).arg(item.id)), item_(item)
{
    setChildrenCollapsible(false);
    setHandleWidth(cardPadding);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    connect(this, &QSplitter::splitterMoved, this, &TQNSplitter::EcritPosition);
}

// Empty when the user has left none that can be used.
QList<int> TQNSplitter::stored() const
{
    QList<int> stored;
    for (const QString& size :
         screenSettingsFile().value(key_).toString().split(';', Qt::SkipEmptyParts))
        stored << size.toInt();
    const bool usable =
        stored.size() == count() && std::ranges::none_of(stored, [](int size) { return size < 2; });
    return usable ? stored : QList<int>();
}

void TQNSplitter::LitPosition()
{
    QList<int> wanted = stored();
    if (wanted.isEmpty()) {
        for (const ScreenItem& child : item_.children)
            wanted << child.number("Poids", 1) * sizeOfWeight;
    }
    setSizes(wanted);
}

// A pane that does not show keeps its own size, or takes that of its like beside the others.
void TQNSplitter::EcritPosition() const
{
    const auto weight = [this](int pane) {
        return pane < std::ssize(item_.children) ? item_.children[pane].number("Poids", 1) : 1;
    };
    const QList<int> before = stored();
    const QList<int> shown = sizes();
    int room = 0;
    int weights = 0;
    for (int pane = 0; pane < shown.size(); ++pane) {
        if (shown[pane] > 0) {
            room += shown[pane];
            weights += weight(pane);
        }
    }
    QString text;
    for (int pane = 0; pane < shown.size(); ++pane) {
        const int hidden =
            before.isEmpty() ? room * weight(pane) / std::max(weights, 1) : before[pane];
        text += QString::number(shown[pane] > 0 ? shown[pane] : hidden) + ';';
    }
    screenSettingsFile().setValue(key_, text);
}

TStatic2::TStatic2(const ScreenItem& item) : item_(item)
{
    setText(item.text);
    setTextFormat(Qt::PlainText);
    setWordWrap(true);
    applyTextStyle(*this, item.attribute("Style"));
}

void TStatic2::refresh(TMyMDIChild& ecran)
{
    DescripteurChamp champ = item_.champ;
    if (champ.asksForValue() && ecran.bind(champ))
        setText(champ.donnee.text());
    const bool silent = champ.asksForValue() && text_.isEmpty();
    setHidden(hiddenByUser || silent || !ecran.modes().contains(champ.Famille));
}

void TStatic2::setText(const QString& text)
{
    text_ = text;
    QLabel::setText(avecEspacesInsecables(text));
}

QSize TStatic2::sizeHint() const
{
    const int width = std::min(fontMetrics().size(0, text()).width() + 4, widestSentence);
    return {width, heightForWidth(width)};
}

} // namespace ravo
