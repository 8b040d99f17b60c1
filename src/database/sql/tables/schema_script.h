// The statements that make an empty company on a server, all derived from the dictionary.
#pragma once

#include "database/dictionary.h"
#include "database/sql/server/dialect.h"

namespace ravo {

SqlScript creationScript(const Dictionary& dictionary, const SqlDialect& dialect);

// What "T_BASE" holds in "Empreinte": equal for two dictionaries that lay their records out alike.
QString layoutDigest(const Dictionary& dictionary);

// A line of "T_INFOBASE", the history of the base itself.
SqlRequest InsertionInfoBase(const QString& user, const QString& information,
                             const QString& detail);
SqlRequest MiseAJourServeurInfoBase(const QString& detail);

// The row of "T_COMPTEURS" for a counter, or with an empty name for the record number.
QString counterKey(const TableDescription& table, std::string_view field);

// An empty batch of rows for "T_CHANGEMENTS", where commits are noted for other workstations.
SqlRows changeLogRows();

} // namespace ravo
