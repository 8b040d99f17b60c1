// An employee's sub-files: records keyed by his code and an order from 1. They are written as soon
// as the user validates them, with a mark that lasts until his record is saved or abandoned.
//
// The routines use the owner's variable for each file, and open it if he has none. Those that write
// are one transaction each.
#pragma once

#include "core/database/record_file.h"
#include "core/runtime/stored_types.h"

namespace ravo {

class FileOwner;
struct F_ENF;
struct F_PER;
struct F_RENSSAL;

namespace Annexe {
enum : int { Employeurs = 1, Enfants = 2, Permis = 3, Diplomes = 4, Langues = 5 };
} // namespace Annexe

// Bits of the mark. A deleted record is hidden, but still stored.
namespace MarqueAnnexe {
constexpr Byte Ajoutee = 0x01;
constexpr Byte Supprimee = 0x02;
} // namespace MarqueAnnexe

// What a new one has before anything is typed: a child his surname, a licence all its points.
void commenceEnfant(F_ENF& enfant, const QString& nom);
void commencePermis(F_PER& permis);

RecordFile DonneFichierAnnexe(FileOwner& owner, int genre);
// How many records of a kind an employee may have.
int maximumAnnexes(int genre);
// Where the personnel record counts them; null for the languages.
Byte* compteurAnnexes(F_RENSSAL& fiche, int genre);
// He has at least as many children, or other employers, as are described.
void raiseDeclared(F_RENSSAL& fiche, int genre);

// The numbers of his records that are not marked deleted, in order.
std::vector<RecordNumber> annexesDuSalarie(FileOwner& owner, int genre, const QString& matricule);
// One more than his highest order, deleted records included.
int prochainOrdreAnnexe(FileOwner& owner, int genre, const QString& matricule);

// Adds blank records, marked as added, until he has `nombre`.
[[nodiscard]] bool completeAnnexes(FileOwner& owner, int genre, const F_RENSSAL& fiche, int nombre);
[[nodiscard]] inline bool UTILGA_CompleteMutuelles(FileOwner& owner, const F_RENSSAL& fiche,
                                                   int nombre)
{
    return completeAnnexes(owner, Annexe::Employeurs, fiche, nombre);
}
[[nodiscard]] inline bool UTILGA_CompleteEnfants(FileOwner& owner, const F_RENSSAL& fiche,
                                                 int nombre)
{
    return completeAnnexes(owner, Annexe::Enfants, fiche, nombre);
}
[[nodiscard]] inline bool UTILGA_CompletePermis(FileOwner& owner, const F_RENSSAL& fiche,
                                                int nombre)
{
    return completeAnnexes(owner, Annexe::Permis, fiche, nombre);
}
// Leaves the file of diplomas on his latest one that is not marked deleted; false with none.
bool UTILGA_DernierNonMarque(FileOwner& owner, const QString& matricule);

// Marks that record as deleted; one that was added in the same edit goes at once.
[[nodiscard]] bool removeAnnexe(FileOwner& owner, int genre, RecordNumber numero);

// Confirms what was marked, or undoes it; the orders then run from 1 again.
[[nodiscard]] bool ValideAnnexes(FileOwner& owner, int genre, const QString& matricule,
                                 bool confirme);
// The same for the five kinds and for his skill descriptions.
[[nodiscard]] bool validateAllAnnexes(FileOwner& owner, const QString& matricule, bool confirme);
[[nodiscard]] bool SupprimeAnnexes(FileOwner& owner, int genre, const QString& matricule,
                                   bool marqueSeulement);

} // namespace ravo
