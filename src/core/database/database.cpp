#include "core/database/database.h"

#include "core/database/engine_errors.h"
#include "core/database/read_guard.h"
#include "core/database/record_backend.h"
#include "core/runtime/trace.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>

namespace ravo {

std::function<void(const RecordChange&)> CrochetNotificationMoteur;
std::function<void(int, Operation, RecordNumber)> CrochetModificationFiche;
std::function<void(int, Operation, const RecordFile&)> CrochetApresEcritureSQL;

namespace {

// Handles have 16 bits in a set record. They go round rather than being given again at once, so
// that a stale copy of a set does not name another company.
struct Handles {
    static constexpr int highest = 32767;

    std::mutex mutex;
    std::map<int, Database*> bases;
    int last = 0;
};

// Never destroyed: a base held by a static object may end after it. It is not on the heap, where
// each unloading of a module would leave one.
Handles& handles()
{
    alignas(Handles) static std::byte room[sizeof(Handles)];
    static auto* const instance = new (room) Handles;
    return *instance;
}

std::vector<std::shared_ptr<Database>> livingBases()
{
    const std::scoped_lock guard(handles().mutex);
    std::vector<std::shared_ptr<Database>> bases;
    for (const auto& [handle, base] : handles().bases) {
        if (auto shared = base->weak_from_this().lock())
            bases.push_back(std::move(shared));
    }
    return bases;
}

} // namespace

Database::Database()
{
    Handles& known = handles();
    const std::scoped_lock guard(known.mutex);
    do
        known.last = known.last % Handles::highest + 1;
    while (!known.bases.emplace(known.last, this).second);
    handle_ = known.last;
}

Database::~Database()
{
    const std::scoped_lock guard(handles().mutex);
    handles().bases.erase(handle_);
}

std::shared_ptr<Database> Database::fromHandle(int handle)
{
    const std::scoped_lock guard(handles().mutex);
    const auto base = handles().bases.find(handle);
    return base == handles().bases.end() ? nullptr : base->second->weak_from_this().lock();
}

void Database::afterCommit(std::function<void()> action)
{
    if (inTransaction())
        commitActions_.push_back(std::move(action));
    else
        action();
}

void Database::afterTransaction(std::function<void()> action)
{
    if (inTransaction())
        endActions_.push_back(std::move(action));
    else
        action();
}

void Database::fail(int code)
{
    if (inTransaction())
        levels_.back().failed = true;
    if (ReadGuard::hasTold())
        return;
    if (!inTransaction())
        TIREX_ControleRetour(code);
    else if (std::ranges::find(errors_, code) == errors_.end())
        errors_.push_back(code);
}

bool Database::transactionFailed() const
{
    return (inTransaction() && ReadGuard::hasTold()) ||
           std::ranges::any_of(levels_, &Level::failed);
}

void Database::failWholeTransaction()
{
    for (Level& level : levels_)
        level.failed = true;
}

std::size_t Database::enter()
{
    const std::size_t depth = levels_.size();
    levels_.push_back({.earlierActions = commitActions_.size()});
    const bool begun = !transactionFailed() && begin(int(depth));
    levels_[depth].begun = begun;
    levels_[depth].failed = !begun;
    return depth;
}

bool Database::leave(std::size_t depth, bool keep)
{
    if (depth >= levels_.size())
        return false;
    // An inner transaction that is still open was never committed.
    while (levels_.size() > depth + 1)
        leave(levels_.size() - 1, false);

    const bool committed = keep && !transactionFailed() && commit(int(depth));
    if (!committed) {
        if (levels_.back().begun)
            rollback(int(depth));
        commitActions_.resize(levels_.back().earlierActions);
    }
    levels_.pop_back();
    if (!inTransaction())
        runPendingActions();
    return committed;
}

// The lists are taken first: an action may start a transaction of its own.
void Database::runPendingActions()
{
    const auto onCommit = std::exchange(commitActions_, {});
    const auto onEnd = std::exchange(endActions_, {});
    const auto errors = std::exchange(errors_, {});
    for (const auto& action : onCommit)
        action();
    for (const auto& action : onEnd)
        action();
    for (const int code : errors)
        TIREX_ControleRetour(code);
}

Status SOUVRIRSTRUCTURE(const RecordFile& file, int structure, Database& base)
{
    SFERMER(file);
    const TableDescription* table = base.dictionary().byStructure(structure);
    if (!table)
        return FixeStatutFichier(Status::CannotOpen);
    auto backend = base.openTable(*table);
    if (!backend)
        return FixeStatutFichier(Status::CannotOpen);
    if (TraceActive())
        DEBUGW_EcritTrace("    Nom de la structure " +
                          QString::fromUtf8(QByteArrayView(table->name)));
    return file.attach(std::move(backend));
}

Status SOUVRIRSTRUCTURE(const RecordFile& file, const TableDescription& table, Database& base)
{
    const TableDescription* stored = base.dictionary().byStructure(table.structure);
    if (stored && !sameLayout(*stored, table)) {
        SFERMER(file);
        return FixeStatutFichier(Status::BadLayout);
    }
    return SOUVRIRSTRUCTURE(file, table.structure, base);
}

void pollEngineChanges()
{
    for (const auto& base : livingBases()) {
        for (const RecordChange& change : base->pollChanges()) {
            // A server logs a record that is created then rewritten, as a hire is, as created only.
            const bool told = change.operation != Operation::Create || base->isSql();
            if (CrochetNotificationMoteur && told)
                CrochetNotificationMoteur(change);
        }
    }
}

} // namespace ravo
