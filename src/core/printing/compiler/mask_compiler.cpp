#include "core/printing/compiler/mask_compiler.h"

#include "core/forms/format_files.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/printing/compiler/form_writer.h"
#include "core/printing/output/printers.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>

namespace ravo {

namespace {

using mask_source::Place;

std::map<QString, QString> listSources()
{
    std::map<QString, QString> sources;
    QDirIterator files(dataFolder() + "/masks", {"*.mask"}, QDir::Files,
                       QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const Place start{files.next(), 1};
        const QString name = files.fileInfo().completeBaseName().toUpper();
        if (name.size() > MaskNameLimit)
            start.refuse(QString("a mask name has at most %1 characters").arg(MaskNameLimit));
        if (const auto [other, added] = sources.emplace(name, start.file); !added)
            start.refuse("same name as " + other->second);
    }
    return sources;
}

} // namespace

CompiledMask compileMask(const QString& source, const QString& fileName)
{
    using namespace mask_source;
    const Mask mask = parse(source, fileName);
    CompiledMask compiled;
    for (const MaskForm form : mask.forms) {
        compiled[form] = form == MaskForm::Page   ? writePageForm(mask)
                         : form == MaskForm::Text ? writeTextForm(mask)
                                                  : writeSheetForm(mask);
    }
    return compiled;
}

CompiledMask compileMaskFile(const QString& path)
{
    return compileMask(mask_source::readSource(path, {path, 1}), path);
}

QString maskFormPath(const QString& name, MaskForm form)
{
    const DestinationType reader = form == MaskForm::Page   ? DestinationType::GraphicPrinter
                                   : form == MaskForm::Text ? DestinationType::TextFile
                                                            : DestinationType::DataFile;
    return descriptionPaths({.nom = name, .genreSortie = int(reader)}).value(0);
}

const std::map<QString, QString>& shippedMaskSources()
{
    static const std::map<QString, QString> sources = listSources();
    return sources;
}

void installMask(const QString& name, const CompiledMask& mask, const QString& programFolder)
{
    for (const MaskForm form : {MaskForm::Page, MaskForm::Text, MaskForm::Sheet}) {
        const QString path = resolvePath(programFolder + '/' + maskFormPath(name, form));
        if (!mask.contains(form)) {
            // A form left by an earlier version of the mask would still be printed.
            QFile::remove(path);
            continue;
        }
        QDir().mkpath(QFileInfo(path).path());
        if (StagedFile file(path, mask.at(form)); !file.publish())
            Place{path, 1}.refuse(file.failure());
    }
}

} // namespace ravo
