// The hand that holds the mouse in the designer of the front screen. Points are in pixels from the
// corner of a band.
#pragma once

#include "support/ui/scenario.h"
#include "toolkit/designer/designer_field.h"
#include "toolkit/designer/view/work_area.h"

#include <QApplication>
#include <QMouseEvent>

namespace ravo::test {

class DesignerUser {
public:
    explicit DesignerUser(Scenario& user)
        : designer(user.screen().find<TFormulaire2>()->designer()), user_(user)
    {
    }

    TObjetItem& object(int band, int rank)
    {
        return designer.form().bands.at(band).objects.at(rank);
    }
    QRect pixelsOf(int band, int rank)
    {
        const QRect twips = object(band, rank).rect();
        return {twips.topLeft() / TwipsPerPixel, twips.size() / TwipsPerPixel};
    }
    QPoint pixel(int band, QPoint at)
    {
        return designer.zone().toViewport(band, at * TwipsPerPixel);
    }

    void click(int band, QPoint at, Qt::KeyboardModifiers modifiers = {})
    {
        user_.click(*designer.zone().viewport(), pixel(band, at), modifiers);
    }
    void clickObject(int band, int rank, Qt::KeyboardModifiers modifiers = {})
    {
        click(band, pixelsOf(band, rank).center(), modifiers);
    }
    void drag(int band, QPoint from, QPoint by, Qt::KeyboardModifiers modifiers = {})
    {
        drag(*designer.zone().viewport(), pixel(band, from), by, modifiers);
    }
    // The modifiers go down after the button.
    void drag(QWidget& widget, QPoint from, QPoint by, Qt::KeyboardModifiers modifiers = {})
    {
        send(widget, QEvent::MouseButtonPress, from);
        send(widget, QEvent::MouseMove, from + by / 2, modifiers);
        send(widget, QEvent::MouseMove, from + by, modifiers);
        send(widget, QEvent::MouseButtonRelease, from + by, modifiers);
    }
    void doubleClick(int band, QPoint at)
    {
        click(band, at);
        send(*designer.zone().viewport(), QEvent::MouseButtonDblClick, pixel(band, at));
    }

    TFormulaire& designer;

private:
    void send(QWidget& widget, QEvent::Type type, QPoint at, Qt::KeyboardModifiers modifiers = {})
    {
        user_.run([=, &widget] {
            QMouseEvent event(type, at, widget.mapToGlobal(at),
                              type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                              type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton,
                              modifiers);
            QApplication::sendEvent(&widget, &event);
        });
    }

    Scenario& user_;
};

} // namespace ravo::test
