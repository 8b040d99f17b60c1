// The numbers that the screens and commands of the root window go by.
#pragma once

namespace ravo {

constexpr int EcranGestionSocietes = 149;
constexpr int EcranAccueil = 150;
constexpr int EcranModele = 1506;
constexpr int EcranCopieSansSalarie = 119;
constexpr int EcranCopieAvecSalaries = 138;
constexpr int EcranCompteAuxiliaire = 442;
constexpr int EcranPreferences = 9110;
constexpr int EcranRepriseCopie = 667;
constexpr int EcranRepriseConversion = 477;

// The dictionary names these screens: GSOC_Entete(letter) gives the number.
namespace LettreEcran {
constexpr char Creation = 'U';
constexpr char EtatFichiers = 'V';
constexpr char Reorganisation = 'I';
constexpr char Quitter = 'Q';
constexpr char Emplacement = 'T';
constexpr char OptionsOuverture = 'A';
constexpr char MotDePasse = 'L';
constexpr char ChangementMotDePasse = 'M';
} // namespace LettreEcran

// What the main button of those screens sends.
constexpr int commandeValider = 201;

namespace CommandeRacine {
constexpr int Quitter = 0;
constexpr int QuitterPlan = 25;
constexpr int Fermer = 28;
constexpr int EtatFichiers = 45;
constexpr int Reorganiser = 46;
constexpr int PlanStandard = 72;
constexpr int OptionsOuverture = 107;
constexpr int PlanDePaie = 190;
constexpr int Remplir = 191;
constexpr int PlanEnMiseAJour = 199;
constexpr int MotDePasse = 233;
constexpr int RepriseCopie = 42;
constexpr int RepriseConversion = 243;
constexpr int Creer = 245;
constexpr int Ouvrir = 246;
constexpr int Gerer = 248;
constexpr int PlanDepuisSociete = 278;
constexpr int PremiereRecente = 1031;
constexpr int Preferences = 8036;
} // namespace CommandeRacine

} // namespace ravo
