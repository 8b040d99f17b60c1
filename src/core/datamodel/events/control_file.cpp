// The user's work file of the event controls.
#include "core/datamodel/events/control_file.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/paths.h"
#include "core/runtime/handle_pool.h"
#include "core/runtime/program.h"

namespace ravo {

FichierControle::FichierControle()
{
    constexpr int capacity = 11840;

    const QString temporaire = RepertoireTemporaire();
    name_ = withFinalSlash(temporaire.isEmpty() ? "UTIL" : temporaire) + "GHR." + userFileTag();
    if (opened(SCREERFICHIER(F_GHRCTRL::table(), name_, capacity)))
        SOUVRIRREPARER(file_, name_, true);
}

FichierControle::~FichierControle()
{
    SFERMER(file_);
    DISQUE_Detruit(name_);
}

} // namespace ravo
