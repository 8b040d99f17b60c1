#include "app/shell/start/logo.h"

#include "core/platform/switches.h"
#include "core/runtime/program.h"
#include "toolkit/windows/look/colours.h"

#include <QPainter>
#include <QSplashScreen>
#include <QTimer>

namespace ravo {
namespace {

constexpr int shownForMs = 900;

// A payslip, and the program's name.
QPixmap logo()
{
    QPixmap picture(420, 200);
    picture.fill(Colour::heading);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Colour::card);
    painter.drawRoundedRect(44, 44, 84, 112, 6, 6);
    for (int y = 62; y < 120; y += 16)
        painter.fillRect(58, y, 56, 5, Colour::outline);
    painter.fillRect(82, 130, 32, 10, Colour::accent);

    QFont font = painter.font();
    painter.setPen(Colour::accentWash);
    painter.drawText(162, 140, "La paie, version " + VersionProgramme.trimmed().toString());
    font.setPixelSize(60);
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(Colour::card);
    painter.drawText(158, 112, "Ravo");
    return picture;
}

} // namespace

void NPRG_AfficheLogo()
{
    if (ParametrePresent(u"/NOSPLASH"))
        return;
    auto* splash = new QSplashScreen(logo());
    splash->setAttribute(Qt::WA_DeleteOnClose);
    splash->show();
    QTimer::singleShot(shownForMs, splash, &QWidget::close);
}

} // namespace ravo
