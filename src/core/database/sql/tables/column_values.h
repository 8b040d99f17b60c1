// How a field of a record becomes the value of a column, and back. Every content survives the
// round trip, but for what follows the end of a short string.
#pragma once

#include "core/database/record_file.h"
#include "core/database/sql/server/dialect.h"

namespace ravo {

using RecordView = std::span<const std::uint8_t>;

SqlColumn columnFor(const FieldDescription& field, const QString& name);

QVariant ConvertFieldKQAtoSQL(const FieldDescription& field, ColumnType type, RecordView record);
// The field is zero beforehand, and NULL leaves it so. A long text is cut; false for a number or a
// date that the field cannot hold.
bool ConvertFieldSQLtoKQA(const FieldDescription& field, ColumnType type, const QVariant& value,
                          RecordBytes record);

} // namespace ravo
