// A screen that prints the records of one file, described by a few procedures instead of a class
// of its own. Its mask has a heading, block 1, and a block 2 for each record.
#pragma once

#include "toolkit/launcher/print_context.h"
#include "toolkit/screens/lists/generic_list.h"

namespace ravo {

struct TContexteEditionGenerique {
    int ecran = 0;
    int index = 1;
    JeuModes modes = {0, 1};

    // Adds the screen's files to the context, binds its values, and names the file and the mask.
    std::function<ParametresEdition(ContexteImpression&)> ouvre;
    FiltreFiche filtre = {};
    std::function<void(ContexteImpression&, EvenementGenerique)> evenement = {};
};

// Runs modally, and answers as OuvreEcran does.
int LISTE_ExecuteListeGenerique(const TContexteEditionGenerique& description);

} // namespace ravo
