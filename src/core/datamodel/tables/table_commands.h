// The main command that opens the list of a table of codes. Its number times 100 is the list's
// right.
#pragma once

namespace ravo {

// By TypeTable and by TypeTableGRH; 0 when the table has no list of its own.
int commandeDeTable(int type);
int commandeDeTableGRH(int type);

} // namespace ravo
