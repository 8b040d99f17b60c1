// Takes pages that are already made to the preview, the printer or a file.
#pragma once

#include "core/printing/output/spool_file.h"

namespace ravo {

// Without `apercu` the user chooses where. It returns once any preview is closed, and answers
// whether all the pages came out on paper or as a PDF. `mention` is stamped on each payslip, and
// `sujet` says in the name of the file of when they are, unless they are this month's.
bool produceDocument(SpoolFile spool, bool apercu, const QString& mention = {},
                     const QString& sujet = {});

// Shows a saved print or a duplicate; with no name, the user picks the file.
void TQNViewerSPO(QString fichier = {});

} // namespace ravo
