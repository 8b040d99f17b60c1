// Evaluation interviews, and the skills that are asked for at one. While an interview is edited,
// what is added to it is written at once with a mark; saving or abandoning it settles the marks.
//
// Each of the routines that write is one transaction, and false when it did not happen. The caller
// holds the employee's lock.
#pragma once

#include "core/datamodel/records/F_COMPETENCESDEMANDEES.h"
#include "core/datamodel/records/F_ENTREVAL.h"

#include <QString>

#include <set>
#include <vector>

namespace ravo {

struct F_SAL;

// ZR_ECC_InfosGenerales: it is being created, and nobody has saved it yet.
constexpr Byte entretienProvisoire = 0x01;
constexpr int documentsDeLEntretien = 102;
// An opinion that nobody has given, after the ten that a company names
constexpr Byte sansAppreciation = 10;

// Those that were saved, by date.
std::vector<F_ENTREVAL> entretiensDe(const QString& matricule);
// Those that were asked for at it and that its edit has not taken back; the saved ones only, for a
// report.
std::vector<F_COMPETENCESDEMANDEES> competencesDemandeesA(int entretien, bool enregistrees);

// It takes place today, about his post, with whoever holds the post above it, or else with the
// superior that his record names.
F_ENTREVAL entretienPropose(const F_SAL& salarie);
// Written at once, since its documents hang on its number.
[[nodiscard]] bool commenceEntretien(F_ENTREVAL& entretien, const F_SAL& salarie);
// The day of the employee's last professional interview follows them: so does a deletion. What was
// asked for at it follows its date: `dates` are those that it had while it was edited.
[[nodiscard]] bool validateEntretien(F_ENTREVAL& entretien, std::set<DayNumber> dates = {});
// The same for one that is written without an edit; `avant` is as it was, blank for a new one.
[[nodiscard]] bool followEntretien(const F_ENTREVAL& entretien, const F_ENTREVAL& avant);
[[nodiscard]] bool abandonEntretien(const F_ENTREVAL& entretien);
// What hangs on it, before it goes itself: its documents, its requests with their wishes, and the
// day of the employee's last professional interview.
[[nodiscard]] bool deleteLiensDeLEntretien(const F_ENTREVAL& entretien);
// Undoes what a crash left of his interviews.
[[nodiscard]] bool nettoieEntretiens(const QString& matricule);

// Once the request is written: one that needs training has a wish, unless he takes part already,
// and one that no longer does has none. `avant` is the request as it was: what was changed in the
// wish itself stands.
[[nodiscard]] bool accordeSouhait(const F_COMPETENCESDEMANDEES& demande, const QString& matricule,
                                  const F_COMPETENCESDEMANDEES& avant);
// A saved request is only marked, until its interview is saved.
[[nodiscard]] bool removeCompetenceDemandee(const F_COMPETENCESDEMANDEES& demande);

} // namespace ravo
