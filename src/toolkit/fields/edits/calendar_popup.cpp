#include "toolkit/fields/edits/calendar_popup.h"

#include "core/runtime/calendar.h"
#include "toolkit/windows/look/colours.h"

#include <QCalendarWidget>
#include <QFrame>
#include <QKeyEvent>
#include <QScreen>
#include <QVBoxLayout>

namespace ravo {
namespace {

class TQNCalendar : public QFrame {
public:
    TQNCalendar(QWidget& field, std::function<void()> cancel)
        : QFrame(&field, Qt::Popup), cancel_(std::move(cancel))
    {
        setAttribute(Qt::WA_DeleteOnClose);
        setFrameShape(QFrame::StyledPanel);
    }

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        if (event->key() != Qt::Key_Escape)
            return;
        cancel_();
        close();
    }

private:
    std::function<void()> cancel_;
};

// Under the field, or above it when the screen ends there.
QPoint placeFor(const QSize& size, const QWidget& field)
{
    const QRect room = field.screen()->availableGeometry();
    QPoint corner = field.mapToGlobal(QPoint(0, field.height()));
    corner.setX(std::max(room.left(), std::min(corner.x(), room.right() - size.width())));
    if (corner.y() + size.height() > room.bottom())
        corner.ry() -= field.height() + size.height();
    return corner;
}

} // namespace

void popUpCalendar(QWidget& field, DayNumber day, std::function<void(DayNumber)> show,
                   std::function<void()> cancel)
{
    auto* popup = new TQNCalendar(field, std::move(cancel));
    auto* calendar = new QCalendarWidget(popup);
    calendar->setLocale(QLocale(QLocale::French, QLocale::France));
    calendar->setFirstDayOfWeek(Qt::Monday);
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    // The theme's dark arrows would be lost on the usual bar, which has the selection's colour.
    calendar->setStyleSheet(QString("#qt_calendar_navigationbar { background: %1; }"
                                    "QToolButton { color: %2; }"
                                    "QToolButton::menu-indicator { image: none; }")
                                .arg(Colour::accentWash.name(), Colour::heading.name()));
    calendar->setDateRange(toQDate(PremierJour), toQDate(DernierJour));
    calendar->setSelectedDate(toQDate(day != 0 ? day : DonneDateDuJour()));

    const auto showSelected = [=] { show(fromQDate(calendar->selectedDate())); };
    const auto pick = [=] {
        showSelected();
        popup->close();
    };
    QObject::connect(calendar, &QCalendarWidget::selectionChanged, popup, showSelected);
    QObject::connect(calendar, &QCalendarWidget::clicked, popup, pick);
    QObject::connect(calendar, &QCalendarWidget::activated, popup, pick);

    auto* layout = new QVBoxLayout(popup);
    layout->setContentsMargins({});
    layout->addWidget(calendar);
    popup->move(placeFor(popup->sizeHint(), field));
    popup->show();
    calendar->setFocus();
}

} // namespace ravo
