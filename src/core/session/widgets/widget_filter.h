// What the lists of employees ask of the widgets: whom one of them names.
#pragma once

#include <QSet>

#include <functional>

namespace ravo {

class TWidgets;

// The widgets of the program; null when it shows none.
TWidgets* widgetsCourants();
void setWidgetsCourants(TWidgets* widgets);
// Called with the rank of a widget each time it has run again.
void notifieWidget(int montre);

class TGBitmapWidgets {
public:
    TGBitmapWidgets();
    ~TGBitmapWidgets();
    TGBitmapWidgets(const TGBitmapWidgets&) = delete;
    TGBitmapWidgets& operator=(const TGBitmapWidgets&) = delete;

    void Charge(int montre);
    // Of the widget that is loaded.
    QString nom() const;
    // By SA_CompteurNumero.
    bool Contient(qint64 salarie) const { return salaries_.contains(salarie); }

    // The widget that is loaded has run again.
    std::function<void()> actualise = [] {};

private:
    friend void notifieWidget(int montre);
    void lis();

    int montre_ = -1;
    QSet<qint64> salaries_;
};

} // namespace ravo
