#include "print/view/render/zone_painter.h"

#include "platform/paths.h"

#include <QAbstractTextDocumentLayout>
#include <QImage>
#include <QPainter>
#include <QRegularExpression>
#include <QTextBlock>
#include <QTextCursor>

namespace ravo {

namespace {

constexpr std::size_t KeptDocuments = 5;
constexpr int FieldNumberShift = 10;
constexpr qint64 LargestDocument = 16 << 20;
// The resolution that a document's own lengths are meant for.
constexpr int DocumentDpi = 96;

void keepParagraphs(QTextDocument& text, int first, int last)
{
    QTextCursor cursor(&text);
    if (last < text.blockCount()) {
        cursor.setPosition(text.findBlockByNumber(last).position() - 1);
        cursor.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
        cursor.removeSelectedText();
    }
    const QTextBlock start = text.findBlockByNumber(first - 1);
    const QTextBlockFormat format = start.blockFormat();
    cursor.setPosition(start.position());
    cursor.movePosition(QTextCursor::Start, QTextCursor::KeepAnchor);
    cursor.removeSelectedText();
    cursor.setBlockFormat(format);
}

void fillFields(QTextDocument& text, const std::map<int, QString>& values)
{
    const QRegularExpression mark(R"(\{\d{1,5}\})");
    for (QTextCursor field = text.find(mark); !field.isNull(); field = text.find(mark, field)) {
        const auto value =
            values.find(field.selectedText().mid(1).chopped(1).toInt() - FieldNumberShift);
        field.insertText(value == values.end() ? QString() : value->second, field.charFormat());
    }
}

} // namespace

double ZonePainter::draw(QPainter& painter, const TextZone& zone, double top, double width)
{
    const QTextDocument* model = document(zone.document);
    const int first = std::max(zone.firstParagraph, 1);
    if (!model || first > std::min(zone.lastParagraph, model->blockCount()))
        return top;

    QImage reference(1, 1, QImage::Format_Mono);
    reference.setDotsPerMeterX(qRound(DocumentDpi / 0.0254));
    reference.setDotsPerMeterY(reference.dotsPerMeterX());
    const std::unique_ptr<QTextDocument> text(model->clone());
    keepParagraphs(*text, first, zone.lastParagraph);
    fillFields(*text, zone.values);
    const double scale = double(TwipsPerInch) / DocumentDpi;
    text->documentLayout()->setPaintDevice(&reference);
    text->setUseDesignMetrics(true);
    text->setDocumentMargin(0);
    text->setTextWidth((width - 2 * GridLeft) / scale);

    QAbstractTextDocumentLayout::PaintContext context;
    context.palette.setColor(QPalette::Text, Qt::black);
    painter.save();
    painter.translate(GridLeft, top);
    painter.scale(scale, scale);
    text->documentLayout()->draw(&painter, context);
    painter.restore();
    return top + text->size().height() * scale;
}

QTextDocument* ZonePainter::document(const QString& name)
{
    for (const auto& [known, text] : documents_) {
        if (known == name)
            return text.get();
    }
    QFile file(productPath(name));
    if (!file.open(QIODevice::ReadOnly))
        return nullptr;
    auto text = std::make_unique<QTextDocument>();
    text->setDefaultFont(QFont("Liberation Sans", 10));
    text->setHtml(QString::fromUtf8(file.read(LargestDocument)));
    if (documents_.size() == KeptDocuments)
        documents_.pop_front();
    return documents_.emplace_back(name, std::move(text)).second.get();
}

} // namespace ravo
