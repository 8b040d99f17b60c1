#include "toolkit/windows/layout/screen_body.h"

#include "toolkit/windows/layout/containers.h"
#include "toolkit/windows/layout/layout_builder.h"
#include "toolkit/windows/layout/pages.h"
#include "toolkit/windows/look/colours.h"
#include "toolkit/windows/screen_window.h"

#include <QLabel>
#include <QScrollArea>
#include <QVBoxLayout>

namespace ravo {

namespace {

constexpr int screenMargin = 14;

// Asks for all the room that its content needs; it scrolls only when that cannot be had.
class Scroller : public QScrollArea {
public:
    QSize sizeHint() const override
    {
        QSize size = widget()->sizeHint().expandedTo(widget()->minimumSize());
        if (widget()->hasHeightForWidth())
            size.setHeight(std::max(size.height(), widget()->heightForWidth(size.width())));
        return size;
    }

protected:
    bool focusNextPrevChild(bool) override { return false; }
};

} // namespace

ScreenBody::ScreenBody(TMyMDIChild& ecran) : ecran_(ecran), root_(ecran.description().root)
{
    for (const DescripteurChamp& attached : ecran.attachedFields()) {
        const auto carries = [&](const ScreenItem& item) {
            return item.champ.NoFonction == attached.NoFonction;
        };
        std::erase_if(root_.children, carries);
        ScreenItem item;
        item.kind = ScreenItem::Champ;
        item.champ = attached;
        root_.children.insert(root_.children.begin(), item);
    }
}

void ScreenBody::build()
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);

    notice_ = new QLabel;
    notice_->setMargin(8);
    notice_->setIndent(screenMargin - 8);
    notice_->setAutoFillBackground(true);
    QPalette colours = notice_->palette();
    colours.setColor(QPalette::Window, Colour::notice);
    notice_->setPalette(colours);
    column->addWidget(notice_);
    notice_->hide();

    scroller_ = new Scroller;
    scroller_->setFrameShape(QFrame::NoFrame);
    scroller_->setFocusPolicy(Qt::NoFocus);
    scroller_->setWidgetResizable(true);
    column->addWidget(scroller_, 1);

    std::span<const ScreenItem> items = root_.children;
    const bool hasFooter = !items.empty() && items.back().kind == ScreenItem::Boutons;
    LayoutBuilder builder(*this);
    auto* content = new QWidget;
    builder.fill(*content, hasFooter ? items.first(items.size() - 1) : items, screenMargin);
    scroller_->setWidget(content);

    if (hasFooter) {
        QWidget* footer = builder.buttonRow(items.back());
        footer->layout()->setContentsMargins(screenMargin, 10, screenMargin, 10);
        column->addWidget(makeRule());
        column->addWidget(footer);
    }
}

QSize ScreenBody::sizeHint() const
{
    return QWidget::sizeHint().expandedTo({root_.number("W"), root_.number("H")});
}

bool ScreenBody::isLive(const TEditChamps& field) const
{
    const auto page = pageOf_.find(&field);
    return page != pageOf_.end() && (!page->second || page->second->live());
}

std::vector<TEditChamps*> ScreenBody::liveFields() const
{
    std::vector<TEditChamps*> live;
    std::ranges::copy_if(fields_, std::back_inserter(live),
                         [this](const TEditChamps* field) { return isLive(*field); });
    return live;
}

TEditChamps* ScreenBody::firstList() const
{
    for (TEditChamps* field : liveFields()) {
        if (field->descripteur().TypeChamp == FieldKind::List && field->shown())
            return field;
    }
    return nullptr;
}

TCustomOngletFP* ScreenBody::tabs(int numero) const
{
    const auto found = std::ranges::find_if(tabs_, [&](const TCustomOngletFP* tabs) {
        return numero == 0 || tabs->numero() == numero;
    });
    return found == tabs_.end() ? nullptr : *found;
}

TCustomOngletFP* ScreenBody::tabsAround(const TEditChamps* field) const
{
    for (TCustomOngletFP* candidate : tabs_ | std::views::reverse) {
        if (field && candidate->isAncestorOf(field))
            return candidate;
    }
    return tabs(0);
}

std::vector<TEditChamps*> ScreenBody::followValues()
{
    for (TCustomOngletFP* control : tabs_)
        control->askWhichTabsShow();
    for (TListEcran* list : pageLists_)
        list->follow();
    return takeNewFields();
}

std::vector<TEditChamps*> ScreenBody::takeNewFields()
{
    std::vector<TEditChamps*> appeared = liveFields();
    std::set<const TEditChamps*> live(appeared.begin(), appeared.end());
    std::erase_if(appeared, [this](const TEditChamps* field) { return seen_.contains(field); });
    seen_ = std::move(live);
    return appeared;
}

bool ScreenBody::lagsBehindValues() const
{
    return std::ranges::any_of(pageLists_, &TListEcran::lags);
}

bool ScreenBody::refresh()
{
    const auto heightOf = [](const TStatic2& text) {
        return text.isHidden() ? 0 : text.sizeHint().height();
    };
    bool grown = false;
    for (TStatic2* text : texts_) {
        const int before = heightOf(*text);
        text->refresh(ecran_);
        grown |= heightOf(*text) > before;
    }
    for (const Follower& follower : followers_)
        follower.widget->setHidden(std::ranges::none_of(follower.fields, &TEditChamps::shown));
    return grown;
}

QWidget* ScreenBody::areaOf(const QWidget& control) const
{
    for (QWidget* above = control.parentWidget(); above != this; above = above->parentWidget()) {
        if (dynamic_cast<ScreenPage*>(above))
            return above;
    }
    return scroller_->widget();
}

void ScreenBody::scrollTo(TEditChamps& field)
{
    if (scroller_->isVisible() && scroller_->isAncestorOf(&field))
        scroller_->ensureWidgetVisible(&field, 0, 0);
}

void ScreenBody::showNotice(const QString& text)
{
    notice_->setText(text);
    notice_->setHidden(text.isEmpty());
}

QString ScreenBody::notice() const
{
    return notice_->text();
}

} // namespace ravo
