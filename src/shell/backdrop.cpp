#include "shell/backdrop.h"

#include <QEvent>
#include <QMdiArea>
#include <QPainter>

namespace ravo {

Backdrop::Backdrop(QMdiArea& workspace) : QObject(&workspace), workspace_(workspace)
{
    workspace.viewport()->installEventFilter(this);
}

void Backdrop::show(const QString& title, const QString& subtitle)
{
    title_ = title;
    subtitle_ = subtitle;
    workspace_.viewport()->update();
}

bool Backdrop::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::Paint)
        return false;
    auto* viewport = static_cast<QWidget*>(watched);
    QPainter painter(viewport);
    painter.fillRect(viewport->rect(), workspace_.background());
    painter.setPen(workspace_.background().color().darker(190));

    const QRect upper(0, 0, viewport->width(), viewport->height() * 9 / 20);
    QFont font = workspace_.font();
    font.setPointSizeF(font.pointSizeF() * 1.5);
    painter.setFont(font);
    painter.drawText(upper.translated(0, upper.height() + 10), Qt::AlignHCenter, subtitle_);
    font.setPointSizeF(font.pointSizeF() * 1.7);
    painter.setFont(font);
    painter.drawText(upper, Qt::AlignHCenter | Qt::AlignBottom, title_);
    return true;
}

} // namespace ravo
