// Draws the graphic objects of a form, on a painter whose unit is the twip.
#pragma once

#include "core/printing/mask/form_object.h"
#include "toolkit/preview/render/typeface.h"

#include <QImage>

#include <functional>
#include <map>

namespace ravo {

// Gives the value of a text written "$name$".
using VariableValue = std::function<QString(const QString& name)>;

QColor colourOf(FormColour number);

class ObjectPainter {
public:
    explicit ObjectPainter(VariableValue variables) : variables_(std::move(variables)) {}

    // Answers the object's bottom.
    double draw(QPainter& painter, const FormObject& object, bool oem);

    const Typeface& typefaceOf(const FormObject& object);

    // The mark that, with "/MSP", parts a document into several jobs of the printer.
    static bool isSplitMark(const FormObject& object) { return object.text == "&MSP"; }

private:
    QString textOf(const FormObject& object, bool oem) const;
    void drawPicture(QPainter& painter, const QRectF& box, const QString& name);

    VariableValue variables_;
    QRectF column_; // the last column object, which "%" objects are placed from
    std::map<std::tuple<QByteArray, int, int, int>, Typeface> typefaces_;
    std::map<QString, QImage> pictures_;
};

} // namespace ravo
