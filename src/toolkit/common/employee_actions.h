// The work that other features do on the employee selected in the list. Each registers its actions
// at start-up; a command that has none is not on the list's menus.
//
//     registerEmployeeAction(ActionSalarie::SaisirBulletin,
//                            [](const DemandeSalarie& demande) { ouvreBulletin(demande); });
//
// The list has already checked the user's right on that employee, and his pay state.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_SAL.h"
#include "toolkit/common/employee_numbers.h"

#include <functional>

namespace ravo {

class EnsembleMarques;

// Their numbers are those of the list's commands.
namespace ActionSalarie {
// Registering one of these three also puts its list on the main menu.
constexpr int SaisirBulletin = 226;      // main commands 131 and 73
constexpr int HistoriqueBulletins = 260; // 171
constexpr int HistoriqueCumuls = 259;    // 172

// Before a payslip is entered, modally, while the list holds the employee's lock.
constexpr int AssistantDuBulletin = 144;
constexpr int AssistantDePaie = 147;

constexpr int ImprimerFiche = 165;
constexpr int ImprimerBulletins = 137; // the launcher; also "Imprimer" in the list of payslips
constexpr int ImprimerBulletin = 138;  // this employee's, at once
constexpr int ImprimerCumuls = 149;    // "Imprimer" in the lists of the pay history
constexpr int ImprimerProvisoires = 150;
constexpr int ImprimerAcomptes = 5300; // "Imprimer" in the list of advances
constexpr int Duplicatas = 142;
constexpr int DocumentsAdministratifs = 284;
constexpr int DeclarationEmbauche = 221;
constexpr int Prudhommes = 168;
constexpr int SoldeDeToutCompte = 171;
constexpr int CertificatDeTravail = 172;
constexpr int AttestationMaladie = 173;
constexpr int AttestationChomage = 174;
constexpr int AttestationAccident = 276;
constexpr int DocumentsDePeriode = 277;
constexpr int Courriers = 6201;
constexpr int RegistreDuPersonnel = 6202;
constexpr int AssistantDeDepart = 139;
// Through the declaration program: the certificates and the stoppages of the marked employees.
constexpr int TransmettreAttestation = 285;
constexpr int TransmettreArrets = 326;
constexpr int AttestationDuDepart = 8205; // of the employee whom the assistant sees off
constexpr int OuvrirDeclaratif = 324;
constexpr int SuivreDeclarations = 325;
constexpr int DeclarationAnnuelle = 281; // of all the employees, or of those that it lets choose
constexpr int PasseportFormation = 283;  // these two open a report on the employees it selects
constexpr int Publipostage = 319;
constexpr int VerifierCumuls = 282; // offered to the administrator only
constexpr int RubriquesDuSalarie = 321;
constexpr int Importer = 112;

constexpr int Prets = 258;
constexpr int TousLesPrets = 280;
constexpr int ImprimerPrets = 5804; // "Imprimer" in their list
constexpr int MemePret = 167;       // for each ticked employee
constexpr int Indicateurs = 264;
constexpr int HistoriqueIndicateurs = 265;

constexpr int Temps = 268;            // the time sheet
constexpr int FeuilleDAbsences = 275; // the same with the absences alone
constexpr int GrilleHeures = 155;
constexpr int GrillePlanning = 154;
constexpr int PlanningAnnuel = 157;
constexpr int CalendrierSalarie = 181;
// On the marked employees.
constexpr int HeuresDesMarques = 145;
constexpr int PlanningDesMarques = 146;
constexpr int ModeleDesMarques = 162;
constexpr int EvenementDesMarques = 320;

constexpr int Entretiens = 266;
constexpr int Alertes = 315;
constexpr int DefinitionsAlertes = 316; // those that concern him alone
constexpr int SaisirAlerte = 317;
} // namespace ActionSalarie

// The list is the running screen: a context made now has it as its parent, so that
// ContexteStandard::neighbour() and followRecord() work on its rows.
struct DemandeSalarie {
    File<F_SAL> salarie; // the list's own variable, on the employee
    // The action; for SaisirBulletin, the entry screen: 226, 169 or 274.
    int commande = 0;
    GenreListe genre = GenreListe::Fiches;
    bool consultation = false;
    bool readOnly = false; // the row was opened to look at it: the screen is locked as a whole
    // Whether "previous" and "next" may stop on an employee. It may be kept.
    std::function<bool(const F_SAL&)> accepte = {};
    // Those that the user ticked; null in a list without marks.
    EnsembleMarques* marques = nullptr;
    // Selected with him, for RubriquesDuSalarie: `accepte` is still to be asked about them.
    std::vector<RecordNumber> autres = {};
};

using EmployeeAction = std::function<void(const DemandeSalarie&)>;

// `useful` tells whether there is anything to do in this company.
void registerEmployeeAction(int action, EmployeeAction run, std::function<bool()> useful = {});
// For the list: tells it of each action, whether registered already or later.
void watchEmployeeActions(std::function<void(int action)> registered);
// Null when no feature has registered it.
const EmployeeAction* findEmployeeAction(int action);
// Whether a list shows it.
bool isEmployeeActionOffered(int action);

} // namespace ravo
