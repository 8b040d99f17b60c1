#include "toolkit/designer/form_output.h"

#include "core/platform/paths.h"
#include "core/platform/settings.h"
#include "core/printing/form/drawing_code.h"
#include "core/printing/form/form_writing.h"
#include "core/printing/output/output_files.h"
#include "core/runtime/files.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "toolkit/designer/dialogs/designer_dialog.h"
#include "toolkit/preview/spool_renderer.h"

#include <QApplication>
#include <QFile>
#include <QFontMetricsF>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>

namespace ravo {

namespace {

const QString HeaderSetting = "Formulaires/EnteteExport";

FormMargins marginsOf(const QPrinter& printer)
{
    QPageLayout layout = printer.pageLayout();
    layout.setUnits(QPageLayout::Millimeter);
    const QMargins tenths = (layout.minimumMargins() * 10).toMargins();
    return {tenths.left(), tenths.right(), tenths.top(), tenths.bottom()};
}

FormFontMetrics metricsOf(const Typeface& face)
{
    constexpr double LeastLeading = 3 * TwipsPerPixel;
    const QFontMetricsF metrics(face.font());
    return {qRound(metrics.averageCharWidth()),
            qRound(face.height() + 2 * std::max(metrics.leading(), LeastLeading)),
            qRound(metrics.descent())};
}

class ExportDialog : public DesignerDialog {
public:
    explicit ExportDialog(const Form& form) : form_(form)
    {
        bind("file", file_);
        bind("function", function_);
        bind("header", header_);
    }

private:
    static bool refuse(const QString& text)
    {
        MAIN_AfficheBoite(Boite::Information, text);
        return false;
    }

    bool accept() override
    {
        if (file_.trimmed().isEmpty())
            return refuse(programText(u"FORXFI"));
        if (!isFunctionName(function_))
            return refuse(programText(u"FORXFO"));
        QFile header(productPath(header_));
        if (!header_.isEmpty() && !header.open(QIODevice::ReadOnly))
            return refuse(programText(u"FORLEC") + header_);
        userSettings().setValue(HeaderSetting, header_);

        ObjectPainter fonts({});
        const auto measure = [&](const FormObject& object) {
            return metricsOf(fonts.typefaceOf(object));
        };
        return writeOrTell(
            file_, ExporteCpp(form_, {function_.toLatin1(),
                                      header.isOpen() ? header.readAll() : QByteArray(), measure}));
    }

    const Form& form_;
    QString file_;
    QString function_ = "Dessine";
    QString header_ = userSettings().value(HeaderSetting).toString();
};

} // namespace

void printForm(const Form& form, QWidget* parent)
{
    SpooledDocument document{createTemporarySpool()};
    document.settings.masque = programText(u"FORDOC");
    if (!writeOrTell(document.spool.path(), formSpool(form)))
        return;
    TRealPrint renderer(std::move(document));
    if (renderer.PrepareImpression())
        renderer.ImprimeAvecDialogue(parent, {});
}

void exportForm(const Form& form)
{
    runDialog(designer_screen::Export, std::make_shared<ExportDialog>(form));
}

bool writeOrTell(const QString& name, const QByteArray& content)
{
    if (replaceFile(name, content))
        return true;
    const QString reason = fileErrorText();
    MERREUR(print_error::CannotCreate, name + u'\n' + reason);
    return false;
}

std::optional<FormMargins> usualPrinterMargins()
{
    const QPrinterInfo usual = printerOf({});
    return usual.isNull() ? std::nullopt : std::optional(marginsOf(QPrinter(usual)));
}

std::optional<FormMargins> askPrinterMargins(Orientation orientation)
{
    const QPrinterInfo usual = printerOf({});
    if (usual.isNull()) {
        MAIN_AfficheBoite(Boite::Information, programText(u"FORIMP"));
        return std::nullopt;
    }
    QPrinter printer(usual);
    printer.setPageOrientation(sheetLayout(orientation).orientation());
    QPrintDialog dialog(&printer, QApplication::activeWindow());
    dialog.setOptions({});
    return dialog.exec() == QDialog::Accepted ? std::optional(marginsOf(printer)) : std::nullopt;
}

} // namespace ravo
