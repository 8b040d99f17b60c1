#include "core/maintenance/company/plan_package.h"

#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/company/company_lists.h"
#include "core/platform/archives.h"
#include "core/platform/paths.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/texts.h"

#include <QDir>
#include <QTemporaryDir>

namespace ravo {
namespace {

constexpr int libelleNom = 29;

} // namespace

QString nomDuPaquet()
{
    return LibelleCodeC(libelleNom).replace('#', 'P');
}

void writePaquet(const QString& path)
{
    const QDir folder(DOS_DecoupeChemin(cheminPlanStandard()).folder);
    ArchiveFiles files;
    for (const QString& name : folder.entryList({"*.SPP", "*.PDF"}, QDir::Files)) {
        QFile file(folder.filePath(name));
        if (!file.open(QIODevice::ReadOnly))
            throw Error("Impossible de lire " + file.fileName() + ". " + file.errorString());
        files[name] = file.readAll();
    }
    if (files.isEmpty() || !writeArchive(path, files))
        throw Error("Impossible d'écrire " + path + '.');
}

InstallationPaquet installPaquet(const QString& path)
{
    // On the same disk as the plans, which are then renamed.
    const QDir folder(DOS_DecoupeChemin(cheminPlanStandard()).folder);
    const QTemporaryDir aside(folder.filePath("paquet-XXXXXX"));
    if (!aside.isValid() || !extractArchive(path, aside.path()))
        return InstallationPaquet::Refusee;
    const QDir files(aside.path());
    const QStringList plans = files.entryList({"*.SPP"}, QDir::Files);
    const bool sound = std::ranges::all_of(
        plans, [&](const QString& name) { return isUsablePlan(files.filePath(name)); });
    if (plans.isEmpty() || !sound)
        return InstallationPaquet::Refusee;
    for (const QString& name : plans) {
        if (!swapPlan(files.filePath(name), folder.filePath(name.toUpper())))
            return InstallationPaquet::Refusee;
    }
    bool complete = keepPlanInstalle();
    for (const QString& name : files.entryList({"*.PDF"}, QDir::Files))
        complete &= RenameF(files.filePath(name), folder.filePath(name), true);
    return complete ? InstallationPaquet::Faite : InstallationPaquet::SansDocuments;
}

} // namespace ravo
