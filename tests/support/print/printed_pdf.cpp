#include "support/print/printed_pdf.h"

#include "toolkit/preview/screens/destination_dialog.h"
#include "toolkit/preview/spool_renderer.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/screen_window.h"

#include <QAbstractButton>
#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QTimer>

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

// The user confirms what the dialog proposes.
bool answerDestinationDialog(OutputChoice& choice)
{
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        user.stop();
        TMyMDIChild* dialog = TMyMDIChild::active();
        EXPECT_EQ(wiringDefects(*dialog).join("; "), "");
        for (QAbstractButton* button : dialog->findChildren<QAbstractButton*>()) {
            if (button->text() == "OK")
                return button->click();
        }
        ADD_FAILURE() << "the destination dialog has no OK";
        dialog->FermeEcran(Commande::Fermer);
    });
    user.start(0);
    return SELIMP_ChoixImprimanteTravail(choice);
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
    printHooks().CrochetChoixImprimante = answerDestinationDialog;
    printHooks().deliver = [this](SpooledDocument document) {
        const bool named = document.settings.mode == ModeSortie::Pdf;
        static int count = 0;
        path_ = named ? document.pdfPath
                      : QDir::current().filePath(QString("printed%1.pdf").arg(++count));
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
