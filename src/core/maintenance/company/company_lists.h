// The three lists of the product folder: companies ("<name>.SOC"), user plans (".UBS") and standard
// plans (".SBS"). A company is known by the path of its file, so they only hold the entry ".000",
// which gives the folder where bases of that kind lie.
#pragma once

#include <QString>

namespace ravo {

struct TDescripteurBase;

QString nomListeSocietes();

// Leaves alone those that exist and have that entry.
[[nodiscard]] bool createCompanyLists();

// Each is empty when its list cannot be read.
QString cheminPlanStandard();
QString dossierPlansUtilisateur();

// Opens the standard plan as a second set. False, in silence, when the installation has none.
[[nodiscard]] bool openPlanStandard(TDescripteurBase& plan);

} // namespace ravo
