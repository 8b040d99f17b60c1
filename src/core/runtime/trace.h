// The trace log, for support staff. It is off unless "/DEBUGW" or the marker file asks for it.
// Each line is written and the file closed at once, so that the log survives a crash.
#pragma once

#include <QString>

namespace ravo {

// Reads the switches and empties the logs. Answers whether lines will be written.
bool DEBUGW_Initialise(bool inLibrary = false);

bool TraceActive();
bool ModeDeveloppeur();
void DEBUGW_SuspendTraces();
void DEBUGW_ReprendTraces();

// "TRACE32"
void DEBUGW_EcritTrace(QStringView text);
void DEBUGW_EcritTraceEntiers(QStringView text, int a = 0, int b = 0, int c = 0, int d = 0);
void DEBUGW_EcritTraceReels(QStringView text, double a, double b = 0, double c = 0, double d = 0);
void DEBUGW_EcritTraceHexa(QStringView text, quint16 a, quint16 b = 0, quint16 c = 0,
                           quint16 d = 0);
void DEBUGW_EcritTraceCompteurs(QStringView text, int a, int b, int c);

// "TRACEALLOC32"
void DEBUGW2_EcritTrace(QStringView text);
void DEBUGW2_EcritTraceAllocation(QStringView text, int a, int b, int c);

} // namespace ravo
