#include "support/ui/program_fiber.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>

namespace ravo::test {

namespace {

constexpr std::size_t stackSize = 16 << 20;
constexpr int quietTurnsWhenIdle = 3;
constexpr int mostTurns = 500; // an animation never falls quiet

ProgramFiber* starting = nullptr;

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
}

void ProgramFiber::start()
{
    starting->loop_.exec();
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
    swapcontext(&test_, &program_);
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
    if (++quietTurns_ >= quietTurnsWhenIdle || ++turns_ >= mostTurns)
        swapcontext(&program_, &test_);
    QAbstractEventDispatcher::instance()->wakeUp();
}

} // namespace ravo::test
