// A picture on the workspace that stands for a command of a screen: record "IT<screen>".
#pragma once

#include <QLabel>

namespace ravo {

class TMyMDIChild;

// The user drags it where he likes, and double-clicks it.
class TQNImageICON : public QLabel {
public:
    TQNImageICON(QWidget& workspace, TMyMDIChild& ecran, const QString& image, int command);

    const TMyMDIChild& ecran() const { return ecran_; }

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    TMyMDIChild& ecran_;
    int command_;
    QPoint held_;
};

// Puts the screen's icons, five at most, in place of those it had. They last as long as it does.
void ChargeIconesEcran(QWidget& workspace, TMyMDIChild& ecran);

} // namespace ravo
