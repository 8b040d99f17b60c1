// The company of an old version whose files are raw: its records are made one by one, in a base
// that already has the parameters and the constants of the standard plan.
#pragma once

#include "core/maintenance/old-version/old_installation.h"
#include "core/maintenance/old-version/raw_files.h"

#include <map>

namespace ravo {

// What the copies of the tables say to those of the employees.
struct ImportBrut {
    const SocieteAncienne& societe;
    EnteteBrut entete;
};

// In the caller's transaction, on the open company. What is not carried is in the journal.
[[nodiscard]] bool importeSocieteBrute(const SocieteAncienne& societe, const EnteteBrut& entete);

// The parts of it.
[[nodiscard]] bool copyTablesBrutes(const ImportBrut& import);
[[nodiscard]] bool copySalariesBruts(const ImportBrut& import);
[[nodiscard]] bool copyHistoriquesBruts(const ImportBrut& import);

// The number that an old cumul has today; 0 when it has none.
int cumulDeLIndice(int indice);

// An account in the form of the payroll parameters' mask of that number.
QString compteSelonMasque(const QString& compte, int masque);

} // namespace ravo
