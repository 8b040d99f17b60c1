// Companies as the program remembers them: lists of paths in the user's files, and their names.
#pragma once

#include <QStringList>

namespace ravo {

// The list kept in "UTIL/<nom>.<user>"; empty when there is none.
QStringList readCompanyPaths(const QString& nom);
// The list is a convenience: when it cannot be written, the user goes on without being bothered.
void writeCompanyPaths(const QString& nom, const QStringList& paths);

// The name that a company had when it was last open here, so that a list need not open every base.
// The name of its file until then.
QString lastKnownName(const QString& path);
void noteCompanyName(const QString& path, const QString& name);

} // namespace ravo
