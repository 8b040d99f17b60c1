#include "core/runtime/trace.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"

#include <QFile>

namespace ravo {
namespace {

const char* const markerFile = "/etc/ROVEDIZER.TXT";

struct Log {
    QString path;
    bool active = false;

    void start(const QString& name, bool wanted)
    {
        path = RepertoireCourant() + name;
        active = wanted && QFile(path).open(QIODevice::WriteOnly);
    }

    void write(const QString& line) const
    {
        QFile file(path);
        if (file.open(QIODevice::Append))
            file.write(toCp1252(line) + "\r\n");
    }
};

Log general;
Log allocations;
bool activeAtStart = false;
bool developerMode = false;

void writeGeneral(QStringView text, const QString& numbers)
{
    general.write(programFile() + ' ' + text.toString() + numbers);
}

QString counters(int a, int b, int c)
{
    return QString::asprintf(";%6d;%6d;%12d", a, b, c);
}

} // namespace

bool DEBUGW_Initialise(bool inLibrary)
{
    developerMode = ParametrePresent(u"/DEV");
    const bool wanted = ParametrePresent(u"/DEBUGW") || QFile::exists(markerFile);
    const QString suffix = inLibrary ? "DLL" : "";
    general.start("TRACE32" + suffix, wanted);
    allocations.start("TRACEALLOC32" + suffix, wanted);
    if (ParametrePresent(u"/SUSPENDTRACES"))
        general.active = false;
    activeAtStart = general.active;
    return general.active;
}

bool TraceActive()
{
    return general.active;
}

bool ModeDeveloppeur()
{
    return developerMode;
}

void DEBUGW_SuspendTraces()
{
    general.active = false;
}

void DEBUGW_ReprendTraces()
{
    general.active = activeAtStart;
}

void DEBUGW_EcritTrace(QStringView text)
{
    if (general.active)
        writeGeneral(text, {});
}

void DEBUGW_EcritTraceEntiers(QStringView text, int a, int b, int c, int d)
{
    if (general.active)
        writeGeneral(text, QString::asprintf("%8d%8d%8d%8d", a, b, c, d));
}

void DEBUGW_EcritTraceReels(QStringView text, double a, double b, double c, double d)
{
    if (general.active)
        writeGeneral(text, QString::asprintf("%12.3f%12.3f%12.3f%12.3f", a, b, c, d));
}

void DEBUGW_EcritTraceHexa(QStringView text, quint16 a, quint16 b, quint16 c, quint16 d)
{
    if (general.active)
        writeGeneral(text, QString::asprintf("  %04X  %04X  %04X  %04X", a, b, c, d));
}

void DEBUGW_EcritTraceCompteurs(QStringView text, int a, int b, int c)
{
    if (general.active)
        writeGeneral(text, counters(a, b, c));
}

void DEBUGW2_EcritTrace(QStringView text)
{
    if (allocations.active)
        allocations.write(text.toString());
}

void DEBUGW2_EcritTraceAllocation(QStringView text, int a, int b, int c)
{
    if (allocations.active)
        allocations.write(text.toString() + counters(a, b, c));
}

} // namespace ravo
