#include "core/database/sql/server/watchdog.h"

#include <QLibrary>
#include <QSqlDatabase>
#include <QSqlDriver>
#include <QVariant>

#include <sys/socket.h>
#include <unistd.h>

namespace ravo {

namespace {

std::atomic<std::chrono::seconds> patience{std::chrono::seconds(5)};

// Qt's driver has loaded the client library, which we need not link for five calls.
template <typename Function>
Function* client(const char* name)
{
    constexpr int version = 5;
    return reinterpret_cast<Function*>(QLibrary::resolve("pq", version, name));
}

std::string setting(const char* name, void* session)
{
    const char* value = client<const char*(void*)>(name)(session);
    return value ? value : "";
}

} // namespace

Watchdog::Pointer Watchdog::watch(const QSqlDatabase& session)
{
    const QVariant handle = session.driver()->handle();
    if (session.driverName() != "QPSQL" || !client<void()>("PQpingParams"))
        return nullptr;
    return Pointer(new Watchdog(*static_cast<void* const*>(handle.constData())));
}

void Watchdog::setPatience(std::chrono::seconds wanted)
{
    patience = wanted;
}

Watchdog::Watchdog(void* session)
    : socket_(client<int(void*)>("PQsocket")(session)), host_(setting("PQhost", session)),
      port_(setting("PQport", session)), user_(setting("PQuser", session)),
      base_(setting("PQdb", session)), process_(getpid()), thread_([this] { run(); })
{
}

// A forked copy of the program has the object but not its thread, and may not touch either.
void Watchdog::Stop::operator()(Watchdog* watchdog) const
{
    if (watchdog->process_ != getpid())
        return;
    std::unique_lock lock(watchdog->mutex_);
    watchdog->stopping_ = true;
    lock.unlock();
    watchdog->wakeUp_.notify_one();
    watchdog->thread_.join();
    delete watchdog;
}

void Watchdog::run()
{
    std::unique_lock lock(mutex_);
    for (std::uint64_t seen = 0;
         !wakeUp_.wait_for(lock, patience.load(), [this] { return stopping_; });) {
        const bool stuck = std::exchange(seen, marks_) == marks_ && seen % 2 != 0;
        if (stuck && !serverAnswers() && marks_ == seen)
            ::shutdown(socket_, SHUT_RDWR);
    }
}

// A refusal is an answer too, so no password is needed.
bool Watchdog::serverAnswers() const
{
    constexpr int noResponse = 2;
    const std::string timeout = std::to_string(patience.load().count());
    const char* const keys[] = {"host", "port", "user", "dbname", "connect_timeout", nullptr};
    const char* const values[] = {host_.c_str(), port_.c_str(),   user_.c_str(),
                                  base_.c_str(), timeout.c_str(), nullptr};
    using Ping = int(const char* const*, const char* const*, int);
    return client<Ping>("PQpingParams")(keys, values, 0) != noResponse;
}

Watchdog::Exchange::Exchange(const Pointer& watchdog) : watchdog_(watchdog.get())
{
    if (watchdog_)
        ++watchdog_->marks_;
}

Watchdog::Exchange::~Exchange()
{
    if (watchdog_)
        ++watchdog_->marks_;
}

} // namespace ravo
