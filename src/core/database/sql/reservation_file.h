// The processing file of a company that lives on a server: the table "T_RESERVATIONS", read with
// stored request 9999.
//
// It has a session of its own, so a reservation neither waits for another workstation's transaction
// nor is undone with one of ours. An entry lasts no longer than the file variable that created it:
// those of a program that has died are purged by the next one that reads.
#pragma once

#include "core/database/record_file.h"

namespace ravo {

class TStringConnection;

// Entries are created and deleted, never rewritten. Closed on failure, which the user is told.
RecordFile openReservationFile(const TStringConnection& company, const TableDescription& table);
bool isReservationFile(const RecordFile& file);

} // namespace ravo
