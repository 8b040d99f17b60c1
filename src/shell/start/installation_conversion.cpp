#include "shell/start/installation_conversion.h"

#include "maintenance/installation/installation_upgrade.h"
#include "maintenance/upgrade/upgrade_journal.h"
#include "runtime/exceptions.h"
#include "runtime/system_record.h"

namespace ravo {

void convertitInstallation()
{
    constexpr int version = 1011;
    if (!CONV_ConvertitInstallation())
        ASMDIVER_ErreurFatale(nomFichierSysteme() +
                                  " : l'installation n'a pas pu être convertie. " +
                                  journalMiseAJour().lines().join(' '),
                              version);
}

} // namespace ravo
