#include "app/shell/root/registration.h"

#include "app/shell/company/company_files.h"
#include "app/shell/company/company_password.h"
#include "app/shell/company/old_companies.h"
#include "app/shell/company/template_screens.h"
#include "app/shell/root/companies_screens.h"
#include "app/shell/root/opening_options.h"
#include "app/shell/root/root_screens.h"
#include "app/shell/root/root_window.h"
#include "app/shell/tools/outside_tools.h"
#include "app/shell/tools/preferences.h"
#include "app/shell/users/colours_screen.h"
#include "core/database/company/bases.h"
#include "core/database/company/catalogue.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/company/company_opening.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "core/session/commands.h"
#include "core/session/company_paths.h"
#include "core/session/rights.h"
#include "core/session/run_mode.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/screen_services.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {
namespace {

using namespace CommandeRacine;

constexpr std::array deLEcranActif{3, 4, 6}; // which gives them a meaning of its own

void registerSwitch(MainCommand command, void (RootWindow::*action)())
{
    command.prealables = {Prealable::FermerTout};
    command.run = [action] { (RootWindow::instance()->*action)(); };
    registerCommand(std::move(command));
}

void registerRecentCompanies()
{
    for (int rank = 0; rank < RecentCompanies::capacity; ++rank) {
        registerCommand({.numero = PremiereRecente + rank,
                         .besoin = Besoin::Rien,
                         .portee = Portee::Aucune,
                         .run =
                             [rank] {
                                 RootWindow::instance()->openListed(
                                     RootWindow::instance()->recent().paths().value(rank));
                             },
                         .libelle =
                             [rank] {
                                 RootWindow* root = RootWindow::instance();
                                 return root ? root->recent().menuCaption(rank) : QString();
                             }});
    }
}

void sendToActiveScreen(int numero)
{
    if (TMyMDIChild* ecran = TMDIWindow::instance()->activeScreen())
        ecran->postCommand({.number = numero});
}

void etatDesFichiers()
{
    OuvreDialogueFichiersDossier(DialogueFichiers::Etat);
}

void reorganiseLesFichiers()
{
    OuvreDialogueFichiersDossier(DialogueFichiers::Reorganisation);
}

RecentCompanies& sampleRecent()
{
    static RecentCompanies recent;
    recent.add(GSOC_CheminBase());
    noteCompanyName(GSOC_CheminBase(), parametresSociete().PS_Raison);
    return recent;
}

void declareSamples()
{
    const auto lettered = [](char letter, std::function<void()> open) {
        declareScreenSample(GSOC_Entete(letter), std::move(open));
    };
    lettered(LettreEcran::Creation, askCreation);
    lettered(LettreEcran::EtatFichiers, etatDesFichiers);
    lettered(LettreEcran::Reorganisation, reorganiseLesFichiers);
    lettered(LettreEcran::Emplacement, [] { askEmplacement(GSOC_CheminBase()); });
    lettered(LettreEcran::OptionsOuverture, DIALOPEN_ParametresDialogue);
    lettered(LettreEcran::MotDePasse, [] { askMotDePasse(SocieteCourante->DonnePSC()); });
    lettered(LettreEcran::ChangementMotDePasse, changeMotDePasseSociete);
    for (const int ecran :
         {GSOC_Entete(LettreEcran::Quitter), EcranCopieSansSalarie, EcranCopieAvecSalaries})
        declareScreenSample(ecran, [ecran] { SUNT_OuvreEcranSimple(ecran); });
    declareScreenSample(EcranAccueil, [] { openAccueil(sampleRecent(), [](const QString&) {}); });
    declareScreenSample(EcranGestionSocietes, [] { ROOTUNIT_ChoisitSociete(sampleRecent()); });
    declareScreenSample(EcranCouleurs, [] { DialogueCouleurs(couleursDeLaSession()); });
    declareScreenSample(EcranPreferences, PRG_X_OuvrePreferences);
    for (const FormatAncien format : {FormatAncien::Fichiers, FormatAncien::Bruts}) {
        declareScreenSample(format == FormatAncien::Fichiers ? EcranRepriseCopie
                                                             : EcranRepriseConversion,
                            [format] { MOULV3_ChoisitSocieteAncienne(format); });
    }
    declareScreenSample(EcranModele, [] {
        CreationSociete creation;
        SOC_T_EcranModele(creation);
    });
    declareScreenSample(EcranCompteAuxiliaire, [] {
        CopieModele copie;
        SOC_T_SaisieCompte(copie);
    });
}

void registerCompanies()
{
    registerSwitch({.numero = Creer,
                    .besoin = Besoin::Rien,
                    .portee = Portee::Programme,
                    .travaux = {Travail::UneFois},
                    .droit = Creer * 100,
                    .autreDroit = droitOuvrir},
                   &RootWindow::ROOTUNIT_CreeSociete);
    registerSwitch(
        {.numero = Ouvrir, .besoin = Besoin::Rien, .portee = Portee::Aucune, .droit = droitOuvrir},
        &RootWindow::chooseCompany);
    registerRecentCompanies();
    registerSwitch({.numero = Fermer, .besoin = Besoin::SocieteOuPlan, .portee = Portee::Aucune},
                   &RootWindow::ROOTUNIT_FermeSociete);
    registerCommand({.numero = Gerer,
                     .besoin = Besoin::Rien,
                     .portee = Portee::Programme,
                     .travaux = {Travail::UneFois},
                     .run = [] { RootWindow::instance()->manageCompanies(); },
                     .droit = Gerer * 100});
    registerCommand({.numero = RepriseCopie,
                     .prealables = {Prealable::FermerTout},
                     .besoin = Besoin::Rien,
                     .portee = Portee::Aucune,
                     .run = [] { RootWindow::instance()->takeOldCompany(FormatAncien::Fichiers); },
                     .droit = RepriseCopie * 100});
    registerCommand({.numero = RepriseConversion,
                     .prealables = {Prealable::FermerTout},
                     .besoin = Besoin::Rien,
                     .portee = Portee::ToutesLesSocietes,
                     .travaux = {Travail::UneFois},
                     .run = [] { RootWindow::instance()->takeOldCompany(FormatAncien::Bruts); },
                     .droit = RepriseConversion * 100});
}

void registerPlans()
{
    for (const int numero : {PlanStandard, PlanDePaie, PlanEnMiseAJour}) {
        registerCommand({.numero = numero,
                         .prealables = {Prealable::FermerTout},
                         .besoin = Besoin::Rien,
                         .portee = Portee::ToutesLesSocietes,
                         .run = [=] {
                             if (requireRight(numero * 100, TousLesDroits))
                                 RootWindow::instance()->openStandardPlan();
                         }});
    }
    registerSwitch(
        {.numero = PlanDepuisSociete, .besoin = Besoin::Rien, .portee = Portee::ToutesLesSocietes},
        &RootWindow::openStandardPlan);
    registerSwitch({.numero = QuitterPlan,
                    .besoin = Besoin::Rien,
                    .portee = Portee::Aucune,
                    .etat = [] { return retireeSauf(modeExecution() != ModeExecution::Normal); }},
                   &RootWindow::leavePlan);
}

void registerOpenCompany()
{
    registerCommand({.numero = MotDePasse,
                     .besoin = Besoin::SocieteSeule,
                     .run = changeMotDePasseSociete,
                     .droit = MotDePasse * 100});
    registerCommand({.numero = Remplir,
                     .prealables = {Prealable::FermerTout},
                     .portee = Portee::Programme,
                     .run = SOC_T_InitialiseDepuisSociete,
                     .droit = Remplir * 100,
                     .etat = [] { return retireeSauf(!GSOC_ModeSQL()); }});
    registerCommand({.numero = EtatFichiers, .run = etatDesFichiers, .droit = EtatFichiers * 100});
    // A server looks after its own indexes.
    registerCommand({.numero = Reorganiser,
                     .prealables = {Prealable::FermerTout},
                     .run = reorganiseLesFichiers,
                     .droit = Reorganiser * 100,
                     .libelle = [] { return GSOC_ModeSQL() ? "" : "&Réorganiser les fichiers…"; }});
}

void registerProgram()
{
    registerCommand(
        {.numero = Quitter, .besoin = Besoin::Rien, .portee = Portee::Aucune, .run = [] {
             TMDIWindow::instance()->close();
         }});
    registerCommand({.numero = OptionsOuverture,
                     .besoin = Besoin::Rien,
                     .portee = Portee::ToutesLesSocietes,
                     .run = DIALOPEN_ParametresDialogue,
                     .droit = OptionsOuverture * 100});
    registerCommand({.numero = Preferences,
                     .besoin = Besoin::Rien,
                     .portee = Portee::Aucune,
                     .run = PRG_X_OuvrePreferences});
    for (const int numero : deLEcranActif) {
        registerCommand(
            {.numero = numero,
             .portee = Portee::Aucune,
             .run = [=] { sendToActiveScreen(numero); },
             .etat =
                 [] { return isAdministrator() ? EtatCommande::Active : EtatCommande::Grisee; }});
    }
}

} // namespace

void registerRoot()
{
    VER_X_PrepareFichiers();
    registerCompanies();
    registerPlans();
    registerOpenCompany();
    registerProgram();
    registerFontCommands();
    registerOutsideTools();
    declareSamples();
}

} // namespace ravo
