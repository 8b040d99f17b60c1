// What each kind of employee list is like.
#pragma once

#include "features/employees/list/employee_list.h"
#include "toolkit/common/employee_actions.h"

#include <optional>

namespace ravo {

constexpr int EcranListeSalaries = 174;
constexpr int traitementSalaries = 117;

struct ProfilListe {
    GenreListe genre;
    int ecran;          // a kind whose feature has no screen of its own shows the plain list
    int traitement;     // whose rights guard the list; 0 for none
    int ouverture = 0;  // the command that Enter stands for; 0 opens the record
    int impression = 0; // the action that "Imprimer" stands for
    std::optional<int> marquage = {}; // with marks: the right to tick an employee, 0 for none
    bool presentsSeuls = false;       // leaves out those who are not in this month's pay run
    int commandePrincipale = 0;
};

// `ecran` is the one that the caller asks for, or 0.
ProfilListe profilDeListe(GenreListe genre, int ecran = 0);

// Puts on the main menu the lists whose Enter is this command; 0 for those that open the record.
void offerListsOf(int ouverture);

// The list's own commands. The others are in employee_actions.h, and the pages of the record.
namespace CommandeListe {
constexpr int VoletOrganisation = 143;
constexpr int VoletSuperieurs = 229;
constexpr int VoletNiveaux = 230;
constexpr int PremierEtat = 236;    // plus a FiltreEtat
constexpr int ParDepartement = 196; // then service, unit and category
constexpr int ParEtablissement = 205;
constexpr int ToutesAffectations = 203;
constexpr int PremiereActivite = 200; // plus a FiltreActivite
constexpr int Trier = 227;
constexpr int Selectionner = 228;
constexpr int SansFiltre = 4400;
constexpr int FicheCompacte = 224;
constexpr int Hierarchie = 323;
constexpr int Ventilation = 180;
constexpr int Carriere = 5299;
constexpr int ValeursRubriques = 4402;
constexpr int SommaireDesHistoriques = 4600;

// What Enter opens in the lists of working time.
constexpr int VueFeuille = 141;
constexpr int VuePlanning = 152;
constexpr int VueHeures = 153;

constexpr int SaisirAcompte = 223;
constexpr int ChoisirAcompte = 190;    // five of them
constexpr int HistoriqueAcompte = 183; // five of them
constexpr int HistoriqueAcompteCourant = 207;
constexpr int DetailAcomptes = 189;
constexpr int AcompteCommun = 195;
constexpr int ReprendreAcomptes = 222;
constexpr int VerserAcomptes = 4401;
constexpr int EnMontants = 182;

constexpr int SaisirParticipation = 179;
constexpr int ParticipationDuSalarie = 261; // from the other lists
constexpr int VerrouillerParticipation = 177;
constexpr int EffacerRepartition = 175;
constexpr int ParticipationCommune = 178;
} // namespace CommandeListe

// With the action that each stands for.
constexpr std::pair<int, int> vuesDuTemps[] = {
    {CommandeListe::VueFeuille, ActionSalarie::Temps},
    {CommandeListe::VuePlanning, ActionSalarie::GrillePlanning},
    {CommandeListe::VueHeures, ActionSalarie::GrilleHeures}};

namespace DroitListe {
constexpr int Acomptes = 14200;
constexpr int Participation = 21200;
constexpr int Hierarchie = 44712;
} // namespace DroitListe

} // namespace ravo
