#include "toolkit/preview/spool_renderer.h"

#include "core/forms/user_settings.h"
#include "core/platform/switches.h"
#include "core/printing/output/output_files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/preview/character_printer.h"
#include "toolkit/preview/documents.h"
#include "toolkit/preview/pdf.h"
#include "toolkit/preview/preview/preview_window.h"

#include <QFileInfo>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>

namespace ravo {

namespace {

namespace text {
constexpr int NotPrinted = 32513, PrintError = 32518, Caption = 32519, NoPrinter = 32520;
}

// A short document is done before a progress window could be read.
constexpr int PagesWorthProgress = 50;

bool splitsAfter(const SpoolPage& page)
{
    return ParametrePresent(u"/MSP") && std::ranges::any_of(page.items, [](const PageItem& item) {
               const auto* object = std::get_if<FormObject>(&item);
               return object && ObjectPainter::isSplitMark(*object);
           });
}

// Those that the user asked for; none for all of them.
QPageRanges pagesOf(const QPrinter& printer)
{
    return printer.printRange() == QPrinter::PageRange ? printer.pageRanges() : QPageRanges();
}

bool beginSheet(QPainter& painter, QPrinter& printer)
{
    if (painter.isActive())
        return printer.newPage();
    if (!painter.begin(&printer))
        return false;
    painter.scale(double(printer.logicalDpiX()) / TwipsPerInch,
                  double(printer.logicalDpiY()) / TwipsPerInch);
    painter.translate(interfaceSettings().AjustementLeft, interfaceSettings().AjustementTop);
    return true;
}

Livraison::Genre deliver(SpooledDocument document)
{
    const ParametresImpression settings = document.settings;
    const QString pdfPath = document.pdfPath;
    const bool modal = document.modalPreview;
    auto renderer = std::make_unique<TRealPrint>(std::move(document));
    if (!renderer->PrepareImpression())
        return Livraison::Rien;
    if (!settings.optionSortie)
        return renderer->Imprime() ? Livraison::Papier : Livraison::Rien;
    if (settings.mode != ModeSortie::Pdf) {
        TMDIBrouillon::Ouvre(std::move(renderer), modal);
        return settings.mode == ModeSortie::Spool ? Livraison::Spool : Livraison::Apercu;
    }
    if (!renderer->EcritPDF(pdfPath))
        return Livraison::Rien;
    if (settings.ouvreResultat && printHooks().openDocument)
        printHooks().openDocument(pdfPath);
    return Livraison::Pdf;
}

} // namespace

TRealPrint::TRealPrint(SpooledDocument document)
    : document_(std::move(document)),
      painter_([this](const QString& name) { return variable(name); })
{
}

bool TRealPrint::PrepareImpression()
{
    if (spool_.open(document_.spool.path(), document_.oemByDefault))
        return true;
    MAIN_AfficheBoite(Boite::Information, programText(u"IMPILL"),
                      QFileInfo(document_.spool.path()).fileName());
    return conclude(false);
}

std::optional<SpoolPage> TRealPrint::LitPage(int numero)
{
    std::optional<SpoolPage> page = spool_.page(numero);
    if ((spool_.damaged() || spool_.cutShort()) && !std::exchange(damageReported_, true))
        interaction().showError(programText(u"E00000"), programText(u"IMPERR"));
    return page;
}

void TRealPrint::DessinePage(QPainter& painter, const SpoolPage& page)
{
    painter_.draw(painter, page, orientation());
}

bool TRealPrint::Imprime(PlageImpression plage)
{
    const QPrinterInfo device = printerOf(document_.settings);
    if (device.isNull())
        return conclude(refuse(text::NoPrinter));
    if (ModeCaractere())
        return conclude(
            sendRaw(device.printerName(), characterOutput(document_.spool.path(), spool_.oem())) ||
            refuse(text::PrintError));
    QPrinter printer(device, QPrinter::HighResolution);
    printer.setCopyCount(document_.settings.copies);
    if (document_.settings.rectoVerso != QPrinter::DuplexNone)
        printer.setDuplex(QPrinter::DuplexMode(document_.settings.rectoVerso));
    return ImprimeSur(printer, plage);
}

bool TRealPrint::ImprimeAvecDialogue(QWidget* parent, PlageImpression affichees)
{
    if (ModeCaractere())
        return Imprime();
    QPrinter printer(printerOf(document_.settings), QPrinter::HighResolution);
    printer.setPageLayout(sheetLayout(orientation()));
    // The dialog makes a file's name of the title, or has the whole one when there is no printer.
    const QString pdf = nomDuPdf(document_.title, document_.settings);
    printer.setDocName(QFileInfo(pdf).completeBaseName());
    if (printer.outputFormat() == QPrinter::PdfFormat)
        printer.setOutputFileName(pdf);
    QPrintDialog dialog(&printer, parent);
    dialog.setMinMax(1, NombrePages());
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, NombrePages() > 1);
    dialog.setOption(QAbstractPrintDialog::PrintCurrentPage, NombrePages() > 1);
    if (dialog.exec() != QDialog::Accepted)
        return conclude(false);
    return ImprimeSur(printer, printer.printRange() == QPrinter::CurrentPage ? affichees
                                                                             : PlageImpression());
}

