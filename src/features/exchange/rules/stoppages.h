// The work stoppages that an exchange may be about.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/forms/marks/marked_set.h"

#include <map>

namespace ravo {

struct DonneesEchange;
struct F_ArretDeTravail;

// Indemnified, or with a part-time resumption, and neither sent nor cancelled.
bool arretATransmettre(const F_ArretDeTravail& arret);
EnsembleMarques arretsATransmettre();

// The pay that each employee's stoppages are assessed on, by his internal number.
std::map<int, Periode> periodesDeReference(const EnsembleMarques& arrets);

// Their lines in the file.
void writeArrets(DonneesEchange& donnees);

} // namespace ravo
