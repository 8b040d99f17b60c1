// A disk that is nearly full: while this lives, no file grows beyond so many bytes. With SIG_DFL,
// the process dies there instead of being told.
#pragma once

#include <csignal>
#include <sys/resource.h>

namespace ravo::test {

class LittleRoom {
public:
    explicit LittleRoom(rlim_t bytes, void (*whenFull)(int) = SIG_IGN)
        : handler_(std::signal(SIGXFSZ, whenFull))
    {
        getrlimit(RLIMIT_FSIZE, &usual_);
        const rlimit little{bytes, usual_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &little);
    }
    ~LittleRoom()
    {
        setrlimit(RLIMIT_FSIZE, &usual_);
        std::signal(SIGXFSZ, handler_);
    }
    LittleRoom(const LittleRoom&) = delete;

private:
    void (*handler_)(int);
    rlimit usual_{};
};

} // namespace ravo::test
