// Brings the files of an installation that an older version last opened up to this one: its lists,
// its users, their settings and selections, its payroll plans.
//
// Everything is converted in copies, which then take their places together. What they replace is
// kept in the folder "ANCIENS" of the installation.
#pragma once

namespace ravo {

// True at once when there is nothing to do. False, with its reason in the journal, leaves the
// installation as it was, and the next start tries again.
[[nodiscard]] bool CONV_ConvertitInstallation();

} // namespace ravo
