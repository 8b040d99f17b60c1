#include "core/platform/module_path.h"

#include "core/platform/paths.h"

#include <QFile>

namespace ravo {

QString modulePath(const QString& name)
{
    // Test programs lie beside the folder of the programs.
    const QString path = resolvePath(name, programFolder());
    return QFile::exists(path) ? path : resolvePath(name, programFolder() + "../bin/");
}

} // namespace ravo
