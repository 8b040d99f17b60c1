// Another workstation: a forked copy of the test that does something, then waits to be killed.
#pragma once

#include <csignal>
#include <functional>
#include <sys/wait.h>
#include <unistd.h>

namespace ravo::test {

class ChildProcess {
public:
    // Runs `work` in the child, which calls `ready` once it holds what the parent will look at;
    // `ready` never returns. The constructor returns at that point.
    explicit ChildProcess(const std::function<void(const std::function<void()>& ready)>& work)
    {
        int channel[2];
        if (pipe(channel) != 0)
            return;
        char signal = 1;
        pid_ = fork();
        if (pid_ == 0) {
            work([&] {
                while (write(channel[1], &signal, 1) == 1)
                    pause();
            });
            _exit(1);
        }
        close(channel[1]);
        ready_ = read(channel[0], &signal, 1) == 1;
        close(channel[0]);
    }
    ~ChildProcess() { kill(); }
    ChildProcess(const ChildProcess&) = delete;

    // False when the child ended without getting there.
    bool isReady() const { return ready_; }

    void kill()
    {
        if (pid_ > 0 && ::kill(pid_, SIGKILL) == 0)
            waitpid(pid_, nullptr, 0);
        pid_ = 0;
    }

private:
    pid_t pid_ = 0;
    bool ready_ = false;
};

} // namespace ravo::test
