#include "core/maintenance/conversion/company_files.h"

#include "core/database/engine/engine_database.h"
#include "core/platform/staged_file.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/texts.h"

#include <QDir>
#include <QDirIterator>
#include <QScopeGuard>

#include <unistd.h>

namespace ravo {

namespace {

const QString companyFolder = ".SOCIETE", duplicatesFolder = ".DUPLICATA", declarations = ".DAS";

std::optional<QString> failure(const QString& path)
{
    return programText(u"CNVECR").arg(path) + ' ' + fileErrorText();
}

// The text files of a conversion are no part of the company.
std::optional<QString> copyFolder(const QString& from, const QString& to)
{
    const QDir source(from), target(to);
    if (!source.exists())
        return std::nullopt;
    if (!QDir().mkpath(to))
        return failure(to);
    for (const QFileInfo& entry :
         source.entryInfoList(QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot)) {
        const QString copy = target.filePath(entry.fileName());
        if (entry.isDir()) {
            const auto failed =
                entry.suffix() == "CONVSQL" ? std::nullopt : copyFolder(entry.filePath(), copy);
            if (failed)
                return failed;
        } else if (!VARINST_CopieFichier(entry.filePath(), copy)) {
            return failure(copy);
        }
    }
    return std::nullopt;
}

// A second name for the same file, or a copy where the disk has none.
bool keepUnder(const QString& path, const QString& name)
{
    return ::link(QFile::encodeName(path).constData(), QFile::encodeName(name).constData()) == 0 ||
           VARINST_CopieFichier(path, name);
}

} // namespace

QString cheminTravail(const QString& path)
{
    const QFileInfo file(path);
    return file.dir().filePath("TRAVAIL_" + file.fileName());
}

std::optional<QString> replaceSociete(const QString& connection, const QString& path,
                                      QStringList& restes)
{
    const QString former = cheminTravail(path);
    const QString stem = withoutExtension(path), formerStem = withoutExtension(former);
    if (const auto failed = copyFolder(stem + companyFolder, formerStem + companyFolder))
        return failed;
    if (QFile::exists(stem + declarations) &&
        !VARINST_CopieFichier(stem + declarations, formerStem + declarations))
        return failure(formerStem + declarations);
    if (!keepUnder(path, former))
        return failure(former);
    if (!RenameF(connection, path, true)) {
        const auto failed = failure(path);
        EngineDatabase::remove(former);
        return failed;
    }
    restes << former;
    // The new company has them on the server.
    if (QDir(stem + duplicatesFolder).exists()) {
        const bool moved = QDir().rename(stem + duplicatesFolder, formerStem + duplicatesFolder);
        restes << (moved ? formerStem : stem) + duplicatesFolder;
    }
    restes << formerStem + companyFolder;
    if (QFile::exists(formerStem + declarations))
        restes << formerStem + declarations;
    return std::nullopt;
}

// What an earlier company of that name leaves goes last, once the new one has the name: until then
// it may still be somebody's.
std::optional<QString> addSociete(const QString& connection, const QString& source,
                                  const QString& path)
{
    const QString from = withoutExtension(source), to = withoutExtension(path);
    const QString folder = to + companyFolder, aside = folder + ".new";
    const QString declared = to + declarations, declaredAside = declared + ".new";
    const auto clean = qScopeGuard([&] {
        QDir(aside).removeRecursively();
        QFile::remove(declaredAside);
    });
    if (QDir(aside).exists() && !QDir(aside).removeRecursively())
        return failure(aside);
    if (const auto failed = copyFolder(from + companyFolder, aside))
        return failed;
    if (QFile::exists(from + declarations) &&
        !VARINST_CopieFichier(from + declarations, declaredAside))
        return failure(declaredAside);
    if (EngineDatabase::rename(connection, path) != 0)
        return programText(u"CNVUTI").arg(path);

    for (const QString& former : {folder, to + duplicatesFolder}) {
        if (QDir(former).exists() && !QDir(former).removeRecursively())
            return failure(former);
    }
    EngineDatabase::remove(declared);
    if (QDir(aside).exists() && !QDir().rename(aside, folder))
        return failure(folder);
    if (QFile::exists(declaredAside) && !RenameF(declaredAside, declared, true))
        return failure(declared);
    return std::nullopt;
}

} // namespace ravo
