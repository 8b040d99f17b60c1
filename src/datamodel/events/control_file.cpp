// The user's work file of the event controls.
#include "datamodel/events/control_file.h"

#include "database/own-format/own_files.h"
#include "platform/paths.h"
#include "runtime/handle_pool.h"
#include "runtime/program.h"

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
