// A report on the records of one file, described by a few procedures instead of a class of its own.
// Its mask has a heading, block 1, and a block 2 for each record.
#pragma once

#include "core/report-objects/report.h"
#include "toolkit/screens/lists/generic_list.h"

namespace ravo {

struct TContexteEditionGenerique {
    int ecran = 0;
    int index = 1;
    JeuModes modes = {0, 1};

    // Adds the screen's files to the report, binds its values, chooses the mask and names the file.
    std::function<RecordFile(TObjetEdition&)> ouvre;
    FiltreFiche filtre = {};
    std::function<void(TObjetEdition&, EvenementGenerique)> evenement = {};
};

// Runs modally, and answers as OuvreEcran does.
int LISTE_ExecuteListeGenerique(const TContexteEditionGenerique& description);

} // namespace ravo
