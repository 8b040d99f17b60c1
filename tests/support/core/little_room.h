// A disk that is nearly full: while this lives, no file grows beyond so many bytes.
#pragma once

#include <csignal>
#include <sys/resource.h>

namespace ravo::test {

class LittleRoom {
public:
    explicit LittleRoom(rlim_t bytes) : handler_(std::signal(SIGXFSZ, SIG_IGN))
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
