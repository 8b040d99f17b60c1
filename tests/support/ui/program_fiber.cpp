#include "support/ui/program_fiber.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/common_interface_defs.h>
#endif

namespace ravo::test {

namespace {

constexpr std::size_t stackSize = 16 << 20;
constexpr int quietTurnsWhenIdle = 3;
constexpr int mostTurns = 500; // an animation never falls quiet

ProgramFiber* starting = nullptr;

// AddressSanitizer must be told of each change of stack, before and after it.
struct Stack {
    const void* bottom = nullptr;
    std::size_t size = 0;
};
Stack testStack;

void leaveFor([[maybe_unused]] Stack stack)
{
#ifdef __SANITIZE_ADDRESS__
    __sanitizer_start_switch_fiber(nullptr, stack.bottom, stack.size);
#endif
}

// Answers the stack that was left.
Stack arrive()
{
    Stack left;
#ifdef __SANITIZE_ADDRESS__
    __sanitizer_finish_switch_fiber(nullptr, &left.bottom, &left.size);
#endif
    return left;
}

} // namespace

ProgramFiber::ProgramFiber() : stack_(new char[stackSize])
{
    getcontext(&program_);
    program_.uc_stack.ss_sp = stack_.get();
    program_.uc_stack.ss_size = stackSize;
    program_.uc_link = &test_;
    makecontext(&program_, start, 0);

    qApp->installEventFilter(this);
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this,
            &ProgramFiber::aboutToBlock);
    starting = this;
    resume();
}

ProgramFiber::~ProgramFiber()
{
    run([this] { loop_.quit(); });
    // Its stack is about to go, and Qt would go on using the loops that lie on it.
    if (!ended_)
        qFatal("the program is still waiting in a window that the test has left open");
}

void ProgramFiber::start()
{
    testStack = arrive();
    ProgramFiber& fiber = *starting;
    fiber.loop_.exec();
    fiber.ended_ = true;
    leaveFor(testStack);
}

void ProgramFiber::run(std::function<void()> action)
{
    if (inProgram_)
        return action();
    QMetaObject::invokeMethod(this, std::move(action), Qt::QueuedConnection);
    resume();
}

void ProgramFiber::resume()
{
    turns_ = quietTurns_ = 0;
    inProgram_ = true;
    leaveFor({stack_.get(), stackSize});
    swapcontext(&test_, &program_);
    arrive();
    inProgram_ = false;
}

bool ProgramFiber::eventFilter(QObject*, QEvent*)
{
    quietTurns_ = 0;
    return false;
}

void ProgramFiber::aboutToBlock()
{
    if (!inProgram_)
        return;
    if (++quietTurns_ >= quietTurnsWhenIdle || ++turns_ >= mostTurns) {
        leaveFor(testStack);
        swapcontext(&program_, &test_);
        testStack = arrive();
    }
    QAbstractEventDispatcher::instance()->wakeUp();
}

} // namespace ravo::test
