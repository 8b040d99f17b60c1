// The requests by which an installation may choose the rows that a file variable loads by itself:
// "REQUETES/FILES/F_ENF.SQL", "REQUETES/FILES/F_ENF_1.SQL" for one value of selective index 1, and
// "REQUETES/INDEX/F_ENF.SQL". The loading mode says which. Without one, reads go to the table.
#pragma once

#include "core/database/sql/mapping.h"
#include "core/database/sql/request.h"

#include <map>

namespace ravo {

class LoadingRequests {
public:
    // Reads them all at once: reads of records must not go to the disk.
    LoadingRequests();

    bool existFor(const TableDescription& table) const;
    // Empty when this read loads nothing. A selective mode whose request is missing becomes the
    // complete one.
    SqlRequest ChargeFileDepannageRequete(TQNUFMapping& mapping, LoadMode& mode,
                                          TQNUFMapping::Record record, int index,
                                          bool searching) const;

private:
    QString text(const QString& name) const;

    std::map<QString, QString> texts_; // by "FILES/F_ENF_1", in capitals
};

} // namespace ravo
