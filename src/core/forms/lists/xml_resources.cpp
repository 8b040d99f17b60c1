#include "core/forms/lists/xml_resources.h"

#include "core/platform/paths.h"

#include <QFileInfo>
#include <QStringList>

#include <algorithm>

namespace ravo {

QString xmlResource(const QString& name)
{
    const QStringList parts = QString(name).replace('\\', '/').split('/', Qt::SkipEmptyParts);
    if (!std::ranges::all_of(parts, isPlainFileName))
        return {};
    const QString relative = parts.join('/');
    for (const QString& path :
         {productPath("RSC/XML/" + relative), resolvePath("xml/" + relative, dataFolder())}) {
        if (QFileInfo(path).isFile())
            return path;
    }
    return {};
}

} // namespace ravo
