#include "toolkit/preview/preview/preview_window.h"

#include "core/runtime/interaction.h"
#include "toolkit/preview/preview/preview_zone.h"
#include "toolkit/windows/icons.h"

#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QScreen>
#include <QScrollBar>
#include <QShortcut>
#include <QToolButton>

namespace ravo {

namespace {

constexpr int LargestZoom = 400;

QString zoomText(int zoom)
{
    return zoom == TPreviewZone::WholePage ? QString("Page entière") : QString::number(zoom) + u'%';
}

// The preview must outlive the screen that printed, so it belongs to the outermost window.
QWidget* outermostWindow()
{
    QWidget* window = QApplication::activeWindow();
    while (window && window->parentWidget())
        window = window->parentWidget()->window();
    return window;
}

} // namespace

TMDIBrouillon::TMDIBrouillon(std::unique_ptr<TRealPrint> renderer, QWidget* parent)
    : QDialog(parent, Qt::Window), renderer_(std::move(renderer)), grid_(new QGridLayout)
{
    const QString title = renderer_->Titre();
    setWindowTitle("Aperçu avant impression" + (title.isEmpty() ? QString() : " - " + title));
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(6, 6, 6, 6);
    layout->addLayout(buildToolBar());
    layout->addLayout(grid_, 1);
    const int width = renderer_->orientation() == Orientation::Paysage ? 1220 : 980;
    const QRect desktop = screen()->availableGeometry();
    // Centred on its parent, a window this tall would have its title bar off the screen.
    resize(QSize(width, 1000).boundedTo(desktop.size() * 0.9));
    move(desktop.center().x() - this->width() / 2, desktop.top() + desktop.height() / 50);
    setWindowState(Qt::WindowMaximized);
    showView(view_);
    zones_.front()->setFocus();
}

TMDIBrouillon::~TMDIBrouillon()
{
    qDeleteAll(zones_);
    renderer_->Notifie(CodeNotification::ApercuDetruit);
}

void TMDIBrouillon::Ouvre(std::unique_ptr<TRealPrint> renderer, bool modal)
{
    QWidget* blocking = QApplication::activeModalWidget();
    if (modal || blocking) {
        TMDIBrouillon(std::move(renderer), blocking ? blocking : outermostWindow()).exec();
        return;
    }
    auto* window = new TMDIBrouillon(std::move(renderer), outermostWindow());
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->show();
}

bool TMDIBrouillon::OuvreFichier(const QString& spool, FabriqueImpression notifications, bool modal)
{
    auto renderer = std::make_unique<TRealPrint>(
        SpooledDocument{.spool = SpoolFile::kept(spool),
                        .listener = std::make_shared<PrintListener>(std::move(notifications))});
    if (!renderer->PrepareImpression())
        return false;
    Ouvre(std::move(renderer), modal);
    return true;
}

QList<int> TMDIBrouillon::pagesShown() const
{
    QList<int> pages;
    for (int i = 0; i < view_.zones() && zones_[i]->page(); ++i)
        pages << zones_[i]->page();
    return pages;
}

void TMDIBrouillon::done(int result)
{
    renderer_->Notifie(CodeNotification::ApercuFerme);
    QDialog::done(result);
}

QLayout* TMDIBrouillon::buildToolBar()
{
    auto* bar = new QHBoxLayout;
    addButton(bar, "imprimer", "document-print", "&Imprimer…", QKeySequence::Print,
              [this] { print(); });
    bar->addStretch();
    first_ = addButton(bar, "premiere", "go-first", "Première page", Qt::CTRL | Qt::Key_Home,
                       [this] { goTo(1, CodeNotification::PremierePage); });
    previous_ = addButton(bar, "precedente", "go-previous", "Page(s) précédente(s)",
                          Qt::CTRL | Qt::Key_PageUp, [this] { previousPages(); });
    position_ = new QLabel;
    position_->setAlignment(Qt::AlignCenter);
    position_->setMinimumWidth(fontMetrics().horizontalAdvance("Pages 000 à 000 sur 000"));
    bar->addWidget(position_);
    next_ = addButton(bar, "suivante", "go-next", "Page(s) suivante(s)",
                      Qt::CTRL | Qt::Key_PageDown, [this] { nextPages(); });
    last_ = addButton(bar, "derniere", "go-last", "Dernière page", Qt::CTRL | Qt::Key_End,
                      [this] { lastPages(); });
    bar->addStretch();

    viewChoices_ = new QWidget;
    auto* choices = new QHBoxLayout(viewChoices_);
    choices->setContentsMargins({});
    zoomChoice_ = addCombo(choices, "zoom", "&Zoom",
                           {zoomText(TPreviewZone::WholePage), "100%", "90%", "80%", "75%", "70%",
                            "60%", "50%", "40%", "30%", "20%"},
                           &TMDIBrouillon::ChangeZoom);
    gridChoice_ = addCombo(
        choices, "disposition", "&Pages",
        {"1*1", "2*1", "3*1", "4*1", "1*2", "2*2", "3*2", "4*2", "1*3", "2*3", "3*3", "4*3"},
        &TMDIBrouillon::ChangeDisposition);
    bar->addWidget(viewChoices_);
    addButton(bar, "fermer", "window-close", "&Fermer", {}, [this] { reject(); });
    return bar;
}

QToolButton* TMDIBrouillon::addButton(QLayout* bar, const QString& name, const QString& iconName,
                                      const QString& text, const QKeySequence& key,
                                      std::function<void()> action)
{
    auto* button = new QToolButton;
    button->setObjectName(name);
    button->setIcon(icon(iconName));
    button->setIconSize({22, 22});
    button->setText(text);
    button->setAutoRaise(true);
    if (text.contains(u'&'))
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    if (!key.isEmpty()) {
        button->setToolTip(QString(text).remove(u'&') + " (" +
                           key.toString(QKeySequence::NativeText) + ')');
        connect(new QShortcut(key, this), &QShortcut::activated, button, &QToolButton::click);
    }
    connect(button, &QToolButton::clicked, this, std::move(action));
    bar->addWidget(button);
    return button;
}

QComboBox* TMDIBrouillon::addCombo(QLayout* bar, const QString& name, const QString& label,
                                   const QStringList& entries, void (TMDIBrouillon::*apply)())
{
    auto* combo = new QComboBox;
    combo->setObjectName(name);
    combo->setEditable(true);
    combo->setInsertPolicy(QComboBox::NoInsert);
    combo->setCompleter(nullptr);
    combo->addItems(entries);
    connect(combo, &QComboBox::activated, this, apply);
    connect(combo->lineEdit(), &QLineEdit::editingFinished, this, apply);
    auto* caption = new QLabel(label);
    caption->setBuddy(combo);
    bar->addWidget(caption);
    bar->addWidget(combo);
    return combo;
}

TPreviewZone* TMDIBrouillon::createZone()
{
    auto* zone = new TPreviewZone(*renderer_, this);
    zone->installEventFilter(this);
    zone->clicked = [this, zone] { BasculeLoupe(*zone); };
    zone->wheeledPastEdge = [this](int direction) { turnPage(direction); };
    connect(zone, &QWidget::customContextMenuRequested, this,
            [this, zone](QPoint where) { showMenu(*zone, zone->mapToGlobal(where)); });
    return zone;
}

bool TMDIBrouillon::eventFilter(QObject* watched, QEvent* event)
{
    return event->type() == QEvent::KeyPress &&
           zoneKey(*static_cast<TPreviewZone*>(watched), *static_cast<QKeyEvent*>(event));
}

void TMDIBrouillon::keyPressEvent(QKeyEvent* event)
{
    const bool paging = event->key() == Qt::Key_PageUp || event->key() == Qt::Key_PageDown;
    if (!paging || !zoneKey(*zones_.front(), *event))
        QDialog::keyPressEvent(event);
}

// All the zones scroll together.
bool TMDIBrouillon::zoneKey(TPreviewZone& zone, const QKeyEvent& key)
{
    struct Scroll {
        Qt::Orientation bar;
        QAbstractSlider::SliderAction action;
        int direction;
    };
    static const std::map<int, Scroll> Scrolls{
        {Qt::Key_Up, {Qt::Vertical, QAbstractSlider::SliderSingleStepSub, -1}},
        {Qt::Key_Down, {Qt::Vertical, QAbstractSlider::SliderSingleStepAdd, 1}},
        {Qt::Key_PageUp, {Qt::Vertical, QAbstractSlider::SliderPageStepSub, -1}},
        {Qt::Key_PageDown, {Qt::Vertical, QAbstractSlider::SliderPageStepAdd, 1}},
        {Qt::Key_Left, {Qt::Horizontal, QAbstractSlider::SliderSingleStepSub, 0}},
        {Qt::Key_Right, {Qt::Horizontal, QAbstractSlider::SliderSingleStepAdd, 0}},
    };
    if (key.key() == Qt::Key_Space || key.key() == Qt::Key_Return) {
        BasculeLoupe(zone);
        return true;
    }
    const auto found = Scrolls.find(key.key());
    if (found == Scrolls.end())
        return false;
    const Scroll& scroll = found->second;
    const int before = zone.verticalScrollBar()->value();
    for (TPreviewZone* each : zones_)
        (scroll.bar == Qt::Vertical ? each->verticalScrollBar() : each->horizontalScrollBar())
            ->triggerAction(scroll.action);
    if (scroll.direction != 0 && zone.verticalScrollBar()->value() == before)
        turnPage(scroll.direction);
    return true;
}

void TMDIBrouillon::showMenu(TPreviewZone& zone, QPoint where)
{
    QMenu menu(this);
    menu.addAction("&Imprimer…", this, [this] { print(); });
    menu.addAction("I&mprimer la page…", this,
                   [&] {
                       renderer_->Imprime({zone.page(), zone.page()});
                   })
        ->setEnabled(zone.page() && !renderer_->ModeCaractere());
    menu.addSeparator();
    menu.addAction("Page(s) &suivante(s)", this, [this] { nextPages(); })
        ->setEnabled(next_->isEnabled());
    menu.addAction("&Page(s) précédente(s)", this, [this] { previousPages(); })
        ->setEnabled(previous_->isEnabled());
    menu.exec(where);
}

// Zones are hidden rather than destroyed: the one that was clicked is still handling its click.
void TMDIBrouillon::showView(View view)
{
    view_ = view;
    while (int(zones_.size()) < view.zones())
        zones_.push_back(createZone());
    for (int i = 0; i < int(zones_.size()); ++i) {
        grid_->removeWidget(zones_[i]);
        if (i < view.zones())
            grid_->addWidget(zones_[i], i / view.columns, i % view.columns);
        zones_[i]->setVisible(i < view.zones());
        zones_[i]->FixeZoom(view.zoom);
    }
    showPagesFrom(view.firstPage);
}

void TMDIBrouillon::showPagesFrom(int page)
{
    const auto groupOf = [&](int number) {
        return (std::max(number, 1) - 1) / view_.zones() * view_.zones() + 1;
    };
    // A truncated spool turns out to be shorter than it said.
    if (!zones_.front()->ChargePage(groupOf(page)))
        zones_.front()->ChargePage(groupOf(renderer_->NombrePages()));
    view_.firstPage = std::max(zones_.front()->page(), 1);
    for (int i = 1; i < view_.zones(); ++i)
        zones_[i]->ChargePage(view_.firstPage + i);
    ActiveNavigation();
}

void TMDIBrouillon::goTo(int page, CodeNotification between)
{
    showPagesFrom(page);
    const bool backward = between == CodeNotification::PagesPrecedentes;
    const bool forward = between == CodeNotification::PagesSuivantes;
    renderer_->Notifie(backward && !previous_->isEnabled() ? CodeNotification::PremierePage
                       : forward && !next_->isEnabled()    ? CodeNotification::DernierePage
                                                           : between);
}

void TMDIBrouillon::previousPages()
{
    goTo(view_.firstPage - view_.zones(), CodeNotification::PagesPrecedentes);
}

void TMDIBrouillon::nextPages()
{
    goTo(view_.firstPage + view_.zones(), CodeNotification::PagesSuivantes);
}

void TMDIBrouillon::lastPages()
{
    const Sablier hourglass;
    goTo(renderer_->NombrePages(), CodeNotification::DernierePage);
}

// Scrolling on past the edge of a lone page leads to its neighbour.
void TMDIBrouillon::turnPage(int direction)
{
    QToolButton* button = direction < 0 ? previous_ : next_;
    if (view_.zones() > 1 || !button->isEnabled())
        return;
    button->click();
    if (direction < 0)
        zones_.front()->verticalScrollBar()->triggerAction(QAbstractSlider::SliderToMaximum);
}

void TMDIBrouillon::ActiveNavigation()
{
    const int pages = renderer_->NombrePages();
    const int last = std::min(view_.firstPage + view_.zones() - 1, pages);
    const QWidget* focused = focusWidget();
    for (QToolButton* button : {first_, previous_})
        button->setEnabled(view_.firstPage > 1);
    for (QToolButton* button : {next_, last_})
        button->setEnabled(last < pages);
    if (focused && !focused->isEnabled())
        zones_.front()->setFocus();
    position_->setText(
        last > view_.firstPage
            ? QString("Pages %1 à %2 sur %3").arg(view_.firstPage).arg(last).arg(pages)
            : QString("Page %1 sur %2").arg(last).arg(pages));
}

void TMDIBrouillon::ChangeZoom()
{
    const QString typed = zoomChoice_->currentText();
    const int zoom = QString(typed).remove(u'%').trimmed().toInt();
    if (beforeMagnifier_)
        return;
    if (typed == zoomText(TPreviewZone::WholePage) || (zoom > 0 && zoom <= LargestZoom))
        view_.zoom = zoom;
    for (TPreviewZone* zone : zones_)
        zone->FixeZoom(view_.zoom);
    zoomChoice_->setEditText(zoomText(view_.zoom));
}

void TMDIBrouillon::ChangeDisposition()
{
    if (beforeMagnifier_)
        return;
    View wanted = view_;
    wanted.columns = gridChoice_->currentText().section(u'*', 0, 0).toShort();
    wanted.rows = gridChoice_->currentText().section(u'*', 1).toShort();
    if (wanted.columns > 0 && wanted.rows > 0 && wanted.zones() <= MostZones &&
        (wanted.columns != view_.columns || wanted.rows != view_.rows))
        showView(wanted);
    gridChoice_->setEditText(QString("%1*%2").arg(view_.columns).arg(view_.rows));
}

void TMDIBrouillon::BasculeLoupe(const TPreviewZone& zone)
{
    if (beforeMagnifier_) {
        showView(*std::exchange(beforeMagnifier_, std::nullopt));
    } else if ((view_.zones() > 1 || view_.zoom == TPreviewZone::WholePage) &&
               zone.hasSeveralLines()) {
        beforeMagnifier_ = view_;
        showView({.firstPage = zone.page(), .zoom = 100});
        zones_.front()->setFocus();
    }
    viewChoices_->setVisible(!beforeMagnifier_);
}

void TMDIBrouillon::print()
{
    if (renderer_->ImprimeAvecDialogue(this,
                                       {view_.firstPage, view_.firstPage + view_.zones() - 1}))
        accept();
}

} // namespace ravo
