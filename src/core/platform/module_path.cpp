#include "core/platform/module_path.h"

#include "core/platform/paths.h"

#include <QFile>

namespace ravo {

QString& moduleFolder()
{
    static QString folder = programFolder();
    return folder;
}

QString modulePath(const QString& name)
{
    // Test programs lie beside the folder of the programs.
    const QString path = resolvePath(name, moduleFolder());
    return QFile::exists(path) ? path : resolvePath(name, moduleFolder() + "../bin/");
}

} // namespace ravo
