// The letter and the form that come with the program, to learn from: an attestation on a
// letterhead, and an employee's sheet.
#pragma once

namespace ravo {

// Adds them to the catalogue. False when a file cannot be written.
[[nodiscard]] bool installLettresGA();

} // namespace ravo
