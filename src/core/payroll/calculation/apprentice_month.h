// With an apprentice, a small company owes no apprenticeship tax in a month whose wages stay within
// six minimum wages (L6241-1). Only all the payslips together tell.
#pragma once

#include "core/datamodel/records/F_SAL.h"

#include <vector>

namespace ravo {

class FileOwner;

// Notes in the establishments whether the open month owes the tax: whoever is still to be
// calculated counts for the pay of his contract. After a change, answers whose calculated payslips
// say otherwise.
std::vector<F_SAL> accordeTaxeDApprentissage(const FileOwner& owner);

// Names those of them that stay as they are; nothing for nobody.
QString remarqueSurLaTaxe(const std::vector<F_SAL>& restants);

} // namespace ravo
