#include "core/platform/paths.h"

#include <QDir>
#include <QFileInfo>

#include <dlfcn.h>
#include <link.h>

namespace ravo {
namespace {

QString& productFolder()
{
    static QString folder;
    return folder;
}

QString spellingOnDisk(const QString& folder, const QString& name)
{
    if (QFileInfo::exists(folder + name))
        return name;
    const auto everything = QDir::AllEntries | QDir::Hidden | QDir::System;
    for (const QString& entry : QDir(folder.isEmpty() ? "." : folder).entryList(everything)) {
        if (entry.compare(name, Qt::CaseInsensitive) == 0)
            return entry;
    }
    return name;
}

// The loadable module that holds this code, else the program.
QString runningFile()
{
    Dl_info symbol;
    link_map* file = nullptr;
    dladdr1(reinterpret_cast<void*>(&runningFile), &symbol, reinterpret_cast<void**>(&file),
            RTLD_DL_LINKMAP);
    return file && *file->l_name ? QFile::decodeName(file->l_name) : "/proc/self/exe";
}

} // namespace

QString programFile()
{
    // Unlike Qt's own answer, this one needs no application object.
    static const QString file = QFileInfo(runningFile()).canonicalFilePath();
    return file;
}

QString programFolder()
{
    return withFinalSlash(QFileInfo(programFile()).path());
}

QString dataFolder()
{
    static const QString folder =
        withFinalSlash(QFileInfo(programFolder() + "../share/ravo").canonicalFilePath());
    return folder;
}

const QString& RepertoireDonnees()
{
    return productFolder();
}

void setProductFolder(const QString& folder)
{
    productFolder() = withFinalSlash(folder);
}

QString RepertoireCourant()
{
    return withFinalSlash(QDir::currentPath());
}

QString withFinalSlash(QString folder)
{
    if (!folder.isEmpty() && !folder.endsWith('/'))
        folder += '/';
    return folder;
}

QString resolvePath(const QString& name, const QString& base)
{
    QString path = QString(name).replace('\\', '/');
    if (!path.startsWith('/'))
        path.prepend(withFinalSlash(base));
    if (path.isEmpty() || QFileInfo::exists(path))
        return path;

    QString resolved = path.startsWith('/') ? "/" : "";
    for (const QString& component : path.split('/', Qt::SkipEmptyParts))
        resolved += spellingOnDisk(resolved, component) + '/';
    if (!path.endsWith('/'))
        resolved.chop(1);
    return resolved;
}

bool isPlainFileName(const QString& name)
{
    return !name.isEmpty() && name != "." && name != ".." && !name.contains('/') &&
           !name.contains('\\') && !name.contains(QChar(0));
}

} // namespace ravo
