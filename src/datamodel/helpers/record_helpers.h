// Small rules that go with the records: addresses, code masks, training sessions, user amounts.
#pragma once

#include "database/file_set.h"
#include "datamodel/records/F_FORMATION.h"
#include "datamodel/records/F_MONTANTDEF.h"
#include "runtime/value_ref.h"

namespace ravo {

struct TAdresse;
struct TMasqueCode;

// Sub-field 1 to 11; the country is 10. Empty for any other number.
ValueRef DonneChampAdresse(int numero, TAdresse& adresse);

// Ten letters or digits.
void InitialiseMasqueCodeDefaut(TMasqueCode& masque);
// Gives the shared input-mask slot the form of a code of at most ten characters.
void DefinitMasqueCode(const QString& forme, QChar alphanumerique, QChar numerique,
                       QChar alphabetique, int justification);

// Whether the lists of this type of code table can be narrowed by a second code.
bool TypeTableAvecFiltre(int type);

// The lowest of bits 0 to 2 that is set; 0 when none is.
int PremierIndicateur(Byte indicateurs);

// An empty code is not searched unless `memeVide`.
bool FormationExiste(const File<F_FORMATION>& formations, const QString& code,
                     bool memeVide = false);
bool FichierFormationPlaceLibre(const FileOwner& owner);
double TotalHeuresConvention(const F_FORMATION& formation);
double TotalJoursConvention(const F_FORMATION& formation);
double TotalHeuresAbsenceConvention(const F_FORMATION& formation);

enum class Appartenance : Byte { Cumul = 0, Enumere = 1, Retraite = 2, Prevoyance = 3 };
Appartenance CodeAppartenanceDepuisLibelle(const QString& libelle);
// One transaction; nothing on a closed file.
[[nodiscard]] bool SupprimeLignesMontantDef(const File<F_MONTANTDEF>& lignes, int idMontant);

} // namespace ravo
