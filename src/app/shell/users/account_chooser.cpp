#include "app/shell/users/account_chooser.h"

#include "core/forms/lists/list_descriptor.h"
#include "core/platform/desktop.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/open_screen.h"

#include <pwd.h>

namespace ravo {
namespace {

constexpr int groupe = 200;
constexpr int commandeChoisir = 1;

// The accounts outside these bounds belong to services.
constexpr uid_t firstPerson = 1000;
constexpr uid_t nobody = 65534;

std::vector<SystemAccount> peopleAccounts()
{
    const QString own = systemAccount();
    std::vector<SystemAccount> accounts;
    setpwent();
    while (const passwd* entry = getpwent()) {
        const QString login = QString::fromLocal8Bit(entry->pw_name);
        if (login == own || (entry->pw_uid >= firstPerson && entry->pw_uid != nobody))
            accounts.push_back({login, QString::fromLocal8Bit(entry->pw_gecos).section(',', 0, 0)});
    }
    endpwent();
    std::ranges::sort(accounts, {}, &SystemAccount::login);
    return accounts;
}

class ContexteComptes : public ContexteEcran {
public:
    SystemAccount current;

    ContexteComptes()
    {
        bind(groupe, 1, current.login);
        bind(groupe, 2, current.fullName);
    }

    void init() override
    {
        MemoryRows::declare(*this, 1, accounts_,
                            [this](const SystemAccount& row) { current = row; });
    }

private:
    const std::vector<SystemAccount> accounts_ = peopleAccounts();
};

} // namespace

std::optional<SystemAccount> chooseCompteSysteme()
{
    const auto contexte = std::make_shared<ContexteComptes>();
    if (OuvreEcran(EcranComptesSysteme, contexte) != commandeChoisir ||
        contexte->current.login.isEmpty())
        return std::nullopt;
    return contexte->current;
}

} // namespace ravo
