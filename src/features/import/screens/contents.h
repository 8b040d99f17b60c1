// What a workbook may hold: the lists of the import's format, and those whose columns the user has
// named himself.
#pragma once

#include "core/database/record_file.h"
#include "core/printing/import/import_format.h"

#include <set>

namespace ravo {

constexpr const char* formatStandard = "STANDARD";

struct ContenuImport {
    QString code;
    QString titre;
    std::vector<FormatImport::Element> champs = {}; // whose `cle` is the title of its column
    std::set<int> fichiers = {};                    // that it fills
    bool personnel = false;                         // whose columns are the user's

    QStringList colonnes() const;
    // Whether the user has the rights that its lines need.
    bool permis() const;
    // Whether it fills that very list: a table of codes, and not its neighbours in the same file.
    bool fill(const RecordFile& ligne) const;
    // Whether it adds columns to employees who are on file, as a rule.
    bool completeLesSalaries() const;
};

const std::vector<ContenuImport>& contenusStandard();

} // namespace ravo
