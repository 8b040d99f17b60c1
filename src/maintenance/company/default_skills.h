// The skills that every company starts with: driving licences, diplomas and languages.
#pragma once

namespace ravo {

// In the open company; a code that exists is left alone. Licences and diplomas are created only
// when the company's skill codes can begin with "_". False when a write fails.
[[nodiscard]] bool PRG_X_CreeCodesParDefaut();

} // namespace ravo
