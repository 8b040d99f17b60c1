// An exported line as the import of its list reads it, so that what leaves one company goes whole
// into another.
#pragma once

#include "core/database/generated.h"
#include "core/printing/import/import_format.h"

namespace ravo {

class LignesExportees {
public:
    LignesExportees();

    // The text of a column that is no field of the record as such, by its title.
    using AutresTextes = std::function<QString(const QString& titre)>;

    // A line of `liste`, a code of the standard format. Empty when there is no such list.
    template <typename R>
    QString ligne(const QString& liste, R fiche, const AutresTextes& autres = {}) const
    {
        return ligneDe(liste, {reinterpret_cast<Byte*>(&fiche), sizeof fiche}, autres);
    }

private:
    QString ligneDe(const QString& liste, std::span<Byte> fiche, const AutresTextes& autres) const;

    const FormatImport format_;
};

// A set as an import reads it: "0 2", or "-" for none.
QString membresDe(const ValueRef& ensemble);

} // namespace ravo
