#include "toolkit/windows/frame.h"

#include "core/database/steady_reads.h"
#include "core/forms/user_settings.h"
#include "core/runtime/program.h"
#include "toolkit/windows/layout/heading.h"
#include "toolkit/windows/look/colours.h"
#include "toolkit/windows/screen_window.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QCloseEvent>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QScopedValueRollback>
#include <QSessionManager>

#include <algorithm>

namespace ravo {

namespace {

TMDIWindow* frame = nullptr;

constexpr QSize firstSize(1366, 728);
constexpr int cascadeStep = 28;
constexpr int cascadeLength = 6;

// "x;y;width;height;"
QRect parsePlacement(const QString& text)
{
    const QStringList numbers = text.split(';');
    if (numbers.size() < 4)
        return {};
    return {numbers[0].toInt(), numbers[1].toInt(), numbers[2].toInt(), numbers[3].toInt()};
}

bool hasFixedPages(const ScreenItem& item)
{
    return (item.kind == ScreenItem::Pages && item.flag("Fixe")) ||
           std::ranges::any_of(item.children, hasFixedPages);
}

} // namespace

int titleWidth(const QWidget& window)
{
    constexpr int buttons = 120;
    return window.fontMetrics().horizontalAdvance(window.windowTitle()) + buttons;
}

class TMDIWindow::Window : public QMdiSubWindow, public ScreenHost {
public:
    Window(TMDIWindow& owner, TMyMDIChild* ecran)
        : frame_(owner), ecran_(ecran), heading_(new ScreenHeading(*ecran)),
          placementKey_(QString("%1/ECRAN_%2").arg(PrefixeProgramme()).arg(ecran->NumeroEcran()))
    {
        setWidget(ecran);
        connect(this, &QWidget::windowTitleChanged, this, [this] {
            if (isVisible() && !isMaximized() && !isMinimized())
                widen({titleWidth(*this), 0});
        });
    }

    // Else Qt would give the frame the title that it had when this window was maximised.
    ~Window() override { setParent(nullptr); }

    TMyMDIChild* ecran() const { return ecran_; }
    QSize sizeHint() const override
    {
        return QMdiSubWindow::sizeHint().expandedTo({titleWidth(*this), 0});
    }

    void use()
    {
        static int uses = 0;
        lastUse_ = ++uses;
        frame_.switchTo(ecran_);
    }

    void present() override
    {
        QRect place = parsePlacement(configurationFile().value(placementKey_).toString());
        const bool placed = place.isValid();
        if (!placed) {
            const auto floats = [](const QMdiSubWindow* other) {
                return other->isVisible() && !other->isMaximized() && !other->isMinimized();
            };
            const auto rank = std::ranges::count_if(frame_.workspace_->subWindowList(), floats);
            place.setSize(sizeHint());
            place.moveCenter(frame_.workspace_->viewport()->rect().center());
            place.translate(QPoint(1, 1) * int(rank % cascadeLength) * cascadeStep);
        }
        if (hasFixedPages(ecran_->description().root))
            place.setSize(sizeHint()); // what another kind of record needed says nothing
        given_ = {};
        giveGeometry(place);
        if (opensMaximised(ecran_->description().root) || (!placed && fillsTheHeight())) {
            showMaximized();
        } else {
            show();
            given_ = geometry();
        }
        bringForward();
    }

    void bringForward() override
    {
        if (isMinimized())
            showNormal();
        use();
        frame_.workspace_->setActiveSubWindow(this);
    }

    void refit() override
    {
        heading_->refresh(isMaximized());
        if (!isMaximized())
            widen(sizeHint());
        frame_.announce();
    }

    void stayInside()
    {
        if (!isMaximized() && !isMinimized())
            giveGeometry(geometry());
    }

    void withdraw() override
    {
        if (isVisible() && !isMaximized() && !isMinimized() && isMovedByUser()) {
            const QString place =
                QString("%1;%2;%3;%4;").arg(x()).arg(y()).arg(width()).arg(height());
            configurationFile().setValue(placementKey_, place);
        }
        const QScopedValueRollback quiet(frame_.rearranging_, true);
        hide();
        frame_.workspace_->removeSubWindow(this);
        setParent(&frame_);
    }

    // The user goes back to the screen he came from.
    void dismiss() override
    {
        deleteLater();
        if (frame_.active_ != ecran_)
            return;
        frame_.active_ = nullptr;
        auto* next = static_cast<TMyMDIChild*>(ecran_->EcranParent());
        if (!next || next->closed() || next == frame_.root_)
            next = lastUsed();
        if (next && !next->closed())
            next->bringForward();
        else
            frame_.announce();
    }

protected:
    void changeEvent(QEvent* event) override
    {
        QMdiSubWindow::changeEvent(event);
        if (event->type() == QEvent::WindowStateChange)
            heading_->refresh(isMaximized());
    }

    void closeEvent(QCloseEvent* event) override
    {
        event->ignore();
        bringForward();
        ecran_->requestClose();
    }

private:
    // Of the other windows; null without any.
    TMyMDIChild* lastUsed() const
    {
        const Window* last = nullptr;
        for (const QMdiSubWindow* each : frame_.workspace_->subWindowList()) {
            const auto* window = static_cast<const Window*>(each);
            if (!last || last->lastUse_ < window->lastUse_)
                last = window;
        }
        return last ? last->ecran_ : nullptr;
    }

    // It would hide all of the window behind but the edges of its bars.
    bool fillsTheHeight() const
    {
        return sizeHint().height() * 10 > frame_.workspace_->viewport()->height() * 9;
    }

