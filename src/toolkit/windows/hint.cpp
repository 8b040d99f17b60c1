#include "toolkit/windows/hint.h"

#include "toolkit/windows/look/colours.h"

#include <QLabel>
#include <QPointer>
#include <QTimer>

#include <algorithm>
#include <chrono>

namespace ravo {

namespace {

constexpr std::chrono::seconds readingTime(4);
constexpr int gap = 3;

QPointer<QLabel> hint;

// Over a field, where it hides nothing that comes next; inside a list, at its foot.
QPoint placeFor(const QSize& size, const QWidget& about)
{
    const QWidget& window = *about.window();
    const QRect area(about.mapTo(&window, QPoint()), about.size());
    QPoint corner(area.left(), area.top() - size.height() - gap);
    if (area.height() > 3 * size.height())
        corner = {area.center().x() - size.width() / 2, area.bottom() - 2 * size.height()};
    else if (corner.y() < 0)
        corner.setY(area.bottom() + gap);
    corner.setX(std::max(0, std::min(corner.x(), window.width() - size.width() - gap)));
    return corner;
}

} // namespace

void showHint(const QWidget& about, const QString& text)
{
    delete hint;
    hint = new QLabel(about.window());
    hint->setTextFormat(Qt::PlainText);
    hint->setText(text);
    hint->setAttribute(Qt::WA_TransparentForMouseEvents);
    hint->setStyleSheet(
        QString("color: %1; background: %2; border: 1px solid %3; border-radius: 4px; padding: 4px")
            .arg(Colour::text.name(), Colour::notice.name(), Colour::outline.name()));
    hint->setWordWrap(hint->sizeHint().width() > about.window()->width());
    hint->adjustSize();
    hint->move(placeFor(hint->size(), about));
    hint->show();
    hint->raise();
    QTimer::singleShot(readingTime, hint.data(), &QObject::deleteLater);
}

QString shownHint()
{
    return hint ? hint->text() : QString();
}

} // namespace ravo
