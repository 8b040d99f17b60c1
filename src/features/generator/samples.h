// The documents and the selections with which the report generator starts.
#pragma once

#include "core/session/records/FETATS.h"
#include "features/generator/list_template.h"

#include <optional>

namespace ravo {

// Name, hiring date, gross, net and what parts them.
ListeGA listeBrutEtNet();

// The list of everybody's leave, which a menu prints. It is made when the catalogue has none of
// that title, so whoever changed it has his own.
std::optional<FETATS> soldesDeConges();

// Once in each installation, when its catalogue is still empty. What cannot be written is left out.
void installExemplesGA();

} // namespace ravo
