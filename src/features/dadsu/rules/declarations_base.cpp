#include "features/dadsu/rules/declarations_base.h"

#include "core/database/sql/server/dialect.h"
#include "core/database/sql/server/installation.h"
#include "features/dadsu/rules/records/dictionary.h"

#include <QFileInfo>

namespace ravo {

QString CheminBaseDAS(const QString& cheminSociete)
{
    const QFileInfo company(cheminSociete);
    return company.isFile() ? company.path() + '/' + company.completeBaseName() + ".DAS"
                            : QString();
}

BaseDADSU::BaseDADSU(const QString& cheminSociete)
{
    const QString path = CheminBaseDAS(cheminSociete);
    if (path.isEmpty())
        return;
    const auto server = serverOfCompany(cheminSociete);
    const QString schema = "dadsu";
    if (server && !SqlDialect::of(*server)->schemaChoice(schema).isEmpty())
        base_.emplace(path, dadsuDictionary(), *server, schema);
    else
        base_.emplace(path, dadsuDictionary());
}

} // namespace ravo
