#include "toolkit/screens/bars/workspace_icon.h"

#include "core/runtime/texts.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/screen_window.h"

#include <QMouseEvent>

#include <algorithm>

namespace ravo {
namespace {

constexpr int side = 32;
constexpr int margin = 25;
constexpr int mostIcons = 5;

} // namespace

TQNImageICON::TQNImageICON(QWidget& workspace, TMyMDIChild& ecran, const QString& image,
                           int command)
    : QLabel(&workspace), ecran_(ecran), command_(command)
{
    setPixmap(icon(image).pixmap(side));
    setFixedSize(side, side);
    connect(&ecran, &QObject::destroyed, this, &QObject::deleteLater);
}

void TQNImageICON::mousePressEvent(QMouseEvent* event)
{
    held_ = event->pos();
}

void TQNImageICON::mouseMoveEvent(QMouseEvent* event)
{
    const QPoint corner = mapToParent(event->pos() - held_);
    const QRect room = parentWidget()->rect().adjusted(0, 0, -side, -side);
    move(std::clamp(corner.x(), 0, std::max(room.width(), 0)),
         std::clamp(corner.y(), 0, std::max(room.height(), 0)));
}

void TQNImageICON::mouseDoubleClickEvent(QMouseEvent*)
{
    ecran_.bringForward();
    ecran_.postCommand({Command::Screen, command_});
}

void ChargeIconesEcran(QWidget& workspace, TMyMDIChild& ecran)
{
    for (auto* label : workspace.findChildren<QLabel*>(Qt::FindDirectChildrenOnly)) {
        if (auto* old = dynamic_cast<TQNImageICON*>(label); old && &old->ecran() == &ecran)
            delete old;
    }
    int rank = 0;
    for (const KeyedText& record : programTextsWithPrefix(textKey(u"IT", ecran.NumeroEcran(), 3))) {
        if (rank == mostIcons)
            return;
        auto* picture = new TQNImageICON(workspace, ecran, record.text.section(';', 0, 0),
                                         record.text.section(';', 1, 1).toInt());
        picture->move(margin + rank++ * 2 * side, workspace.height() - 2 * margin);
        picture->lower(); // under the windows
        picture->show();
    }
}

} // namespace ravo
