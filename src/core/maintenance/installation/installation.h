// Makes a product folder, or renews the program's files in one. Users, rights, printers,
// companies and changed requests that are already there are left alone.
#pragma once

#include "core/database/sql/server/connection_string.h"
#include "core/session/installation_settings.h"

#include <QString>

#include <functional>

namespace ravo {

struct Installation {
    QString folder;
    // Asked only when the folder has no users file yet, nor his password.
    std::function<QString()> administratorPassword;
    // Called once the folder can hold companies, before it becomes an SQL installation.
    std::function<void()> addCompanies = [] {};
    // Makes an SQL installation: new companies are created on this server.
    std::optional<TStringConnection> server = {};
    // Which assistant greets new users; what was chosen before stays when nothing is given.
    std::optional<AssistantAccueil> assistant = {};
    // Whether there is a home page, with widgets.
    std::optional<bool> portail = {};
    // Told what the administrator should know of a renewal.
    std::function<void(const QString&)> notice = [](const QString&) {};
};

// The folder becomes the product folder of this process. Throws Error, saying what failed.
void install(const Installation& installation);

} // namespace ravo
