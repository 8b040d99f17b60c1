// Where things are, and the one resolver of file names. Folders end with "/".
#pragma once

#include <QString>

namespace ravo {

// The running program, and its folder.
QString programFile();
QString programFolder();

// The text sources that ship with the program: the repository's data/ folder.
QString dataFolder();

// The product folder, which holds "RVO.SYS"; empty until it is found.
const QString& RepertoireDonnees();
void setProductFolder(const QString& folder);

QString RepertoireCourant();
QString withFinalSlash(QString folder);

// Names in our files and texts use "\" and any case. This turns "\" into "/" and gives each
// component the spelling that it has on disk; components that do not exist stay as written.
// A relative name is taken under `base`, or left relative when `base` is empty.
QString resolvePath(const QString& name, const QString& base = {});

// resolvePath() under the product folder. The file routines and the handle pool call it.
inline QString productPath(const QString& name)
{
    return resolvePath(name, RepertoireDonnees());
}

// Whether outside text can be used as one file name without reaching another folder.
bool isPlainFileName(const QString& name);

} // namespace ravo
