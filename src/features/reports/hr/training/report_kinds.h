// The kinds of training report, beside those that the framework knows.
#pragma once

namespace ravo::EditionFormation {
enum : int { Souhaits = 28, SuiviDesSouhaits = 48, Passeport = 49, SouhaitsDesEntretiens = 52 };
} // namespace ravo::EditionFormation
