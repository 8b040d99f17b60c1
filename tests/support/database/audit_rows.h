// Reads the audit trail back.
#pragma once

#include "core/database/audit/audit_trail.h"
#include "core/database/engine/sqlite.h"

#include <QStringList>

namespace ravo::test {

// For each row, these columns joined by "|", without their padding.
inline QStringList auditRows(const QStringList& columns)
{
    sqlite::Connection trail;
    trail.open(nomFichierSuivi(), sqlite::Connection::ReadOnly);
    const QString select = "SELECT trim(" + columns.join(") || '|' || trim(") + ") FROM vrdsm";
    sqlite::Statement query = trail.prepare(select.toStdString());
    QStringList rows;
    query.forEachRow([&] {
        rows << QString::fromUtf8(QByteArrayView(query.bytes(0)));
        return true;
    });
    return rows;
}

} // namespace ravo::test
