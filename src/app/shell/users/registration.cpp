#include "app/shell/users/registration.h"

#include "app/shell/commands/navigation_chooser.h"
#include "app/shell/start/login_screen.h"
#include "app/shell/users/account_chooser.h"
#include "app/shell/users/configuration_import.h"
#include "app/shell/users/connections_screen.h"
#include "app/shell/users/rights_screen.h"
#include "app/shell/users/user_screen.h"
#include "app/shell/users/users_list.h"
#include "core/database/company/bases.h"
#include "core/runtime/program.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "core/session/rights.h"
#include "core/session/users.h"
#include "toolkit/launcher/running_processings.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

enum Commande {
    Utilisateurs = 47,
    MaFiche = 51,
    ToutesLesFonctions = 71,
    Connexions = 385,
    Importer = 439,
    TraitementsEnCours = 5304
};
constexpr int droitTraitementsEnCours = 53040;

void openOwnFiche()
{
    if (const std::optional<F_USER> user = findUser(currentUserCode()))
        editUtilisateur(*user, EcranMaFiche);
}

void declareSamples()
{
    declareScreenSample(EcranListeUtilisateurs, USR_ListeUtilisateurs);
    declareScreenSample(EcranFicheUtilisateur, [] { createUtilisateur(nullptr); });
    declareScreenSample(EcranComptesSysteme, chooseCompteSysteme);
    declareScreenSample(EcranMaFiche, openOwnFiche);
    declareScreenSample(EcranIdentification, [] { OPUT_IdentifieUtilisateur(); });
    declareScreenSample(EcranElementsBarre, [] { PRGROOT_EcranElementsBarre(); });
    declareScreenSample(EcranDroits, [] {
        RightsTable rights;
        rights.set(11702, noRights);
        EcranConfidentialite(rights, "Marie Dupont");
    });
    declareScreenSample(EcranNiveaux, [] {
        std::uint16_t rights = 0x000F;
        editNiveaux("Salariés", rights);
    });
    declareScreenSample(EcranChoixSocieteConnexions, [] { OuvreEcranUtilisateursConnectes(); });
    declareScreenSample(EcranConnexionsSociete,
                        [] { OuvreEcranUtilisateursConnectes("DEMO.RVB"); });
    declareScreenSample(EcranMesConnexions, [] { openOwnConnexions(codeAdministrateur); });
    declareScreenSample(EcranImportConfiguration, openImportConfiguration);
    declareScreenSample(19, [] {
        const Reservation oneAtLeast = ReserveFonction(116);
        AfficheTraitementsEnCours();
    });
}

} // namespace

void registerUsers()
{
    registerCommand(
        {.numero = ToutesLesFonctions, .besoin = Besoin::Rien, .portee = Portee::Aucune, .run = [] {
             if (const int commande = chooseCommande())
                 runCommand(commande);
         }});
    registerCommand({.numero = Utilisateurs,
                     .besoin = Besoin::Rien,
                     .portee = Portee::ToutesLesSocietes,
                     .run = USR_ListeUtilisateurs,
                     .etat = [] { return retireeSauf(isAdministrator()); }});
    registerCommand({.numero = MaFiche,
                     .besoin = Besoin::Rien,
                     .portee = Portee::ToutesLesSocietes,
                     .run = openOwnFiche,
                     .droit = MaFiche * 100});
    const auto withNoCompany = [] {
        return retireeSauf(isAdministrator() && !GSOC_BasesOuvertes());
    };
    registerCommand({.numero = Connexions,
                     .besoin = Besoin::Rien,
                     .run = [] { OuvreEcranUtilisateursConnectes(); },
                     .etat = withNoCompany});
    registerCommand({.numero = Importer,
                     .besoin = Besoin::Rien,
                     .portee = Portee::Programme,
                     .run = openImportConfiguration,
                     .etat = withNoCompany});
    registerCommand({.numero = TraitementsEnCours,
                     .besoin = Besoin::Rien,
                     .portee = Portee::Aucune,
                     .run = AfficheTraitementsEnCours,
                     .droit = droitTraitementsEnCours});
    declareSamples();
}

} // namespace ravo
