// Where the duplicates of payslips are kept: one for each employee and closing number, as a file
// beside the company or as a row on its server.
//
// The duplicate of a printed payslip is stored at once under the number that its closing will take.
// A closing then has nothing to rename, and cannot be left half done.
#pragma once

#include "core/database/sql/blob_files.h"

namespace ravo {

struct F_RENSSAL;

int numeroDuplicataEnAttente(const F_RENSSAL& fiche);

QString cheminDuplicata(int salarie, int cloture);
BlobRow ligneDuplicata(int salarie, int cloture);

// Both belong to the caller's transaction: a file goes only once that is committed. A duplicate
// that does not exist is no failure.

// `precedente` is the closing that this one replaces in the history; 0 for none. The duplicate of
// this one then holds the payslips of both.
[[nodiscard]] bool ClasseDuplicataCloture(int salarie, int cloture, int precedente);
[[nodiscard]] bool SupprimeDuplicataCloture(int salarie, int cloture);

} // namespace ravo
