// The fields of a company file that users meet as columns: a list offers them, an import and an
// export end with them. Those are the schema's titled fields, but for its "unlisted" ones.
#pragma once

#include "core/database/dictionary.h"

#include <QString>

#include <vector>

namespace ravo {

struct RecordColumn {
    const FieldDescription* field;
    QString name; // "F_COL.CO_Intitule"
    QString title;
};

std::vector<RecordColumn> columnsOf(const TableDescription& table);
// So that a list may name "F_COL" among the definitions of its optional columns.
void declareRecordColumns();

} // namespace ravo
