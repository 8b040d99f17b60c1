// Makes several writes happen together or not at all.
//
//     Transaction transaction;                 // on the open company
//     if (!written(SMODIFIER(salaries)) || !written(SCREER(enfants)))
//         return false;                        // leaving the scope rolls back
//     transaction.afterCommit([&] { refreshScreens(); });
//     return transaction.commit();
//
// Transactions nest: an inner one is a savepoint, whose rollback keeps the outer work. No dialog
// may open inside one, since other workstations cannot write meanwhile. A rollback leaves buffers
// as they are and cursors usable. The program's own files are not covered.
#pragma once

#include <functional>
#include <memory>
#include <vector>

namespace ravo {

class Database;
class RecordFile;
struct TDescripteurBase;

class Transaction {
public:
    // With no base behind the argument (no company open, an own-format file) there is nothing to
    // undo, and commit() only runs the actions.
    Transaction();
    explicit Transaction(Database* base);
    explicit Transaction(Database& base) : Transaction(&base) {}
    explicit Transaction(const RecordFile& file);
    explicit Transaction(const TDescripteurBase& bases);
    ~Transaction() { rollback(); }
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;

    // False when the storage failed, now or at any read or write since the start: everything is
    // rolled back and the user is told why. A refusal, such as a duplicate key, is no failure: the
    // caller decides.
    [[nodiscard]] bool commit();
    void rollback();
    // Commits and starts again, for a batch that commits in groups.
    [[nodiscard]] bool commitAndContinue();

    // True once commit() is bound to answer false.
    bool failed() const;

    // Runs after the outermost transaction has committed; dropped if this work is rolled back.
    void afterCommit(std::function<void()> action);

private:
    void start();

    std::shared_ptr<Database> base_;
    std::size_t depth_ = 0;
    bool active_ = false;
    std::vector<std::function<void()>> actionsWithoutBase_;
};

} // namespace ravo
