// The statements that make an empty company on a server, all derived from the dictionary.
#pragma once

#include "core/database/sql/tables/table_layout.h"

#include <map>

namespace ravo {

SqlScript creationScript(const Dictionary& dictionary, const SqlDialect& dialect);

std::vector<TableLayout> layoutsOf(const Dictionary& dictionary);

// The lines of "T_COMPTEURS".
using CounterValues = std::map<QString, qint64>;
// For an upgrade: creates the tables of these files, and makes the base's own tables describe the
// dictionary.
SqlScript renewalScript(const Dictionary& dictionary, const std::vector<TableLayout>& rebuilt,
                        const CounterValues& counters, const SqlDialect& dialect);

// What "T_BASE" holds in "Empreinte": equal for two dictionaries that lay their records out alike,
// on the same tables and columns.
QString layoutDigest(const Dictionary& dictionary);

// A line of "T_INFOBASE", the history of the base itself.
SqlRequest InsertionInfoBase(const QString& user, const QString& information,
                             const QString& detail);
// Notes the folder that scripts were last run from.
SqlRequest MiseAJourServeurInfoBase(const QString& detail);

// An empty batch of rows for "T_CHANGEMENTS", where commits are noted for other workstations.
SqlRows changeLogRows();
// The same for "T_RESERVATIONS": see reservation_file.h.
SqlRows reservationRows();

} // namespace ravo
