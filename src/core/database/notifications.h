// How screens learn that a record changed. The shell fills the three hooks and calls the poll from
// a timer; a screen registers its file with SFIXENUMERONOTIF.
#pragma once

#include "core/database/dictionary.h"
#include "core/database/status.h"

#include <functional>

namespace ravo {

class RecordFile;

struct RecordChange {
    int base = 0; // Database::handle()
    int file = 0; // the notification number, as SNUMERONOTIF answers it: TableDescription::number()
    Operation operation = Operation::Any;
    RecordNumber record = 0; // 0 with Operation::Any

    bool operator==(const RecordChange&) const = default;
};

// Another workstation committed a rewrite or a deletion in an engine base. Any stands for a large
// batch of changes; the single creations of the engine are not passed on.
extern std::function<void(const RecordChange&)> CrochetNotificationMoteur;
// This program wrote to one of its own files whose notification number is neither 0 nor 65535.
extern std::function<void(int number, Operation, RecordNumber)> CrochetModificationFiche;
// This program wrote to an SQL-backed file followed with SFIXESUIVI.
extern std::function<void(int fileNumber, Operation, const RecordFile&)> CrochetApresEcritureSQL;

// Hands the pending changes of every open base to CrochetNotificationMoteur. It costs next to
// nothing when there are none.
void pollEngineChanges();

} // namespace ravo
