#include "toolkit/preview/render/zone_painter.h"

#include "core/platform/paths.h"
#include "toolkit/fields/word-processor/letter_document.h"

#include <QAbstractTextDocumentLayout>
#include <QFile>
#include <QImage>
#include <QPainter>

namespace ravo {

namespace {

constexpr std::size_t KeptDocuments = 12;
constexpr qint64 LargestDocument = 64 << 20;

// Once for all the copies, which a PDF then shares.
void decodePictures(QTextDocument& text)
{
    for (const QTextFormat& format : text.allFormats()) {
        const QString name = format.toImageFormat().name();
        const QVariant file = text.resource(QTextDocument::ImageResource, name);
        if (format.isImageFormat() && file.typeId() == QMetaType::QByteArray)
            text.addResource(QTextDocument::ImageResource, name,
                             QImage::fromData(file.toByteArray()));
    }
}

} // namespace

double ZonePainter::draw(QPainter& painter, const TextZone& zone, QPointF at, double width)
{
    const QTextDocument* model =
        document({zone.document, std::max(zone.firstParagraph, 1), zone.lastParagraph});
    if (!model)
        return at.y();
    const std::unique_ptr<QTextDocument> text(model->clone());
    text->setUndoRedoEnabled(false);
    fillMarques(*text, [&](const MarqueChamp& mark) {
        const auto value = zone.values.find(mark.repere);
        return value == zone.values.end() ? QString() : value->second;
    });
    layOutPage(*text, width);

    const double top = zone.firstLine > 0 ? hautDeLigne(*text, 1, zone.firstLine) : 0;
    const double bottom = zone.lastLine > 0 ? hautDeLigne(*text, text->blockCount(), zone.lastLine)
                                            : text->size().height();
    QAbstractTextDocumentLayout::PaintContext context;
    context.palette.setColor(QPalette::Text, Qt::black);
    context.clip = QRectF(0, top, width / TwipsParPoint, std::max(bottom - top, 0.0));
    painter.save();
    painter.translate(at);
    painter.scale(TwipsParPoint, TwipsParPoint);
    painter.translate(0, -top);
    if (zone.firstLine > 0 || zone.lastLine > 0)
        painter.setClipRect(context.clip, Qt::IntersectClip);
    text->documentLayout()->draw(&painter, context);
    painter.restore();
    return at.y() + context.clip.height() * TwipsParPoint;
}

QTextDocument* ZonePainter::document(const Range& range)
{
    for (const auto& [known, text] : documents_) {
        if (known == range)
            return text.get();
    }
    const auto& [name, first, last] = range;
    QFile file(productPath(name));
    if (!file.open(QIODevice::ReadOnly))
        return nullptr;
    const std::unique_ptr<QTextDocument> whole = readLettre(file.read(LargestDocument));
    std::unique_ptr<QTextDocument> text = whole ? extraitDeLettre(*whole, first, last) : nullptr;
    if (!text)
        return nullptr;
    decodePictures(*text);
    if (documents_.size() == KeptDocuments)
        documents_.pop_front();
    return documents_.emplace_back(range, std::move(text)).second.get();
}

} // namespace ravo
