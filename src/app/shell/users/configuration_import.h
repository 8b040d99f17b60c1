// Takes over the users, passwords, rights and reports of another installation.
#pragma once

#include <QString>

#include <functional>

namespace ravo {

using FileListener = std::function<void(const QString& name)>;

constexpr int EcranImportConfiguration = 2051;

void openImportConfiguration();

// Throws Error, naming the file, when something cannot be read or written. Users and passwords are
// then as they were.
void importeConfiguration(
    const QString& sourceFolder, const FileListener& copying = [](const QString&) {});

} // namespace ravo
