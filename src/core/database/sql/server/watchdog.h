// Ends the wait for a server that no longer answers. A statement may rightly take long, so after a
// while the server is asked, on the side, whether it is still there. If it stays silent the session
// is cut, and the statement fails as on any broken connection.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>

class QSqlDatabase;

namespace ravo {

class Watchdog {
public:
    struct Stop {
        void operator()(Watchdog* watchdog) const;
    };
    using Pointer = std::unique_ptr<Watchdog, Stop>;

    // Null unless the open session is PostgreSQL's; it must outlive the watchdog.
    static Pointer watch(const QSqlDatabase& session);
    // How long a statement waits before the server is asked, and then for its answer.
    static void setPatience(std::chrono::seconds patience);

    // Marks one exchange with the server. The watchdog may be null.
    class Exchange {
    public:
        explicit Exchange(const Pointer& watchdog);
        ~Exchange();
        Exchange(const Exchange&) = delete;

    private:
        Watchdog* watchdog_;
    };

private:
    explicit Watchdog(void* session);
    void run();
    bool serverAnswers() const;

    const int socket_;
    const std::string host_, port_, user_, base_;
    const int process_;
    std::atomic<std::uint64_t> marks_ = 0; // odd during an exchange

    std::mutex mutex_;
    std::condition_variable wakeUp_;
    bool stopping_ = false;
    std::thread thread_;
};

} // namespace ravo
