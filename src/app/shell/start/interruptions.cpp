#include "app/shell/start/interruptions.h"

#include "core/runtime/exceptions.h"
#include "core/runtime/fatal_errors.h"

#include <QCoreApplication>
#include <QSocketNotifier>

#include <csignal>
#include <sys/eventfd.h>

namespace ravo {
namespace {

int interrupted = -1;

void noteInterruption(int)
{
    eventfd_write(interrupted, 1);
}

} // namespace

void leaveOnInterruption()
{
    interrupted = eventfd(0, EFD_CLOEXEC);
    if (interrupted < 0)
        return;
    auto* notifier = new QSocketNotifier(interrupted, QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, [] {
        setFatalEnding(nullptr); // whoever sent the signal wants no box
        ASMDIVER_ErreurFatale("Le programme a été interrompu.");
    });

    // The same signal a second time has its usual effect, for a program that no longer answers.
    struct sigaction action = {};
    action.sa_handler = noteInterruption;
    action.sa_flags = SA_RESETHAND | SA_RESTART;
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        sigaction(signal, &action, nullptr);
}

} // namespace ravo
