// The kinds of training report.
#pragma once

namespace ravo::EditionFormation {
enum : int {
    Participants = 27,
    Souhaits = 28,
    Formations = 29,
    SuiviDesSouhaits = 48,
    Passeport = 49,
    Convocations = 50,
    SouhaitsDesEntretiens = 52
};
} // namespace ravo::EditionFormation
