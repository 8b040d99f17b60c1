// The application object. It gives the program its look, lets screens veto clicks and keys before
// Qt moves the focus, and keeps exceptions out of the event loop.
#pragma once

#include <QApplication>

namespace ravo {

class TQNApplication : public QApplication {
public:
    TQNApplication(int& argc, char** argv);

    bool notify(QObject* receiver, QEvent* event) override;

private:
    bool deliver(QWidget& receiver, QEvent& event);
    bool deliverPress(QWidget& receiver, QMouseEvent& press);
};

} // namespace ravo
