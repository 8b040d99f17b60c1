#include "core/database/timing.h"

#include "core/platform/code_pages.h"
#include "core/platform/switches.h"

#include <QElapsedTimer>
#include <QFile>

#include <mutex>

namespace ravo {

namespace {

constexpr const char* traceFile = "TRACEUFILE.txt";
thread_local QElapsedTimer stopwatch;

} // namespace

bool TraceUFile()
{
    return ParametrePresent(u"/TIME");
}

void TUfileTime::DebutTemps()
{
    if (!TraceUFile())
        return;
    static std::once_flag emptied;
    std::call_once(emptied, [] { QFile::remove(traceFile); });
    stopwatch.start();
}

void TUfileTime::FinTemps(const QString& before, const QString& after)
{
    if (!stopwatch.isValid())
        return;
    const QString seconds = QString::number(double(stopwatch.elapsed()) / 1000, 'f', 3);
    EcritTrace(before + " Temps execution : " + seconds + " sec  " + after);
}

void TUfileTime::EcritTrace(const QString& line)
{
    QFile file(traceFile);
    if (TraceUFile() && file.open(QIODevice::Append))
        file.write(toCp1252(line) + "\r\n");
}

} // namespace ravo
