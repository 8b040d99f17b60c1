// Brings the data of a company that an older version of the program last opened up to this one.
// The layout of its files has been upgraded before: see GSOC_MetAJourBases.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

enum class ResultatMiseAJour {
    FichierFerme = 0,
    RienAFaire = 1,
    Faite = 3,
    // Newer than the program, half created, in need of a step that the program does not have, or a
    // step failed. The company is as it was.
    Refusee = 255,
};

// What turns the data of the version before into `version` (209 for "2.09"). It runs in the
// upgrade's transaction, on the open bases. A null step withdraws it.
void registerUpgradeStep(int version, std::function<bool()> step);

// "2.09  " gives 209; 0 when the text is no version.
int VER_X_NumeroVersion(const QString& version);

// Acts on the open bases, with or without a company object.
ResultatMiseAJour VER_X_MiseAJourStructure();

} // namespace ravo
