// How a fatal error ends. By default the process exits; the program first shows a box, and a
// loadable module unwinds to its entry, since the process is not its own.
#pragma once

#include <QString>

namespace ravo {

// No std::exception, so that nothing on the way takes it for a failure that it can handle.
struct FatalError {
    QString text;
    int code1 = 0;
    int code2 = 0;
};

// Runs last, once the error is on standard error. If it returns, the process exits with code 1.
void setFatalEnding(void (*ending)(const FatalError&));

} // namespace ravo
