// The screens that take a company from an installation of the program's old version.
#pragma once

#include "core/maintenance/old-version/old_import.h"

#include <optional>

namespace ravo {

struct RepriseChoisie {
    SocieteAncienne societe;
    FormatAncien format;
    QString path; // of the company to make
};

// Asks for the installation, the company, its password if it has one, and the new file.
std::optional<RepriseChoisie> MOULV3_ChoisitSocieteAncienne(FormatAncien format);

} // namespace ravo
