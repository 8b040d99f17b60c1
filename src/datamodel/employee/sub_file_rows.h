// Gives an employee the blank rows that his sub-files lack, so that they match the counts of his
// personnel record. Each routine is one transaction; rows are numbered from 1.
#pragma once

#include "database/record_file.h"
#include "datamodel/records/F_ENF.h"
#include "datamodel/records/F_MUL.h"
#include "datamodel/records/F_PER.h"

namespace ravo {

// At most 5 other employers, 10 children and 5 licences.
[[nodiscard]] bool UTILGA_CompleteMutuelles(const File<F_MUL>& file, const QString& matricule,
                                            int held, int wanted);
[[nodiscard]] bool UTILGA_CompleteEnfants(const File<F_ENF>& file, const QString& matricule,
                                          const QString& nom, int wanted, int held);
[[nodiscard]] bool UTILGA_CompletePermis(const File<F_PER>& file, const QString& matricule,
                                         int held, int wanted);

} // namespace ravo
