// What an employee is for the funds of the building trade.
#pragma once

#include "core/runtime/stored_types.h"

#include <optional>

namespace ravo {

struct F_RENSSAL;

// FP_InfosBTP_.CategorieProf, as choice list 1706 names them.
namespace CategorieBTP {
enum : Byte { SelonSaFiche, ETAM, Cadre, Apprenti, Ouvrier };
} // namespace CategorieBTP

// The one that was chosen, else what his contract, his status and his PCS code make him. Nothing
// when none of them tells a worker from an employee.
std::optional<Byte> categorieBTP(const F_RENSSAL& fiche);

// What a history kept as his category, of before the present one of `fiche`: until another was
// chosen, nobody had said that he was anything but a worker.
Byte ancienneCategorieBTP(Byte gardee, const F_RENSSAL& fiche);

// One bit for each complementary pension fund of choice list 1708. Everybody has that of his
// category, until others are ticked.
Byte retraitesBTP(const F_RENSSAL& fiche);

} // namespace ravo
