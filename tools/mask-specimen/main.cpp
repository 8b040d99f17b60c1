// mask-specimen NAME out.pdf [RECORDS]: prints a mask with made-up values, to look at its layout.
// Every block is printed for every record.
#include "core/platform/paths.h"
#include "core/printing/mask/mask_descriptor.h"
#include "core/printing/print_job.h"
#include "core/runtime/dates.h"
#include "toolkit/preview/spool_renderer.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QTemporaryDir>

#include <iostream>

using namespace ravo;

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() < 3) {
        std::cerr << "usage: mask-specimen NAME out.pdf [RECORDS]\n";
        return 2;
    }
    const QTemporaryDir productFolder;
    setProductFolder(productFolder.path());
    installPrintOutputs();

    const int records = arguments.value(3, "3").toInt();
    JobOptions options{.output =
                           pagesTo(ModeSortie::Pdf, QFileInfo(arguments[2]).absoluteFilePath())};
    for (int level = 0; level < MaskLevels; ++level) {
        options.levels[level].lectureFiche = [records, rank = 0](DemandeFiche mode) mutable {
            if (mode != DemandeFiche::NouvellePage)
                rank = mode == DemandeFiche::Premiere ? 1 : rank + 1;
            return ReponseFiche::preteSi(rank <= records);
        };
    }

    QString text;
    double number = 0;
    const ResultatEdition result = IMPRESS_LanceEdition(
        arguments[1],
        [&](const DescripteurChamp& field) {
            const FieldKind kind = field.TypeChamp;
            text = field.NomDonnee.isEmpty()
                       ? QString("Texte %1.%2").arg(field.CodeFile).arg(field.CodeChamp)
                       : field.NomDonnee.section(u'.', -1);
            number = kind == FieldKind::Date ? JourDepuisDate(31, 1, 2026)
                     : kind == FieldKind::Double || kind == FieldKind::Constant ? 12345.67
                                                                                : 1;
            return kind == FieldKind::Text || kind == FieldKind::Memo ? ValueRef(text)
                                                                      : ValueRef(number);
        },
        options);
    return result == ResultatEdition::Faite ? 0 : 1;
}
