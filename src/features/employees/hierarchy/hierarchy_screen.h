// An employee's place in the hierarchy: his level, his deputies and assistant, and those who report
// to him. Both screens are modal.
#pragma once

#include "core/database/dictionary.h"

namespace ravo {

class ContexteFiche;
class ContexteStandard;
struct F_RENSSAL;

// On an F_SAL record of a list, which then gives "previous" and "next". Everything is written.
void OuvreHierarchieSalarie(ContexteStandard& liste, RecordNumber salarie);

// On the record being edited, which takes the changes; only the subordinates are written.
void openHierarchieDeLaFiche(ContexteFiche& fiche, F_RENSSAL& personnel);

} // namespace ravo
