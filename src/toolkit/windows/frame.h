// The program's main window: the workspace, with room around it for menus, bars and docks.
#pragma once

#include <QMainWindow>
#include <QPointer>

#include <functional>
#include <vector>

class QMdiArea;

namespace ravo {

class TMyMDIChild;

// What a window needs to show its title whole, with the buttons beside it.
int titleWidth(const QWidget& window);

class TMDIWindow : public QMainWindow {
public:
    explicit TMDIWindow(const QString& title = "Ravo");
    ~TMDIWindow() override;

    // None in a program that only opens modal screens.
    static TMDIWindow* instance();

    QMdiArea& workspace() const { return *workspace_; }
    // The active window of the workspace, even while a modal screen stands over it.
    TMyMDIChild* activeScreen() const;
    // Called after each change of it, and after it shows another screen.
    void onActiveScreenChanged(std::function<void(TMyMDIChild*)> listener);

    // The screen that stays when the others are closed.
    void setRootScreen(TMyMDIChild* ecran);

    void Mosaique();
    void Cascade();
    // Asks each window but the root screen to close, the newest first; false when one stays.
    bool FermeEnfants();
    // Asked when the user closes the frame, once its windows have closed.
    void setCloseGuard(std::function<bool()> guard) { closeGuard_ = std::move(guard); }

    // For OuvreEcran; the frame takes the screen.
    void open(TMyMDIChild* ecran);

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    class Window;

    void switchTo(TMyMDIChild* ecran);
    void rearrange(void (QMdiArea::*arrange)());
    void announce();

    QMdiArea* workspace_;
    QPointer<TMyMDIChild> active_;
    QPointer<TMyMDIChild> root_;
    std::vector<std::function<void(TMyMDIChild*)>> listeners_;
    std::function<bool()> closeGuard_;
    bool rearranging_ = false; // the workspace's own choice of an active window is ignored
};

} // namespace ravo
