#include "core/database/transaction.h"

#include "core/database/company/bases.h"
#include "core/database/database.h"
#include "core/database/write_turn.h"

#include <utility>

namespace ravo {

bool companyInTransaction()
{
    const Database* base = databaseOf();
    return base && base->inTransaction();
}

Transaction::Transaction() : Transaction(databaseOf()) {}

Transaction::Transaction(const RecordFile& file) : Transaction(file.database()) {}

Transaction::Transaction(const TDescripteurBase& bases) : Transaction(databaseOf(&bases)) {}

Transaction::Transaction(Database* base) : base_(base ? base->shared_from_this() : nullptr)
{
    start();
}

void Transaction::start()
{
    if (base_)
        depth_ = base_->enter();
    active_ = true;
}

bool Transaction::commit()
{
    if (!std::exchange(active_, false))
        return false;
    if (base_)
        return base_->leave(depth_, true);
    for (const auto& action : std::exchange(actionsWithoutBase_, {}))
        action();
    return true;
}

void Transaction::rollback()
{
    actionsWithoutBase_.clear();
    if (std::exchange(active_, false) && base_)
        base_->leave(depth_, false);
}

bool Transaction::commitAndContinue()
{
    const bool committed = commit();
    start();
    return committed;
}

bool Transaction::failed() const
{
    return !active_ || (base_ && base_->transactionFailed());
}

void Transaction::afterCommit(std::function<void()> action)
{
    if (!active_)
        return;
    if (base_)
        base_->afterCommit(std::move(action));
    else
        actionsWithoutBase_.push_back(std::move(action));
}

} // namespace ravo
