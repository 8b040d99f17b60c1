// An answer to a question with choices is the number of one, which constants go on taking.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_CHOIX.h"
#include "core/datamodel/records/F_REPONSE.h"

#include <QStringList>

#include <vector>

namespace ravo {

struct ChoixGardes {
    QStringList matricules; // of those who gave them; a blank one stands for the company
    std::vector<F_CHOIX> choix;

    // "1 Train, 3 Vélo"
    QString textes() const;
};

// Before the choices of a question become `apres`, which may have them in any order: whoever
// changes them, one that somebody gave keeps its number. It comes back there when it is gone or has
// another number, and what had taken its place goes to a free one. Its text may change.
ChoixGardes gardeChoixDonnes(const File<F_REPONSE>& reponses, const std::vector<F_CHOIX>& avant,
                             std::vector<F_CHOIX>& apres);

} // namespace ravo
