#include "core/datamodel/helpers/failure_reports.h"

#include "core/database/company/bases.h"
#include "core/database/database.h"
#include "core/database/read_guard.h"
#include "core/runtime/interaction.h"

namespace ravo {

namespace {

void outsideTransaction(const TDescripteurBase* bases, const std::function<void()>& show)
{
    Database* base = databaseOf(bases);
    if (base && base->inTransaction())
        base->afterTransaction(show);
    else
        show();
}

} // namespace

void reportFailure(const TDescripteurBase* bases, Echec echec, const QString& detail)
{
    if (!ReadGuard::hasTold())
        outsideTransaction(bases, [echec, detail] { MERREUR(int(echec), detail); });
}

void reportRefusal(const QString& text)
{
    outsideTransaction(nullptr, [text] { MAIN_AfficheBoite(Boite::Information, text); });
}

} // namespace ravo
