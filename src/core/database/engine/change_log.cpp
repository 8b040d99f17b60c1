#include "core/database/engine/change_log.h"

#include <QRandomGenerator>

#include <cstring>
#include <map>

namespace ravo {

namespace {

constexpr std::int64_t keptCommits = 256;
// Past this many changes of one file in one transaction, screens had better reload it.
constexpr int namedChanges = 32;

} // namespace

const char* ChangeLog::creationScript()
{
    return "CREATE TABLE changes(serial INTEGER PRIMARY KEY, origin INTEGER, entries BLOB);";
}

int ChangeLog::start(sqlite::Connection& connection)
{
    origin_ = std::int64_t(QRandomGenerator::system()->generate64());
    insert_ = connection.prepare("INSERT INTO changes(origin, entries) VALUES (?1, ?2)");
    prune_ = connection.prepare("DELETE FROM changes WHERE serial <= ?1");
    select_ = connection.prepare(
        "SELECT serial, origin, entries FROM changes WHERE serial > ?1 ORDER BY serial");
    return connection.queryInteger("SELECT max(serial) FROM changes", lastRead_);
}

std::vector<ChangeLog::Entry> ChangeLog::summary() const
{
    std::map<std::uint16_t, int> counts;
    for (const Entry& entry : pending_)
        ++counts[entry.structure];

    std::vector<Entry> entries;
    for (const auto& [structure, count] : counts) {
        if (count > namedChanges)
            entries.push_back({structure, Operation::Any, 0});
    }
    for (const Entry& entry : pending_) {
        if (counts[entry.structure] <= namedChanges)
            entries.push_back(entry);
    }
    return entries;
}

int ChangeLog::writePending(sqlite::Connection& connection)
{
    if (pending_.empty())
        return 0;
    const std::vector<Entry> entries = summary();
    const std::string_view bytes(reinterpret_cast<const char*>(entries.data()),
                                 entries.size() * sizeof(Entry));
    if (const int result = insert_.bind(1, origin_).bind(2, bytes).run())
        return result;
    return prune_.bind(1, connection.lastInsertedRow() - keptCommits).run();
}

int ChangeLog::readNew(std::vector<Entry>& entries, bool& missed)
{
    return select_.bind(1, lastRead_).forEachRow([&] {
        missed = missed || select_.integer(0) != lastRead_ + 1;
        lastRead_ = select_.integer(0);
        const std::string_view bytes = select_.bytes(2);
        if (select_.integer(1) == origin_)
            return true;
        for (std::size_t at = 0; at + sizeof(Entry) <= bytes.size(); at += sizeof(Entry))
            std::memcpy(&entries.emplace_back(), bytes.data() + at, sizeof(Entry));
        return true;
    });
}

} // namespace ravo
