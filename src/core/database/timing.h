// With the switch "/TIME", each engine operation adds a line to "TRACEUFILE.txt" in the current
// folder. The file is emptied at the first of them.
#pragma once

#include <QString>

namespace ravo {

bool TraceUFile();

struct TUfileTime {
    static void DebutTemps();
    static void FinTemps(const QString& before, const QString& after);
    static void EcritTrace(const QString& line);
};

} // namespace ravo
