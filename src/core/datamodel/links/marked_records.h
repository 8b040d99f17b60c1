// The records that hang on another and are written while it is being edited: attached documents,
// skill descriptions, the skills that an interview asks for. They bear a mark, one bit of their
// flags, until the edit is saved or abandoned; then they are unmarked or deleted.
//
// Each routine is one transaction, and false when it did not happen. A closed file has nothing to
// do.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_COMPETENCESDEMANDEES.h"
#include "core/datamodel/records/F_DESCOMP.h"
#include "core/datamodel/records/F_PARTICIPANT.h"
#include "core/datamodel/records/F_PIECESJOINTES.h"
#include "core/datamodel/records/F_SOUHAIT.h"

namespace ravo {

[[nodiscard]] bool SupprimePiecesJointesMarquees(const File<F_PIECESJOINTES>& pieces, int type,
                                                 int numero, int bit);
[[nodiscard]] bool DemarquePiecesJointes(const File<F_PIECESJOINTES>& pieces, int type, int numero,
                                         int bit);

// Confirms what was marked among an owner's documents, or undoes it.
[[nodiscard]] bool reglePiecesJointes(int type, int numero, bool confirme);

[[nodiscard]] bool SupprimeDescriptionsMarquees(const File<F_DESCOMP>& descriptions, int typeFiche,
                                                int typeEntite, ShortString<10> entite, int bit);
[[nodiscard]] bool DemarqueDescriptions(const File<F_DESCOMP>& descriptions, int typeFiche,
                                        int typeEntite, ShortString<10> entite, int bit);

// What an interview asks for, and what becomes of it.

// True when the participation or the wish that answers this request is now in the buffer.
bool ChercheParticipantLie(const File<F_PARTICIPANT>& participants,
                           const F_COMPETENCESDEMANDEES& demande);
bool ChercheSouhaitLie(const File<F_SOUHAIT>& souhaits, const F_COMPETENCESDEMANDEES& demande);

[[nodiscard]] bool SupprimeCompetencesDemandeesMarquees(int entretien, int bit);
// Also confirms the wish of each request that needs training.
[[nodiscard]] bool DemarqueCompetencesDemandees(int entretien, int bit);

} // namespace ravo
