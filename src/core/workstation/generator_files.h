// The report generator's files at the start of a session: the reports that an update has left in
// the product folder, and the names that its memos give to two code tables.
#pragma once

#include <functional>

namespace ravo {

void prepareGeneratorFiles();

// Makes the documents that a new installation starts with. The report generator fills it.
extern std::function<void()> InstalleExemplesGA;

// Adds the reports of "NEW.FGA" that the list lacks. After a failure what is left of them waits for
// the next start.
[[nodiscard]] bool PRGROOT_FusionneNouveauxFGA();

} // namespace ravo
