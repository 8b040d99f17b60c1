// The records that hang on another and are written while it is being edited: attached documents,
// the skills that an interview asks for. They bear a mark, one bit of their flags, until the edit
// is saved or abandoned; then they are unmarked or deleted.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_COMPETENCESDEMANDEES.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_PIECESJOINTES.h"
#include "core/datamodel/records/F_SOUHAIT.h"

namespace ravo {

// Each confirms what was marked for one owner, or undoes it, in one transaction. The wishes of the
// skills that need training are confirmed with them.
[[nodiscard]] bool reglePiecesJointes(int type, int numero, bool confirme);
[[nodiscard]] bool regleCompetencesDemandees(int entretien, bool confirme);

// True when the participation or the wish that answers this request is now in the buffer.
bool ChercheParticipantLie(const File<F_PARTICIPANT>& participants,
                           const F_COMPETENCESDEMANDEES& demande);
bool ChercheSouhaitLie(const File<F_SOUHAIT>& souhaits, const F_COMPETENCESDEMANDEES& demande);

} // namespace ravo
