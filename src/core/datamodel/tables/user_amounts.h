// The amounts that a company defines for its declarations, and the lines that make them up.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_MONTANTDEF.h"

namespace ravo {

// MDF_TypeDeDonnee: what a line adds up.
namespace DonneeDeMontant {
enum : Byte { Cumuls = 0, Rubrique = 1 };
} // namespace DonneeDeMontant

// The lowest of bits 0 to 2 that is set; 0 when none is.
int PremierIndicateur(Byte indicateurs);

enum class Appartenance : Byte { Cumul = 0, Enumere = 1, Retraite = 2, Prevoyance = 3 };
Appartenance CodeAppartenanceDepuisLibelle(const QString& libelle);
// One transaction; nothing on a closed file.
[[nodiscard]] bool SupprimeLignesMontantDef(const File<F_MONTANTDEF>& lignes, int idMontant);

} // namespace ravo
