#include "toolkit/preview/pdf.h"

#include "core/platform/staged_file.h"
#include "toolkit/preview/render/page_painter.h"

#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>

namespace ravo {

namespace {

PdfResult drawPdf(SpoolReader& spool, QIODevice& file, const PdfOptions& options)
{
    const Orientation orientation = orientationOf(spool, options.orientation);
    QPdfWriter writer(&file);
    writer.setResolution(TwipsPerInch);
    writer.setPageLayout(sheetLayout(orientation));
    writer.setCreator("Ravo");
    writer.setTitle(options.title);

    QPainter painter(&writer);
    PagePainter pages(options.variables);
    int count = 0;
    for (int number = 1; const std::optional<SpoolPage> page = spool.page(number); ++number) {
        if (options.progress && !options.progress(number, spool.pageCount()))
            return {PdfResult::Stopped, count};
        if (options.wanted && !options.wanted(number))
            continue;
        if (count++ > 0)
            writer.newPage();
        pages.draw(painter, *page, orientation);
    }
    const bool drawn = painter.end();
    if (spool.damaged())
        return {PdfResult::UnreadableSpool, count};
    return {drawn ? PdfResult::Done : PdfResult::NotWritten, count, {}, spool.cutShort()};
}

} // namespace

PdfResult convertSpoolToPdf(const QString& spoolPath, const QString& pdfPath,
                            const PdfOptions& options)
{
    SpoolReader spool;
    if (!spool.open(spoolPath, options.oemByDefault))
        return {PdfResult::UnreadableSpool};
    StagedFile file(pdfPath);
    if (file.error() != 0)
        return {PdfResult::NotWritten, 0, file.failure()};

    const PdfResult result = drawPdf(spool, file, options);
    if (result.status == PdfResult::NotWritten || (result && !file.publish()))
        return {PdfResult::NotWritten, result.pages, file.failure()};
    return result;
}

std::optional<QByteArray> pdfOfSpool(const QString& spoolPath, const QString& title)
{
    const PdfOptions options{.title = title, .variables = [](const QString&) { return QString(); }};
    SpoolReader spool;
    QBuffer content;
    if (!spool.open(spoolPath, options.oemByDefault) || !content.open(QIODevice::WriteOnly) ||
        !drawPdf(spool, content, options) || spool.cutShort())
        return std::nullopt;
    return content.data();
}

} // namespace ravo
