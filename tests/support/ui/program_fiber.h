// Runs the program's event loop on a stack of its own, so that a test goes on from line to line
// while a modal screen waits in a nested loop. Only one of the two runs at a time, in one thread.
#pragma once

#include <QEventLoop>
#include <QObject>

#include <functional>
#include <memory>
#include <ucontext.h>

namespace ravo::test {

class ProgramFiber : public QObject {
public:
    ProgramFiber();
    // Every nested loop must have ended; one that has not ends the test program.
    ~ProgramFiber() override;

    // Has the program run this, and returns when it next waits for the user.
    void run(std::function<void()> action);
    bool inProgram() const { return inProgram_; }

protected:
    bool eventFilter(QObject*, QEvent*) override;

private:
    static void start();
    void resume();
    void aboutToBlock();

    std::unique_ptr<char[]> stack_;
    ucontext_t test_{};
    ucontext_t program_{};
    QEventLoop loop_;
    int turns_ = 0;
    int quietTurns_ = 0;
    bool inProgram_ = false;
    bool ended_ = false;
};

} // namespace ravo::test
