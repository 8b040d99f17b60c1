// What refers to a record, as the "refers" lines of the schema say it: what keeps it from being
// deleted, and what goes or is emptied with it.
#pragma once

#include "core/database/record_edit.h"
#include "core/database/record_file.h"
#include "core/runtime/stored_types.h"

#include <QString>

#include <optional>

namespace ravo {

struct TDescripteurBase;

// A record in a file's buffer or in a variable.
struct FicheVisee {
    const TableDescription& table;
    std::span<const Byte> buffer;

    FicheVisee(const TableDescription& table, std::span<const Byte> buffer)
        : table(table), buffer(buffer)
    {
    }
    FicheVisee(const RecordFile& file) : table(file.table()), buffer(file.buffer()) {}
    template <DictionaryRecord R>
    FicheVisee(const R& record)
        : table(R::table()), buffer(reinterpret_cast<const Byte*>(&record), sizeof record)
    {
    }
};

struct Emploi {
    const TableDescription* table = nullptr;
    QString fiche; // as the user knows the record, or the one that it hangs on

    // "Entretiens d'évaluation : 0012 - DUPONT"
    QString text() const;
};

// The first record that keeps this one from being deleted. Null is the open company. Hold a
// ReadGuard: what cannot be read is not known to be unused.
std::optional<Emploi> premierEmploi(const FicheVisee& fiche,
                                    const TDescripteurBase* bases = nullptr);

// The first field of the record whose code leads to none, as what it names was deleted.
// Only what differs from the record as it was before counts: an old fault keeps nobody from
// correcting the rest.
std::optional<LostCode> premierCodePerdu(Database& base, const ChangedRecord& fiche);

// What an employee's deletion does to his closed payslips.
enum class HistoriquesDePaie { Conserves, Supprimes };

// Deletes what hangs on the record, with all that hangs on it in turn, and empties the fields that
// name it. The record itself stays. For the caller's transaction.
[[nodiscard]] bool deleteDependances(const FicheVisee& fiche,
                                     const TDescripteurBase* bases = nullptr,
                                     HistoriquesDePaie historiques = HistoriquesDePaie::Conserves);
// The record in the buffer, with all that hangs on it: one transaction.
[[nodiscard]] bool deleteAvecDependances(const RecordFile& fiche,
                                         const TDescripteurBase* bases = nullptr);

} // namespace ravo
