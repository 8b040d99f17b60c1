// A spooled document on its way to the screen, a printer or a PDF. It owns the spool file, and
// tells the job's caller whether the pages were really produced.
#pragma once

#include "core/printing/print_hooks.h"
#include "toolkit/preview/render/page_painter.h"

class QPrinter;
class QPrinterInfo;
class QWidget;

namespace ravo {

struct PlageImpression {
    int premiere = 1;
    int derniere = std::numeric_limits<int>::max();
};

class TRealPrint {
public:
    explicit TRealPrint(SpooledDocument document);

    // Opens the spool. False, after a message, when it holds no page.
    bool PrepareImpression();

    const QString& Titre() const { return document_.title; }
    int NombrePages() const { return spool_.pageCount(); }
    Orientation orientation() const
    {
        return orientationOf(spool_, document_.settings.orientation);
    }
    bool ModeCaractere() const { return document_.settings.modeCaractere; }

    std::optional<SpoolPage> LitPage(int numero);
    // The painter's unit is the twip.
    void DessinePage(QPainter& painter, const SpoolPage& page);

    // These answer whether the pages were produced, and notify Imprime or NonImprime.
    // On the printer of the settings, without a dialog.
    bool Imprime(PlageImpression plage = {});
    // The user chooses printer, pages and copies; `affichees` are his "current pages".
    bool ImprimeAvecDialogue(QWidget* parent, PlageImpression affichees);
    bool ImprimeSur(QPrinter& printer, PlageImpression plage = {});
    bool EcritPDF(const QString& path);

    void Notifie(CodeNotification code);

private:
    bool conclude(bool produced);
    bool printDrawn(QPrinter& printer, PlageImpression plage);
    bool writePdf(const QString& path, std::function<bool(int page)> wanted = {});
    bool refuse(int reason) const;
    QString variable(const QString& name);

    SpooledDocument document_;
    SpoolReader spool_;
    PagePainter painter_;
    bool damageReported_ = false;
};

// The printer that the settings name, else the usual one. Null when there is none.
QPrinterInfo printerOf(const ParametresImpression& settings);

// Makes print jobs able to print, to write PDF files, to open the preview and to open documents.
void installPrintOutputs();

} // namespace ravo
