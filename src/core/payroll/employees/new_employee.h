// A new employee: his code, and the values that his record starts with.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"

#include <optional>

namespace ravo {

class FileOwner;
struct F_ETA;

// In the code table of the basic schemes.
constexpr char codeRegimeGeneral[] = "200";

// In the code table of the kinds of entry.
constexpr char entreeParEmbauche[] = "EM";
constexpr char entreeParMutation[] = "MU";
constexpr char entreeParTransfert[] = "TRA";

// FP_Medecine_.Aptitude, before any examination too.
constexpr Byte apteAuTravail = 1;

// In ZR_SA_FlagInfosGenerales: the record only holds a code for a creation in progress.
constexpr Byte marqueCodeReserve = 0x01;

// An import marks real employees in the same way, but they have a number.
inline bool isReservedCode(const F_SAL& salarie)
{
    return salarie.ZR_SA_FlagInfosGenerales & marqueCodeReserve && salarie.SA_No_Salarie == 0;
}

// Deletes the reservation in the buffer, with what hangs on it, when nobody holds it any more: its
// program was stopped in the middle of a creation. True when it is gone.
bool releaseCodeAbandonne(const File<F_SAL>& salaries);
// The same for those among the latest records.
void releaseCodesAbandonnes();

// The number of the last code plus one, unformatted.
QString numeroSuivantSalarie();
// The code that follows the last one, under the company's mask. None when it would not fit, or
// would not come after the last.
std::optional<QString> proposeMatricule();

// Whether the user may give that level of confidentiality to an employee who has `ancien`, or to a
// new one.
bool niveauAutorise(int niveau, std::optional<int> ancien);

// The company's defaults, in a cleared record.
void SAL_G_DefautsSalarie(FileOwner& owner, F_RENSSAL& fiche);
// Makes him the holder of his first account, unless either has one. `propose` is the holder that an
// earlier call gave it, who follows his name.
void SAL_G_CompleteLibelleCompte(F_RENSSAL& fiche, QString& propose);
// The code of an apprentice's contract, or of an officer's, when his payslip model is theirs; else
// empty.
QString natureDuModele(const F_RENSSAL& fiche);
// The kind of his contract: a permanent one when nobody chose any and no end was agreed (article
// L1242-12 of the labour code). Empty when it has an end, and for an officer.
QString natureDuContrat(const F_RENSSAL& fiche);
// As the returns to the funds count him: an apprentice by his contract or his payslip model, an
// executive by the latter's title, a worker by his PCS code. Nothing for anybody else.
std::optional<Byte> categorieDEffectif(const F_RENSSAL& fiche);
// The nationality that needs no residence permit; 0 when the company has none.
int nationaliteLocale();
// One of TypeCategorie, by the title of his payslip model, else by his PCS code; nothing when
// neither tells.
std::optional<int> typeDeSonEmploi(const F_RENSSAL& fiche);
// The same, an employee when nothing tells.
int typeDeCategorie(const F_RENSSAL& fiche);
// FP_DAS_.CategProfessionnelle, in which nobody needs to choose what his contract tells of an
// apprentice.
Byte categorieProfessionnelle(const F_RENSSAL& fiche);
bool estDeclareApprenti(const F_RENSSAL& fiche);
// By the nature of his contract alone.
bool aUnApprentissage(const F_RENSSAL& fiche);
bool estMandataire(const F_RENSSAL& fiche);
// What most of his colleagues have: the leave fund of the company's trade, and the local scheme of
// the establishment.
struct UsagesDesCollegues {
    Byte caisseDeConges = 0;
    Byte alsaceMoselle = 0;
};
UsagesDesCollegues usagesDesCollegues(const QString& etablissement);
// What a hire has in common with the colleague whom he is a copy of: nothing personal.
void SAL_G_CopieModele(const F_RENSSAL& modele, F_RENSSAL& fiche);

// His job, and the PCS code that it has. One without any leaves him his own, and he has it again
// when he comes back to the job that he had: `lue` is his record as it was read.
void takeEmploi(F_RENSSAL& fiche, const F_RENSSAL& lue, const QString& emploi);
// The function gives him its title and its job in the same way.
void takeFonction(F_RENSSAL& fiche, const F_RENSSAL& lue, const QString& fonction);

// The establishment's agreement when it exists, else the company's first; empty without any.
QString conventionParDefaut(FileOwner& owner, const F_ETA* etablissement);
// On a move, before his code changes: what he has as everybody in his establishment follows, and
// what is his own stays. So a move that is taken back takes it all back.
void followEtablissement(F_RENSSAL& fiche, const F_ETA& nouveau);
QString siretDe(const F_ETA& etablissement);

} // namespace ravo
