// Takes over the users, passwords, rights and reports of another installation.
#pragma once

#include <QString>

namespace ravo {

constexpr int EcranImportConfiguration = 2051;

void ouvreImportConfiguration();

// Throws Error, naming the file, when something cannot be read or written. Users and passwords are
// then as they were.
void importeConfiguration(const QString& sourceFolder);

} // namespace ravo
