#include "datamodel/helpers/failure_reports.h"

#include "database/company/bases.h"
#include "database/database.h"
#include "runtime/interaction.h"

namespace ravo {

void reportFailure(const TDescripteurBase* bases, Echec echec, const QString& detail)
{
    const auto show = [echec, detail] { MERREUR(int(echec), detail); };
    Database* base = databaseOf(bases);
    if (base && base->inTransaction())
        base->afterTransaction(show);
    else
        show();
}

} // namespace ravo
