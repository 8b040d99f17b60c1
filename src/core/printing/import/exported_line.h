// An exported line as the import of its list reads it, so that what leaves one company goes whole
// into another.
#pragma once

#include "core/database/generated.h"
#include "core/printing/import/import_format.h"

namespace ravo {

class LignesExportees {
public:
    LignesExportees();

    // A mask prints a longer line in two fields.
    static constexpr int morceau = 250;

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

} // namespace ravo
