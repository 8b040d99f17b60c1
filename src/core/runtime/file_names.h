// Taking file names apart, and searching folders. Both "/" and "\" separate folders.
#pragma once

#include <QStringList>

namespace ravo {

struct PathParts {
    QString folder;    // with its final separator
    QString name;      // up to the first "."
    QString extension; // from the last ".", which it includes
};
PathParts DOS_DecoupeChemin(const QString& path);

QString fileNameOf(const QString& path);
QString withoutExtension(const QString& path);

// Removes the blanks of the file name, not those of its folder.
QString DOS_OteBlancsNom(const QString& path);

// The paths of the files that match a pattern such as "UTIL\*.CFD", whatever their case, sorted.
QStringList DOS_ChercheFichiers(const QString& pattern);

// The folders beside a company's database: "DEMO.RVB" has "DEMO.SOCIETE/" and "DEMO.DUPLICATA/".
// Each is created when missing; both are empty when `database` is.
QString companyFolderOf(const QString& database);
QString duplicatesFolderOf(const QString& database);

} // namespace ravo
