// The parameters of the annual declarations: the single record of F_DAS0, made on its first use.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_DAS0.h"

namespace ravo {

// Both leave the record in the file's buffer, and answer false when the company refuses it.
[[nodiscard]] bool ChargeParametresDAS(const File<F_DAS0>& parametres);
[[nodiscard]] bool DAS0_CreeEnregistrementDefaut(const File<F_DAS0>& parametres);

} // namespace ravo
