// Picks the system account that stands for a user.
#pragma once

#include <QString>

#include <optional>

namespace ravo {

constexpr int EcranComptesSysteme = 4950;

struct SystemAccount {
    QString login;
    QString fullName;
};

std::optional<SystemAccount> chooseCompteSysteme();

} // namespace ravo
