// Accounting documents and their lines, with what hangs on each line: the elements of its amount,
// its analytic breakdown and its employee selection. A line is known by its document's link,
// `ZR_EG_NoLien`, and by its rank, `ZR_EG_NoLigne`.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_ANA.h"
#include "core/datamodel/records/F_ECR.h"
#include "core/datamodel/records/F_ENT.h"
#include "core/datamodel/records/F_JNL.h"
#include "core/datamodel/records/F_MOD.h"
#include "core/datamodel/records/F_SEL.h"

#include <optional>

namespace ravo {

// Bits of ZR_CG_Caracteristique; an account has one of them at most.
constexpr Byte CompteCollectif = 0x80;   // its entries name an auxiliary account
constexpr Byte CompteAAnalytique = 0x40; // they are broken down over analytic accounts

// The rank of a line that is being entered and has no place yet: the highest of the open company.
int rangEcritureProvisoire();

// Reads that very line.
bool UTILGA_ExisteEcriture(const File<F_ECR>& ecritures, int type, int lien, int rang);
// Reads the last line of a document.
bool UTILGA_DerniereEcritureJournal(const File<F_ECR>& ecritures, int type, int lien);

// Give another rank to the records of a line, or with 0 delete them. The analytic ones also take
// the line's date, account, side, reference and label. On false the caller rolls back.
[[nodiscard]] bool UTILGA_RenumeroteLignes(const File<F_MOD>& montants, const F_ECR& ecriture,
                                           int rang);
[[nodiscard]] bool UTILGA_RenumeroteAnalytique(const File<F_ANA>& analytiques,
                                               const F_ECR& ecriture, int rang);

// Puts the provisional line of the document in the buffer at this rank, and the lines from there on
// one rank further, all or nothing. The file is left on that line. Without a provisional line
// there is nothing to do.
[[nodiscard]] bool UTILGA_DeplaceEcriture(const File<F_ECR>& ecritures, const File<F_MOD>& montants,
                                          const File<F_ANA>& analytiques,
                                          const File<F_SEL>& selections, int rang);

// Deletes the line in the buffer with what hangs on it, or with `avecLigne` off only the latter. On
// false the caller rolls back.
[[nodiscard]] bool UTILGA_SupprimeEcriture(const File<F_ECR>& ecritures,
                                           const File<F_MOD>& montants,
                                           const File<F_ANA>& analytiques,
                                           const File<F_SEL>& selections, bool avecLigne = true);

// Deletes the lines of a document. On false the caller rolls back.
[[nodiscard]] bool ECR_SupprimeLignes(const F_ENT& piece, const File<F_ECR>& ecritures,
                                      const File<F_MOD>& montants, const File<F_ANA>& analytiques,
                                      const File<F_SEL>& selections);
// Deletes the document in the buffer with all its lines. On false the caller rolls back.
[[nodiscard]] bool ECR_SupprimePiece(const File<F_ENT>& pieces, const File<F_ECR>& ecritures,
                                     const File<F_MOD>& montants, const File<F_ANA>& analytiques,
                                     const File<F_SEL>& selections);

// The next folio of a journal. Nothing when there is no such journal or it can't be written.
std::optional<int> ECR_DonneNumeroFolioSuivant(const File<F_JNL>& journaux, const QString& code);
// Its folios start again at 1.
[[nodiscard]] bool ECR_RazNumeroFolio(const File<F_JNL>& journaux, const QString& code);

} // namespace ravo
