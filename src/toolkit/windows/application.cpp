#include "toolkit/windows/application.h"

#include "core/runtime/exceptions.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/look/style.h"
#include "toolkit/windows/personalisation.h"
#include "toolkit/windows/screen_window.h"

#include <QAbstractButton>
#include <QLibraryInfo>
#include <QMouseEvent>
#include <QShortcutEvent>
#include <QTranslator>

namespace ravo {

namespace {

bool isInput(const QEvent& event)
{
    switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
    case QEvent::KeyPress:
    case QEvent::Shortcut:
    case QEvent::Wheel:
    case QEvent::ContextMenu:
    case QEvent::Close:
        return true;
    default:
        return false;
    }
}

// A batch lets events through so as to repaint; nothing else may start meanwhile.
bool heldBackByBatch(const QObject& receiver)
{
    const TMyMDIChild* front = TMyMDIChild::active();
    if (!front || !front->batchRunning() || receiver.isWindowType())
        return false;
    const auto* widget = qobject_cast<const QWidget*>(&receiver);
    if (!widget)
        return true;
    if (widget->window() == QApplication::activeModalWidget())
        return false;
    return widget != front->parentWidget() && !front->parentWidget()->isAncestorOf(widget);
}

// The wheel changes the value of these, without asking for the focus.
bool changedByWheel(const QWidget& widget)
{
    return widget.inherits("QComboBox") || widget.inherits("QAbstractSpinBox") ||
           widget.inherits("QTabBar");
}

// Qt gives an access key that a button shares with the menu bar to each in turn, and presses
// nothing. The screen in front comes first.
QAbstractButton* buttonForSharedKey(const QEvent& event)
{
    const TMyMDIChild* front = TMyMDIChild::active();
    if (event.type() != QEvent::Shortcut || !front)
        return nullptr;
    const auto& shortcut = static_cast<const QShortcutEvent&>(event);
    if (!shortcut.isAmbiguous() || QApplication::activePopupWidget() || !front->isActiveWindow())
        return nullptr;
    for (QAbstractButton* button : front->findChildren<QAbstractButton*>()) {
        if (button->isVisible() && button->isEnabled() && button->shortcut() == shortcut.key())
            return button;
    }
    return nullptr;
}

// With no window manager, Qt remarks on every window that it shows.
void printUnlessAboutThePlatform(QtMsgType, const QMessageLogContext&, const QString& text)
{
    if (!text.startsWith("This plugin does not support"))
        std::fprintf(stderr, "%s\n", qUtf8Printable(text));
}

} // namespace

TQNApplication::TQNApplication(int& argc, char** argv) : QApplication(argc, argv)
{
    if (platformName() == "offscreen")
        qInstallMessageHandler(printUnlessAboutThePlatform);
    QLocale::setDefault(QLocale(QLocale::French, QLocale::France));
    auto* french = new QTranslator(this);
    if (french->load("qtbase_fr", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        installTranslator(french);
    installLook();
    setWindowIcon(icon("accessories-calculator"));
    // A box at start-up is the last window for a moment.
    setQuitOnLastWindowClosed(false);
}

bool TQNApplication::notify(QObject* receiver, QEvent* event)
{
    try {
        if (!isInput(*event))
            return QApplication::notify(receiver, event);
        if (heldBackByBatch(*receiver)) {
            event->ignore();
            return true;
        }
        if (const QPointer button = buttonForSharedKey(*event)) {
            if (!TMyMDIChild::active()->interceptPress(*button) && button)
                button->click();
            return true;
        }
        if (!receiver->isWidgetType())
            return QApplication::notify(receiver, event);
        return deliver(*static_cast<QWidget*>(receiver), *event);
    } catch (const std::exception& failure) {
        if (QWidget* grabber = QWidget::mouseGrabber())
            grabber->releaseMouse();
        QNEXCEPTION_TraiteException(failure);
        return true;
    }
}

bool TQNApplication::deliver(QWidget& receiver, QEvent& event)
{
    TMyMDIChild* ecran = TMyMDIChild::containing(&receiver);
    if (!ecran)
        return QApplication::notify(&receiver, &event);

    bool taken = false;
    switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        return deliverPress(receiver, static_cast<QMouseEvent&>(event));
    case QEvent::KeyPress:
        taken = ecran->interceptKey(receiver, static_cast<QKeyEvent&>(event));
        break;
    case QEvent::Shortcut:
        taken = ecran->interceptPress(receiver);
        break;
    case QEvent::Wheel:
        if (changedByWheel(receiver) && !receiver.hasFocus())
            return QApplication::notify(receiver.parentWidget(), &event);
        break;
    case QEvent::ContextMenu:
        taken = offerPersonalisation(*ecran, receiver,
                                     static_cast<QContextMenuEvent&>(event).globalPos());
        break;
    default:
        break;
    }
    if (!taken)
        return QApplication::notify(&receiver, &event);
    event.accept();
    return true;
}

bool TQNApplication::deliverPress(QWidget& receiver, QMouseEvent& press)
{
    const QPointer target = &receiver;
    const int openingsBefore = modalOpenings();
    if (TMyMDIChild::containing(&receiver)->interceptPress(receiver) || !target)
        return true;
    const bool releaseWasEaten = modalOpenings() != openingsBefore;
    const bool handled = QApplication::notify(&receiver, &press);

    // The user let go of the button to answer the handler's box.
    if (releaseWasEaten && target) {
        QMouseEvent release(QEvent::MouseButtonRelease, press.position(), press.globalPosition(),
                            press.button(), Qt::NoButton, press.modifiers());
        QApplication::notify(&receiver, &release);
    }
    return handled;
}

} // namespace ravo
