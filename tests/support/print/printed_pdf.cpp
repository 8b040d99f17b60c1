#include "support/print/printed_pdf.h"

#include "print/job/output/printers.h"
#include "print/view/spool_renderer.h"

#include <QDir>
#include <QProcess>
#include <QRegularExpression>

namespace ravo::test {

namespace {

QByteArray outputOf(const QString& program, const QStringList& arguments)
{
    QProcess process;
    process.start(program, arguments);
    if (!process.waitForFinished(120'000) || process.exitCode() != 0)
        ADD_FAILURE() << program.toStdString() << ": "
                      << process.readAllStandardError().toStdString();
    return process.readAllStandardOutput();
}

} // namespace

QStringList pdfPages(const QString& path)
{
    if (path.isEmpty())
        return {};
    QString text = QString::fromUtf8(outputOf("pdftotext", {"-layout", path, "-"}));
    QStringList pages = text.replace(QRegularExpression("[ \u00A0]+"), " ").split(u'\f');
    pages.removeLast();
    return pages;
}

QImage pdfPicture(const QString& path, int page, int dotsPerInch)
{
    const QString number = QString::number(page);
    return QImage::fromData(outputOf(
        "pdftoppm", {"-r", QString::number(dotsPerInch), "-f", number, "-l", number, path}));
}

PrintedPdf::PrintedPdf() : former_(printHooks())
{
    printHooks().openDocument = nullptr;
    printHooks().CrochetChoixImprimante = [](OutputChoice& choice) {
        choice.code = destination_code::Graphic;
        return true;
    };
    printHooks().deliver = [this](SpooledDocument document) {
        const bool named = document.settings.mode == ModeSortie::Pdf;
        path_ = named ? document.pdfPath : QDir::current().filePath("printed.pdf");
        TRealPrint renderer(std::move(document));
        return renderer.PrepareImpression() && renderer.EcritPDF(path_) ? Livraison::Pdf
                                                                        : Livraison::Rien;
    };
}

PrintedPdf::~PrintedPdf()
{
    printHooks() = former_;
}

} // namespace ravo::test
