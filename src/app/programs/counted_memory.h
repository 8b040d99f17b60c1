// With the switch "/QNMM", each block of memory that the program takes or gives back is a line of
// the trace: its size, 0, and its number in the order of taking.
#pragma once

namespace ravo {

// Call it once, when the trace has started.
void DEBUGW_CompteMemoire();

} // namespace ravo
