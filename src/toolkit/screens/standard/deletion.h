// Deletes the record in a file's buffer once the user has confirmed: the command 115 of lists.
#pragma once

#include "toolkit/screens/standard/standard_context.h"

namespace ravo {

constexpr int ecranSuppression = 126;
constexpr int ecranSuppressionMultiple = 1380;

// Each procedure finds the record in the file's buffer, and may move the file.
struct Suppression {
    // False refuses, with message 3: the record is still used.
    std::function<bool()> test = {};
    // The same, and names what uses it; empty when nothing does.
    std::function<QString()> usage = {};
    // Deletes what depends on the record, in the same transaction; false undoes everything. It may
    // delete the record too.
    std::function<bool()> after = {};
    // After the commit; the record is gone from the buffer.
    std::function<void()> end = {};
    // Held for the time of the deletion.
    std::function<Reservation()> reserve = {};
    // How the user knows the record; by default its first two texts.
    QString designation = {};
    int ecran = ecranSuppression;
    // The test also runs before the question, which is then not asked in vain.
    bool testFirst = false;
};

// When the owner's list runs the command on several rows, only the first asks; cancelling ends the
// run. A record held on another workstation is kept and reported. A deletion leaves status 0.
void FSS_S_OuvreFiche(const ContexteEcran& owner, const RecordFile& file,
                      Suppression suppression = {});

// Runs a deletion with its in-use tests. Once one of their reads has failed nothing is deleted, and
// the user is told of that failure only. Lists and FSS_S_OuvreFiche do this by themselves.
void guardDeletion(const std::function<void()>& deletion);

// Runs a list's deletion command on each selected row, for as long as `once` answers true. The
// refusals are told together at the end; after he has confirmed, the user can still stop.
void deleteSelectedRows(const ContexteEcran& owner, const std::function<bool()>& once);

} // namespace ravo
