#include "app/shell/start/installation_conversion.h"

#include "core/maintenance/installation/installation_upgrade.h"
#include "core/maintenance/upgrade/upgrade_journal.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/system_record.h"

namespace ravo {

void convertInstallation()
{
    constexpr int version = 1011;
    if (!CONV_ConvertitInstallation())
        ASMDIVER_ErreurFatale(nomFichierSysteme() +
                                  " : l'installation n'a pas pu être convertie. " +
                                  journalMiseAJour().lines().join(' '),
                              version);
}

} // namespace ravo