    // Only where the user put a window is remembered: the program centres the others each time.
    bool isMovedByUser() const { return given_.isValid() && geometry() != given_; }

    void giveGeometry(const QRect& place)
    {
        const bool moved = isMovedByUser();
        setGeometry(keptInside(place));
        if (!moved)
            given_ = geometry();
    }

    // Around its centre, unless the user chose its place.
    void widen(const QSize& least)
    {
        QRect place = geometry();
        const QPoint centre = place.center();
        place.setSize(place.size().expandedTo(least));
        if (!isMovedByUser())
            place.moveCenter(centre);
        giveGeometry(place);
    }

    QRect keptInside(QRect place) const
    {
        const QSize room = frame_.workspace_->viewport()->size();
        place.setSize(place.size().boundedTo(room));
        place.moveLeft(std::clamp(place.left(), 0, room.width() - place.width()));
        place.moveTop(std::clamp(place.top(), 0, room.height() - place.height()));
        return place;
    }

    TMDIWindow& frame_;
    TMyMDIChild* ecran_;
    ScreenHeading* heading_; // belongs to the screen
    QString placementKey_;
    QRect given_;     // by the program, when it last did
    int lastUse_ = 0; // the workspace's own history counts what it activates by itself
};

TMDIWindow::TMDIWindow(const QString& title) : workspace_(new QMdiArea)
{
    frame = this;
    setWindowTitle(title);
    resize(firstSize);
    workspace_->setBackground(Colour::workspace);
    workspace_->setOption(QMdiArea::DontMaximizeSubWindowOnActivation);
    setCentralWidget(workspace_);

    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this,
            &SteadyReads::renew);
    // Ending the desktop's session would cut a save or a batch short: the user quits first.
    connect(qApp, &QGuiApplication::commitDataRequest, this, [](QSessionManager& desktop) {
        if (desktop.allowsInteraction())
            desktop.cancel();
    });

    // No window is active while the frame itself is not, which changes nothing for the screens.
    connect(workspace_, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* window) {
        const TMyMDIChild* front = TMyMDIChild::active();
        if (window && !rearranging_ && !(front && front->modal()))
            static_cast<Window*>(window)->use();
    });
}

TMDIWindow::~TMDIWindow()
{
    listeners_.clear();
    const std::vector<TMyMDIChild*> screens = TMyMDIChild::openScreens();
    for (TMyMDIChild* ecran : screens | std::views::reverse)
        ecran->FermeEcran(resultatNonModal);
    workspace_->disconnect(this);
    frame = nullptr;
}

TMDIWindow* TMDIWindow::instance()
{
    return frame;
}

TMyMDIChild* TMDIWindow::activeScreen() const
{
    return active_;
}

void TMDIWindow::onActiveScreenChanged(std::function<void(TMyMDIChild*)> listener)
{
    listeners_.push_back(std::move(listener));
}

void TMDIWindow::announce()
{
    // Qt adds " - [title]" for a maximised window, but keeps that of one which closed over it.
    // Given the bare title, it adds the right one.
    const auto retitle = [this] { setWindowTitle(windowTitle().section(" - [", 0, 0)); };
    QMetaObject::invokeMethod(this, retitle, Qt::QueuedConnection);

    for (const auto& listener : listeners_)
        listener(active_);
}

void TMDIWindow::switchTo(TMyMDIChild* ecran)
{
    if (ecran == active_ || ecran->closed())
        return;
    if (const QPointer previous = std::exchange(active_, ecran))
        previous->deactivate();
    ecran->activate();
    announce();
}

void TMDIWindow::open(TMyMDIChild* ecran)
{
    if (const QPointer previous = std::exchange(active_, ecran))
        previous->deactivate();
    auto* window = new Window(*this, ecran);
    workspace_->addSubWindow(window);
    ecran->InitFenetre(*window);
    announce();
}

void TMDIWindow::setRootScreen(TMyMDIChild* ecran)
{
    root_ = ecran;
}

void TMDIWindow::Mosaique()
{
    rearrange(&QMdiArea::tileSubWindows);
}

void TMDIWindow::Cascade()
{
    rearrange(&QMdiArea::cascadeSubWindows);
}

// Restoring a maximised window activates it; the user stays in the one he had.
void TMDIWindow::rearrange(void (QMdiArea::*arrange)())
{
    const QScopedValueRollback quiet(rearranging_, true);
    QMdiSubWindow* current = workspace_->currentSubWindow();
    (workspace_->*arrange)();
    // A cascade gives a large window its own size, wherever it starts.
    for (QMdiSubWindow* each : workspace_->subWindowList())
        static_cast<Window*>(each)->stayInside();
    workspace_->setActiveSubWindow(current);
}

bool TMDIWindow::FermeEnfants()
{
    const std::vector<TMyMDIChild*> screens = TMyMDIChild::openScreens();
    const std::vector<QPointer<TMyMDIChild>> newestFirst(screens.rbegin(), screens.rend());
    for (const QPointer<TMyMDIChild>& ecran : newestFirst) {
        if (!ecran || ecran->closed() || ecran == root_)
            continue;
        ecran->bringForward();
        ecran->requestClose();
        if (ecran && !ecran->closed())
            return false;
    }
    return true;
}

void TMDIWindow::closeEvent(QCloseEvent* event)
{
    event->setAccepted(FermeEnfants() && (!closeGuard_ || closeGuard_()));
}

} // namespace ravo
