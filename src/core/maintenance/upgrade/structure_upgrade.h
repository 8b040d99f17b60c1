// Brings a company that an older version of the program last opened up to this one: the layout of
// its files, then its data, version by version.
//
// It all happens on a copy, which takes the company's name once it is whole. The original stays
// beside it as a ".BAK" file. On a server it is one transaction.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

enum class ResultatMiseAJour {
    FichierFerme = 0,
    RienAFaire = 1, // but the layout, at most
    Faite = 3,
    // Newer than the program, half created, too old, stopped by the user, or a step failed. The
    // company is as it was.
    Refusee = 255,
};

// What turns the data of the version before into `version` (209 for "2.09"), in place of the
// program's own steps. It runs in the upgrade's transaction, on the open bases. A null step gives
// the program's back.
void registerUpgradeStep(int version, std::function<bool()> step);

// Only the data, in the caller's transaction: the open base has today's files, whose records still
// are what that version made them.
[[nodiscard]] bool VER_X_ConvertitDonnees(int version);

// "2.09  " gives 209; 0 when the text is no version.
int VER_X_NumeroVersion(const QString& version);

// From here on, whatever gives a base today's layout keeps what carrying its fields by name would
// lose.
void VER_X_PrepareFichiers();

// Acts on the open bases, and leaves no company object. What could not be carried, or why it
// failed, is in a text file beside the company, which the final message names.
ResultatMiseAJour VER_X_MiseAJourStructure();

} // namespace ravo
