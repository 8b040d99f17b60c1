#include "features/dadsu/rules/work_base.h"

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
    if (!path.isEmpty())
        base_.emplace(path, dadsuDictionary());
}

} // namespace ravo
