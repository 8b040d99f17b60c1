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
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "core/session/commands.h"
#include "core/session/company_paths.h"
#include "core/session/rights.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/screen_window.h"

namespace ravo {
namespace {

using namespace CommandeRacine;

void registerSwitch(int numero, void (RootWindow::*action)())
{
    registerCommand({.numero = numero, .prealables = {Prealable::FermerTout}, .run = [action] {
                         (RootWindow::instance()->*action)();
                     }});
}

void registerRecentCompanies()
{
    for (int rank = 0; rank < RecentCompanies::capacity; ++rank) {
        registerCommand({.numero = PremiereRecente + rank,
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
    lettered(LettreEcran::Creation, demandeCreation);
    lettered(LettreEcran::EtatFichiers, etatDesFichiers);
    lettered(LettreEcran::Reorganisation, reorganiseLesFichiers);
    lettered(LettreEcran::Emplacement, [] { demandeEmplacement(GSOC_CheminBase()); });
    lettered(LettreEcran::OptionsOuverture, DIALOPEN_ParametresDialogue);
    lettered(LettreEcran::MotDePasse, [] { demandeMotDePasse(SocieteCourante->DonnePSC()); });
    lettered(LettreEcran::ChangementMotDePasse, changeMotDePasseSociete);
    declareScreenSample(EcranAccueil, [] { ouvreAccueil(sampleRecent(), [](const QString&) {}); });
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

} // namespace

void registerRoot()
{
    registerSwitch(Creer, &RootWindow::ROOTUNIT_CreeSociete);
    VER_X_PrepareFichiers();
    for (const auto& [numero, format] : {std::pair{RepriseCopie, FormatAncien::Fichiers},
                                         {RepriseConversion, FormatAncien::Bruts}}) {
        registerCommand(
            {.numero = numero, .prealables = {Prealable::FermerTout}, .run = [format = format] {
                 RootWindow::instance()->takeOldCompany(format);
             }});
    }
    registerSwitch(Ouvrir, &RootWindow::chooseCompany);
    registerSwitch(Fermer, &RootWindow::ROOTUNIT_FermeSociete);
    for (const int numero : {PlanStandard, PlanDePaie, PlanEnMiseAJour}) {
        registerCommand({.numero = numero, .prealables = {Prealable::FermerTout}, .run = [=] {
                             if (requireRight(numero * 100, TousLesDroits))
                                 RootWindow::instance()->openStandardPlan();
                         }});
    }
    registerSwitch(PlanDepuisSociete, &RootWindow::openStandardPlan);
    registerSwitch(QuitterPlan, &RootWindow::leavePlan);
    registerRecentCompanies();

    registerCommand({.numero = Quitter, .run = [] { TMDIWindow::instance()->close(); }});
    registerCommand({.numero = Gerer, .run = [] { RootWindow::instance()->manageCompanies(); }});
    registerCommand({.numero = MotDePasse, .run = changeMotDePasseSociete});
    registerCommand({.numero = Remplir,
                     .prealables = {Prealable::FermerTout},
                     .run = SOC_T_InitialiseDepuisSociete});
    registerCommand({.numero = EtatFichiers, .run = etatDesFichiers});
    // A server looks after its own indexes.
    registerCommand({.numero = Reorganiser,
                     .prealables = {Prealable::FermerTout},
                     .run = reorganiseLesFichiers,
                     .libelle = [] { return GSOC_ModeSQL() ? "" : "&Réorganiser les fichiers…"; }});
    registerCommand({.numero = OptionsOuverture, .run = DIALOPEN_ParametresDialogue});
    registerCommand({.numero = Preferences, .run = PRG_X_OuvrePreferences});
    for (const int numero : {3, 4, 6})
        registerCommand({.numero = numero, .run = [=] { sendToActiveScreen(numero); }});
    registerFontCommands();
    registerOutsideTools();
    declareSamples();
}

} // namespace ravo
