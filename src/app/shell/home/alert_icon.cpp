#include "app/shell/home/alert_icon.h"

#include "app/shell/main_window.h"
#include "core/datamodel/company/company.h"
#include "core/forms/user_settings.h"
#include "core/payroll/alerts/alerts.h"
#include "core/session/commands.h"
#include "core/session/run_mode.h"
#include "toolkit/screens/bars/status_bar.h"
#include "toolkit/windows/icons.h"

#include <QPointer>
#include <QSystemTrayIcon>
#include <QToolButton>

namespace ravo {
namespace {

constexpr int balloonDelay = 3000;
const QString texte = "Vous avez des alertes qui vous concernent\n"
                      "Cliquez sur l'icône pour les visualiser";

class TTrayIconAlertes : public QObject {
public:
    explicit TTrayIconAlertes(MainWindow& window) : QObject(&window)
    {
        const QIcon image = icon("appointment-reminder");
        if (QSystemTrayIcon::isSystemTrayAvailable())
            showInTray(window, image);
        else
            showInStatusBar(window, image);
    }
    ~TTrayIconAlertes() override { delete button_; }

private:
    void showInTray(const MainWindow& window, const QIcon& image)
    {
        auto* tray = new QSystemTrayIcon(image, this);
        tray->setToolTip(window.windowTitle());
        connect(tray, &QSystemTrayIcon::activated, this, &TTrayIconAlertes::open);
        connect(tray, &QSystemTrayIcon::messageClicked, this, &TTrayIconAlertes::open);
        tray->show();
        tray->showMessage("Ravo", texte, image, balloonDelay);
    }

    void showInStatusBar(MainWindow& window, const QIcon& image)
    {
        button_ = new QToolButton;
        button_->setObjectName("alertes");
        button_->setIcon(image);
        button_->setAutoRaise(true);
        button_->setToolTip(texte);
        button_->setAccessibleName("Mes alertes");
        connect(button_, &QToolButton::clicked, this, &TTrayIconAlertes::open);
        window.status().addPermanentWidget(button_);
    }

    // The command runs after the click, which this icon does not outlive.
    void open()
    {
        if (button_)
            button_->hide();
        deleteLater();
        QMetaObject::invokeMethod(
            parent(), [] { runCommand(CommandeMesAlertes); }, Qt::QueuedConnection);
    }

    QPointer<QToolButton> button_;
};

} // namespace

void reportAlertes(MainWindow& window)
{
    static QPointer<QObject> shown;
    delete shown;
    if (interfaceSettings().ZoneNotificationActive && findCommand(CommandeMesAlertes) &&
        SocieteCourante && modeExecution() == ModeExecution::Normal && nombreAlertesNouvelles() > 0)
        shown = new TTrayIconAlertes(window);
}

} // namespace ravo
