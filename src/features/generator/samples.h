// The documents and the selections with which the report generator starts.
#pragma once

#include "features/generator/list_template.h"

namespace ravo {

// Name, hiring date, gross, net and what parts them.
ListeGA listeBrutEtNet();

// Once in each installation, when its catalogue is still empty. What cannot be written is left out.
void installExemplesGA();

} // namespace ravo
