#include "core/session/company_paths.h"

#include "core/database/own-format/own_files.h"
#include "core/platform/settings.h"
#include "core/runtime/program.h"
#include "core/session/records/BASEOPEN.h"

#include <QFileInfo>
#include <QUrl>

namespace ravo {
namespace {

constexpr int spareCapacity = 10;

QString fileOf(const QString& nom)
{
    return "UTIL/" + nom + '.' + userFileTag();
}

QString nameSetting(const QString& path)
{
    return "Societes/" + QUrl::toPercentEncoding(path);
}

} // namespace

QStringList readCompanyPaths(const QString& nom)
{
    const File<BASEOPEN> file;
    QStringList paths;
    if (!opened(SOUVRIR(file, fileOf(nom))))
        return paths;
    for (const BASEOPEN& entry : records(file, 0)) {
        if (!entry.BO_Chemin.isEmpty())
            paths << QString::fromUtf8(QByteArrayView(entry.BO_Chemin.bytes()));
    }
    return paths;
}

void writeCompanyPaths(const QString& nom, const QStringList& paths)
{
    const File<BASEOPEN> file;
    const int capacity = int(paths.size()) + spareCapacity;
    if (!opened(SCREERFICHIER(BASEOPEN::table(), fileOf(nom), capacity)) ||
        !opened(SOUVRIR(file, fileOf(nom))))
        return;
    for (const QString& path : paths) {
        file->BO_Chemin.assignBytes(path.toStdString());
        if (!written(SCREER(file)))
            return;
    }
}

QString lastKnownName(const QString& path)
{
    const QString name = userSettings().value(nameSetting(path)).toString();
    return name.isEmpty() ? QFileInfo(path).completeBaseName() : name;
}

void noteCompanyName(const QString& path, const QString& name)
{
    userSettings().setValue(nameSetting(path), name.trimmed());
}

} // namespace ravo
