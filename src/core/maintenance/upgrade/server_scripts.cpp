#include "core/maintenance/upgrade/server_scripts.h"

#include "core/database/company/bases.h"
#include "core/database/sql/scripts.h"
#include "core/database/sql/sql_database.h"
#include "core/database/transaction.h"
#include "core/maintenance/upgrade/upgrade_journal.h"
#include "core/runtime/program.h"

namespace ravo {
namespace {

constexpr int premiereVersion = 189;

bool estPreparee(int version)
{
    return version == 197 || version == 200;
}

bool execute(const QString& modele, int version)
{
    const QString name = modele.arg(version);
    return EXEC_ScriptSQL(name, {currentUserCode(), name}) ||
           journalMiseAJour().echoue("Script " + name + " : " +
                                     sqlDatabase(GSOC_ConnexionADO())->lastRefusal());
}

} // namespace

bool ScriptsServeur::avant() const
{
    return !GSOC_ModeSQL() || version_ < premiereVersion ||
           (execute("MAJPaieSQL%1.SQL", version_) &&
            (!estPreparee(version_) || execute("%1/MAJPrepare%1.SQL", version_)));
}

bool ScriptsServeur::apres() const
{
    return !GSOC_ModeSQL() || !estPreparee(version_) ||
           (execute("%1/MAJUnPrepare%1.SQL", version_) &&
            execute("MAJPaieSQL%1After.SQL", version_));
}

void noteErreurServeur()
{
    if (GSOC_ModeSQL())
        static_cast<void>(EXEC_ScriptSQL("MAJErreur.SQL", {currentUserCode()}));
}

} // namespace ravo
