#include "core/runtime/file_names.h"

#include "core/platform/paths.h"

#include <QDir>

namespace ravo {
namespace {

qsizetype nameStart(const QString& path)
{
    return std::max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1;
}

QString folderBeside(const QString& database, const char* extension)
{
    if (database.isEmpty())
        return {};
    const QString folder = productPath(withoutExtension(database) + extension);
    QDir().mkdir(folder);
    return withFinalSlash(folder);
}

} // namespace

PathParts DOS_DecoupeChemin(const QString& path)
{
    return {path.left(nameStart(path)), fileNameOf(path).section('.', 0, 0),
            path.mid(withoutExtension(path).size())};
}

QString fileNameOf(const QString& path)
{
    return path.mid(nameStart(path));
}

QString withoutExtension(const QString& path)
{
    const qsizetype point = path.lastIndexOf('.');
    return point < nameStart(path) ? path : path.left(point);
}

QString DOS_OteBlancsNom(const QString& path)
{
    return path.left(nameStart(path)) + fileNameOf(path).remove(' ');
}

QStringList DOS_ChercheFichiers(const QString& pattern)
{
    const QDir folder(productPath(DOS_DecoupeChemin(pattern).folder));
    QStringList found =
        folder.entryList({fileNameOf(pattern)}, QDir::Files, QDir::Name | QDir::IgnoreCase);
    for (QString& name : found)
        name = folder.filePath(name);
    return found;
}

QString companyFolderOf(const QString& database)
{
    return folderBeside(database, ".SOCIETE");
}

QString duplicatesFolderOf(const QString& database)
{
    return folderBeside(database, ".DUPLICATA");
}

} // namespace ravo
