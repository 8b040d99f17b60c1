// Compiles mask sources (see data/masks/README.md) into the files that the interpreter reads.
#pragma once

#include "core/runtime/exceptions.h"

#include <QByteArray>
#include <QString>

#include <map>

namespace ravo {

enum class MaskForm {
    Page,  // Newetats/NAME.for: preview, PDF and graphic printers
    Text,  // etats/NAME.dtn: text printers, and pages when there is no graphic form
    Sheet, // etats/NAME.dtb: spreadsheets and file exports
};

using CompiledMask = std::map<MaskForm, QByteArray>;

// `fileName` only names the source in errors. Throws SourceError.
CompiledMask compileMask(const QString& source, const QString& fileName);
CompiledMask compileMaskFile(const QString& path);

// Where a form is kept, from the program folder.
QString maskFormPath(const QString& name, MaskForm form);

// The sources under data/masks/, by upper-case mask name. Throws when two share a name.
const std::map<QString, QString>& shippedMaskSources();

// Throws SourceError, also when a file cannot be written.
void installMask(const QString& name, const CompiledMask& mask, const QString& programFolder);

} // namespace ravo
