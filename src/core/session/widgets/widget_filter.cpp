#include "core/session/widgets/widget_filter.h"

#include "core/session/widgets/widget_store.h"

#include <QFile>
#include <QXmlStreamReader>

namespace ravo {
namespace {

TWidgets* current = nullptr;

std::vector<TGBitmapWidgets*>& listeners()
{
    static std::vector<TGBitmapWidgets*> all;
    return all;
}

} // namespace

TWidgets* widgetsCourants()
{
    return current;
}

void setWidgetsCourants(TWidgets* widgets)
{
    current = widgets;
}

void notifieWidget(int montre)
{
    for (TGBitmapWidgets* listener : std::vector(listeners())) {
        if (listener->montre_ == montre) {
            listener->lis();
            listener->actualise();
        }
    }
}

TGBitmapWidgets::TGBitmapWidgets()
{
    listeners().push_back(this);
}

TGBitmapWidgets::~TGBitmapWidgets()
{
    std::erase(listeners(), this);
}

void TGBitmapWidgets::Charge(int montre)
{
    if (std::exchange(montre_, montre) != montre)
        lis();
}

QString TGBitmapWidgets::nom() const
{
    const TWidget* widget = current ? current->widget(montre_) : nullptr;
    return widget ? widget->nom : QString();
}

void TGBitmapWidgets::lis()
{
    salaries_.clear();
    const TWidget* widget = current ? current->widget(montre_) : nullptr;
    QFile file(widget ? current->FichierXML(*widget) : QString());
    if (!widget || !file.open(QIODevice::ReadOnly))
        return;
    QXmlStreamReader xml(&file);
    while (!xml.atEnd()) {
        bool isNumber = false;
        if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == u"ROW") {
            const qint64 key = xml.attributes().value("CLE").toLongLong(&isNumber);
            if (isNumber)
                salaries_.insert(key);
        }
    }
}

} // namespace ravo
