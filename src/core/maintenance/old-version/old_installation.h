// An installation of the program's old version: where it is, and the companies that it keeps. Its
// folders are never written to. Names come from a system that ignored case.
#pragma once

#include "core/maintenance/old-version/own_format_company.h"

#include <functional>
#include <optional>
#include <vector>

namespace ravo {

enum class FormatAncien {
    Fichiers, // record files of the program's own format
    Bruts,    // the raw files that came before
};

struct SocieteAncienne {
    QString code; // what ends the names of its files, such as ".ABC"
    QString nom;
    QString dossier; // found under the installation, with its last separator
    QString prefixe; // what begins the names of its files; record files only
};

// The file or folder of that name, whatever its case; the name itself when there is none.
QString nomSansCasse(const QString& dossier, const QString& nom);

// Empty when the folder is no such installation.
std::vector<SocieteAncienne> societesAnciennes(const QString& installation, FormatAncien format);

// The next installation under a folder, after `connus` others. No link is followed. `continue_` is
// told each folder, and answers whether to go on.
std::optional<QString> findInstallation(const QString& depart, FormatAncien format, int connus,
                                        const std::function<bool(const QString&)>& continue_);

} // namespace ravo
