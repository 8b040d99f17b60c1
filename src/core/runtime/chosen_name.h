// What the user typed in a dialog that saves a file, with the extension that it lacks.
#pragma once

#include <QString>

#include <optional>

namespace ravo {

// "Paie 02.2026" and "Martin S.A." have none.
bool hasExtension(const QString& path);

// The extension has its dot. The dialog could not warn about a file of the longer name: nothing
// when there is one, and the user keeps it.
std::optional<QString> completedName(const QString& path, const QString& extension);

} // namespace ravo
