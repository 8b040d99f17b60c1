#include "core/workstation/user_session.h"

#include "core/database/audit/audit_trail.h"
#include "core/forms/user_settings.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/rights_files.h"
#include "core/session/users.h"
#include "core/workstation/generator_files.h"

namespace ravo {
namespace {

constexpr int alreadyConnected = 1;
constexpr int errorNoRights = 52;
constexpr int errorNoAuditTrail = 54;
constexpr int questionFreeConnection = 860;

Verdict OPUT_AnalyseCodeUtilisateur(const F_INSTANCE& session, const F_INSTANCE& held)
{
    if (held.IN_Utilisateur == session.IN_Utilisateur)
        throw EQNInstanceUser("Analyse_CodeUtilisateur", alreadyConnected);
    return Verdict::Compatible;
}

// No program runs under that code, so any entry of his was left by one that was killed.
bool freeAbandonedEntries(const QString& code)
{
    return !usersWithEntries(fichierTraitements()).contains(code) ||
           (MAIN_AfficheMessage(Boite::Question, questionFreeConnection) == Reponse::Oui &&
            PRCI_RetireUtilisateur(code));
}

bool takeIdentity(const F_USER& user)
{
    const QString code = user.US_Code;
    if (!UFILED_ChargeDroitsUtilisateur(code)) {
        MERREUR(errorNoRights);
        return false;
    }
    const bool audited = user.US_Code.isBlank() ? SUIVI_Demande() : user.US_Suivi != 0;
    if (audited && !SUIVI_OuvreSuivi()) {
        MERREUR(errorNoAuditTrail, nomFichierSuivi());
        return false;
    }
    SUIVI_FixeMasque(0, toutesClassesSuivi);
    setCurrentUserCode(code);
    return true;
}

} // namespace

std::unique_ptr<UserSession> UserSession::open(const F_USER& user)
{
    const QString code = user.US_Code;
    Presence presence({}, code);
    if (presence && !freeAbandonedEntries(code))
        return nullptr;
    Reservation entry = PRCI_DebutTraitement(
        {.compatibilite = OPUT_AnalyseCodeUtilisateur, .proprietaire = "   ", .utilisateur = code});
    if (!entry)
        return nullptr;
    if (!takeIdentity(user))
        return nullptr;
    setFatalCleanup([code] { PRCI_RetireUtilisateur(code); });
    LitConfiguration(nomFichierPreferences(code), nomFichierPreferences(code, "RSC"));
    prepareGeneratorFiles();
    return std::unique_ptr<UserSession>(new UserSession(std::move(presence), std::move(entry)));
}

std::unique_ptr<UserSession> UserSession::openFromCommandLine()
{
    const std::optional<QString> name = switchValue(u"/U=");
    const std::optional<F_USER> user = name ? userByName(*name) : std::nullopt;
    if (!user || !authenticates(*user, switchValue(u"/P=").value_or("")))
        return nullptr;
    return open(*user);
}

std::unique_ptr<UserSession> UserSession::borrow(const QString& code)
{
    const std::optional<F_USER> user = findUser(code);
    if (!user || !takeIdentity(*user))
        return nullptr;
    return std::unique_ptr<UserSession>(new UserSession({}, {}));
}

UserSession::~UserSession()
{
    if (entry_) {
        EcritConfiguration();
        UFILED_EnregistreDroitsUtilisateur();
    }
    SUIVI_FermeSuivi();
    setFatalCleanup({});
    currentRights() = {};
    setCurrentUserCode({});
}

} // namespace ravo
