// The lines of an accounting document, with what hangs on each: the elements of its amount, its
// analytic breakdown and its employee selection. A line is known by its document's link,
// `ZR_EG_NoLien`, and by its rank, `ZR_EG_NoLigne`.
#pragma once

#include "database/record_file.h"
#include "datamodel/records/F_ANA.h"
#include "datamodel/records/F_ECR.h"
#include "datamodel/records/F_MOD.h"
#include "datamodel/records/F_SEL.h"

namespace ravo {

// The rank of a line that is being entered and has no place yet: the highest of the open company.
int rangEcritureProvisoire();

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

} // namespace ravo
