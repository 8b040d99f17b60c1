#include "toolkit/windows/layout/pages.h"

#include "toolkit/windows/icons.h"
#include "toolkit/windows/layout/heading.h"
#include "toolkit/windows/screen_window.h"

#include <QGridLayout>
#include <QStackedWidget>
#include <QTabBar>
#include <QVBoxLayout>

namespace ravo {

namespace {

bool isCommand(const ScreenPage& page)
{
    return page.item().children.empty() && page.item().has("Commande");
}

} // namespace

TPageEcran::TPageEcran(TMyMDIChild& ecran, const ScreenItem& item)
    : ecran_(ecran), item_(item), stack_(new QStackedWidget)
{
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(10);
    column->addWidget(stack_, 1);
}

void TPageEcran::addPage(ScreenPage* page)
{
    pages_.push_back(page);
    stack_->addWidget(page);
}

void TPageEcran::AffichePageIndex(int index)
{
    shown_ = index;
    for (int each = 0; each < std::ssize(pages_); ++each)
        pages_[each]->setCurrent(each == index);
    stack_->setCurrentIndex(index);
}

TListEcran::TListEcran(TMyMDIChild& ecran, const ScreenItem& item) : TPageEcran(ecran, item) {}

int TListEcran::wantedPage() const
{
    DescripteurChamp driver = item_.champ;
    const long long value =
        ecran_.bind(driver) ? driver.donnee.integer() : item_.number("PageActive");
    for (int index = 0; index < std::ssize(pages_); ++index) {
        if (pages_[index]->item().number("Valeur", index) == value)
            return index;
    }
    return pages_.empty() ? shown_ : std::max(shown_, 0);
}

bool TListEcran::lags() const
{
    return wantedPage() != shown_;
}

void TListEcran::follow()
{
    if (!lags())
        return;
    AffichePageIndex(wantedPage());
    if (item_.flag("Fixe"))
        alignWithFormAround();
    // A window whose page never changes, or that never grows with it, keeps no room for the others.
    if (!item_.flag("Fixe") && (ecran_.modal() || !opensMaximised(ecran_.description().root)))
        return;
    for (int index = 0; index < std::ssize(pages_); ++index) {
        const auto policy = index == shown_ ? QSizePolicy::Preferred : QSizePolicy::Ignored;
        pages_[index]->setSizePolicy(policy, policy);
    }
}

// Whichever of the form's pages has the longest label, the fields of all stay in one column.
void TListEcran::alignWithFormAround()
{
    auto* around = dynamic_cast<QGridLayout*>(parentWidget()->layout());
    auto* own = dynamic_cast<QGridLayout*>(pages_[shown_]->layout());
    if (!around || !own)
        return;
    const int labels = std::max(around->columnMinimumWidth(0), own->columnMinimumWidth(0));
    around->setColumnMinimumWidth(0, labels);
    for (const QObject* child : parentWidget()->children()) {
        const auto* list = dynamic_cast<const TListEcran*>(child);
        if (!list || list->shown_ < 0 || !list->item_.flag("Fixe"))
            continue;
        if (auto* grid = dynamic_cast<QGridLayout*>(list->pages_[list->shown_]->layout()))
            grid->setColumnMinimumWidth(0, labels);
    }
}

TCustomOngletFP::TCustomOngletFP(TMyMDIChild& ecran, const ScreenItem& item)
    : TPageEcran(ecran, item), bar_(new QTabBar)
{
    static_cast<QVBoxLayout*>(layout())->insertWidget(0, bar_);
    bar_->setFocusPolicy(Qt::NoFocus);
    bar_->setExpanding(false);
    stack_->hide();
    // However the bar was moved, it goes back until the focused field has agreed.
    connect(bar_, &QTabBar::currentChanged, this, [this](int index) {
        select(selected_);
        choose(index);
    });
}

void TCustomOngletFP::addPage(ScreenPage* page)
{
    TPageEcran::addPage(page);
    noms_.push_back({page->item().text, {}});
    const QSignalBlocker quiet(bar_);
    const int index = bar_->addTab(icon(page->item().attribute("Icone")), page->item().text);
    if (!isCommand(*page))
        stack_->show();
    if (index == 0 || index == item_.number("PageActive"))
        select(index);
}

void TCustomOngletFP::select(int index)
{
    selected_ = index;
    const QSignalBlocker quiet(bar_);
    bar_->setCurrentIndex(index);
    if (!isCommand(*pages_[index]))
        AffichePageIndex(index);
}

void TCustomOngletFP::SelectionneOnglet(int index)
{
    if (index < 0 || index >= NombreOnglets())
        return;
    const int before = shown_;
    select(index);
    if (shown_ != before)
        ecran_.pageShown();
}

void TCustomOngletFP::choose(int index)
{
    if (index == selected_ || index < 0)
        return;
    ecran_.run([&] {
        if (!ecran_.leaveField())
            return;
        if (!isCommand(*pages_[index]))
            return SelectionneOnglet(index);
        // Tabs that lead to other screens stay as they are: the command may be refused.
        if (!item_.has("PageActive"))
            select(index);
        ecran_.TraiteCommande({Command::Request, pages_[index]->item().number("Commande")});
    });
}

void TCustomOngletFP::step(bool forward)
{
    const int count = NombreOnglets();
    for (int distance = 1; distance < count; ++distance) {
        const int index = (selected_ + (forward ? distance : count - distance)) % count;
        if (bar_->isTabVisible(index) && bar_->isTabEnabled(index))
            return choose(index);
    }
}

void TCustomOngletFP::leaveHiddenTab()
{
    for (int index = 0; index < NombreOnglets() && !bar_->isTabVisible(selected_); ++index) {
        if (bar_->isTabVisible(index))
            select(index);
    }
    if (selected_ >= 0)
        select(selected_);
}

void TCustomOngletFP::MasqueOnglet(int index)
{
    const int before = shown_;
    const QSignalBlocker quiet(bar_);
    bar_->setTabVisible(index, false);
    leaveHiddenTab();
    if (shown_ != before)
        ecran_.pageShown();
}

void TCustomOngletFP::askWhichTabsShow()
{
    if (std::exchange(asked_, true))
        return;
    const QSignalBlocker quiet(bar_);
    for (int index = 0; index < NombreOnglets(); ++index) {
        const bool inModes = ecran_.modes().contains(pages_[index]->item().champ.Famille);
        if (!inModes || !ecran_.Contexte().tabShown(numero(), index))
            bar_->setTabVisible(index, false);
    }
    leaveHiddenTab();
}

QString TCustomOngletFP::TexteOnglet(int index) const
{
    return bar_->tabText(index);
}

void TCustomOngletFP::FixeTexteOnglet(int index, const QString& text)
{
    noms_[index].propre = text;
    RenommeOnglet(index, noms_[index].choisi);
}

void TCustomOngletFP::RenommeOnglet(int index, const QString& name)
{
    Noms& noms = noms_[index];
    noms.choisi = name;
    bar_->setTabText(index, name.isEmpty() ? noms.propre : name);
}

} // namespace ravo
