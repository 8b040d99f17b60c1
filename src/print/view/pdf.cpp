#include "print/view/pdf.h"

#include "print/view/render/page_painter.h"

#include <QPainter>
#include <QPdfWriter>
#include <QSaveFile>

namespace ravo {

PdfResult convertSpoolToPdf(const QString& spoolPath, const QString& pdfPath,
                            const PdfOptions& options)
{
    SpoolReader spool;
    if (!spool.open(spoolPath, options.oemByDefault))
        return {PdfResult::UnreadableSpool};
    QSaveFile file(pdfPath);
    if (!file.open(QIODevice::WriteOnly))
        return {PdfResult::NotWritten, 0, file.errorString()};

    const Orientation orientation = orientationOf(spool, options.orientation);
    QPdfWriter writer(&file);
    writer.setResolution(TwipsPerInch);
    writer.setPageLayout(sheetLayout(orientation));
    writer.setCreator("Ravo");
    writer.setTitle(options.title);

    QPainter painter(&writer);
    PagePainter pages(options.variables);
    int count = 0;
    while (const std::optional<SpoolPage> page = spool.page(count + 1)) {
        if (options.progress && !options.progress(count + 1, spool.pageCount()))
            return {PdfResult::Stopped, count};
        if (count++ > 0)
            writer.newPage();
        pages.draw(painter, *page, orientation);
    }
    const bool drawn = painter.end();
    if (spool.damaged())
        return {PdfResult::UnreadableSpool, count};
    if (!drawn || !file.commit())
        return {PdfResult::NotWritten, count, file.errorString()};
    return {PdfResult::Done, count};
}

std::optional<QString> pdfFailure(const QString& spoolPath, const QString& pdfPath,
                                  const QString& title)
{
    const PdfResult result =
        convertSpoolToPdf(spoolPath, pdfPath,
                          {.title = title, .variables = [](const QString&) { return QString(); }});
    return result ? std::nullopt : std::optional(result.reason);
}

} // namespace ravo
