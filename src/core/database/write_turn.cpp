#include "core/database/write_turn.h"

#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <QElapsedTimer>
#include <QScopeGuard>
#include <QThread>

namespace ravo {

namespace {

constexpr int patienceMs = 30'000;
// A batch gives way sooner than this.
constexpr int silentMs = 1000;
constexpr int pauseMs = 2;
constexpr int progressStepMs = 100;

thread_local int refusalsToWait = 0;

} // namespace

WithoutWaiting::WithoutWaiting()
{
    ++refusalsToWait;
}

WithoutWaiting::~WithoutWaiting()
{
    --refusalsToWait;
}

bool WithoutWaiting::inForce()
{
    return refusalsToWait != 0;
}

bool waitForTurn(const std::function<bool()>& attempt)
{
    QElapsedTimer waited;
    waited.start();
    int shown = 0;
    const auto end = qScopeGuard([&] {
        if (shown != 0)
            interaction().endProgress();
    });
    while (!attempt()) {
        const int elapsed = int(waited.elapsed());
        if (elapsed >= patienceMs)
            return false;
        if (elapsed >= std::max(silentMs, shown + progressStepMs) &&
            !interaction().showProgress(programText(u"BASATT"), shown = elapsed, patienceMs))
            return false;
        QThread::msleep(pauseMs);
    }
    return true;
}

} // namespace ravo
