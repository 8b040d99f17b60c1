// Another workstation: a forked copy of the test that does something, then waits to be killed.
#pragma once

#include <QThreadPool>

#include <csignal>
#include <functional>
#include <sys/wait.h>
#include <unistd.h>

namespace ravo::test {

// Qt draws with a pool of threads. A copy of the program has none of them, and would wait for ever
// for those that it believes idle: they end first.
inline pid_t forkWithoutThreads()
{
    QThreadPool::globalInstance()->waitForDone();
    return fork();
}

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
        pid_ = forkWithoutThreads();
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