bool TRealPrint::ImprimeSur(QPrinter& printer, PlageImpression plage)
{
    printer.setDocName(document_.title.isEmpty() ? document_.settings.masque : document_.title);
    printer.setFullPage(true);
    printer.setPageSize(QPageSize(QPageSize::A4));
    printer.setPageOrientation(sheetLayout(orientation()).orientation());
    // A printer writes straight onto the file that the user chose, and says nothing of a full disk.
    const QPageRanges ranges = pagesOf(printer);
    const auto wanted = [=](int page) {
        return page >= plage.premiere && page <= plage.derniere &&
               (ranges.isEmpty() || ranges.contains(page));
    };
    const bool printed = printer.outputFileName().isEmpty()
                             ? printDrawn(printer, plage)
                             : writePdf(printer.outputFileName(), wanted);
    // To the job's caller, some of its pages are not the document.
    conclude(printed && plage.premiere == 1 && plage.derniere >= NombrePages() &&
             printer.printRange() != QPrinter::PageRange);
    return printed;
}

// Copies are left to the print system, which makes and collates them.
bool TRealPrint::printDrawn(QPrinter& printer, PlageImpression plage)
{
    const QPageRanges wanted = pagesOf(printer);
    const int last = std::min(plage.derniere, NombrePages());
    QString label = programText(u"IMPCOU");
    if (!printer.printerName().isEmpty())
        label += ' ' + programText(u"IMPSUR").arg(printer.printerName());
    Progress progress(label, last - plage.premiere + 1);
    QPainter painter;
    bool printed = false;
    for (int number = plage.premiere; number <= last; ++number) {
        if (!progress.step()) {
            printer.abort();
            return false;
        }
        const std::optional<SpoolPage> page =
            wanted.isEmpty() || wanted.contains(number) ? LitPage(number) : std::nullopt;
        if (!page)
            continue;
        if (!beginSheet(painter, printer))
            return refuse(text::PrintError);
        DessinePage(painter, *page);
        printed = true;
        if (splitsAfter(*page) && !painter.end())
            return refuse(text::PrintError);
    }
    const bool ended = !painter.isActive() || painter.end();
    return (printed && ended && printer.printerState() != QPrinter::Error) ||
           refuse(text::PrintError);
}

bool TRealPrint::EcritPDF(const QString& path)
{
    return conclude(writePdf(path));
}

bool TRealPrint::writePdf(const QString& path, std::function<bool(int page)> wanted)
{
    PdfOptions options{.title = QFileInfo(path).completeBaseName(),
                       .orientation = orientation(),
                       .oemByDefault = document_.oemByDefault,
                       .variables = [this](const QString& name) { return variable(name); },
                       .wanted = std::move(wanted)};
    std::optional<Progress> progress;
    if (NombrePages() >= PagesWorthProgress) {
        progress.emplace(programText(u"IMPCOU"), NombrePages());
        options.progress = [&](int, int) { return progress->step(); };
    }
    const PdfResult result = convertSpoolToPdf(document_.spool.path(), path, options);
    progress.reset();
    if (result.status == PdfResult::NotWritten)
        MERREUR(print_error::CannotCreate, path + u'\n' + result.reason);
    else if (result.status == PdfResult::UnreadableSpool || result.cutShort)
        interaction().showError(programText(u"E00000"), programText(u"IMPERR"));
    return result && !result.cutShort;
}

void TRealPrint::Notifie(CodeNotification code)
{
    if (document_.listener)
        document_.listener->notify(code);
}

bool TRealPrint::conclude(bool produced)
{
    Notifie(produced ? CodeNotification::Imprime : CodeNotification::NonImprime);
    return produced;
}

bool TRealPrint::refuse(int reason) const
{
    interaction().showError(DonneTexte(text::Caption),
                            DonneTexte(text::NotPrinted).arg(DonneTexte(reason)));
    return false;
}

QString TRealPrint::variable(const QString& name)
{
    return document_.listener ? document_.listener->notify(CodeNotification::Variable, name) : name;
}

QPrinterInfo printerOf(const ParametresImpression& settings)
{
    if (!settings.peripherique.isEmpty())
        return QPrinterInfo::printerInfo(settings.peripherique);
    const QPrinterInfo usual = QPrinterInfo::defaultPrinter();
    return usual.isNull() ? QPrinterInfo::availablePrinters().value(0) : usual;
}

void installPrintOutputs()
{
    printHooks().deliver = deliver;
    printHooks().openDocument = OuvreDocument;
}

} // namespace ravo
