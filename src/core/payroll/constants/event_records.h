// What the runs on events share: the meaning of the flags of events and natures, and the walks
// through an employee's events and their valuation lines.
//
// An event is typed, generated or made by a stoppage, then
//     cut        at the payslip's last day, or the contract's; the rest (flag Suite): event_split.h
//     valued     (flag Valorise) EV_Valeur and its valuation lines say what it gives: event_run.h
//     recorded   its lines note what the payslip takes, unless it acts there directly: recording.h
//     cancelled  (flag Annule) it counts nowhere, and the next run deletes it: event_entry.h
// Which payslip takes it is answered by events_taken.h.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_PARFOR_GHR_PGEN.h"
#include "core/datamodel/records/F_VALEURSGHRSAL.h"
#include "core/runtime/dates.h"

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_ACUMULERGHR;
struct F_CST;
struct F_GHR;
struct F_RENSSAL;
struct F_RUB;

// The indexes of F_GHRSAL and F_EVTPOS. Each starts with the employee.
namespace IndexEvenement {
constexpr int Nature = 1;   // then the start
constexpr int Periode = 2;  // the end, then the start
constexpr int Validite = 3; // then the start
} // namespace IndexEvenement

// Members of EV_FlagsControl.
namespace EtatEvenement {
constexpr int Valorise = 0;
constexpr int Annule = 1;
constexpr int Impose = 2;          // made by an overtime threshold
constexpr int HeuresCalculees = 3; // hours of rest that overtime earned
constexpr int CompteEnHeuresSup = 4;
constexpr int ReposAcquis = 5;   // those hours, once turned into days
constexpr int JoursCalcules = 6; // such a day
constexpr int CreeParLot = 7;    // by the automatic generation
constexpr int Importe = 8;       // hours worked are then those of a time clock, absences left out
constexpr int JourConfirme = 9;  // its day went as planned, or without these hours
constexpr int DeLaGrille = 10;   // generated from the planning, or typed in the weekly grid
constexpr int ADeclarer = 11;    // it makes a period of the annual declaration
constexpr int FinDeNuit = 12;    // clocked after the midnight of its day (clocked_nights.h)
constexpr int DateeDuMatin = 13; // such hours had the date of that morning in their file
constexpr int Suite = 14;        // what an earlier payslip left of the absence before it
constexpr int Incomplet = 15;    // a line of an input grid that still lacks something
} // namespace EtatEvenement

// Members of NE_BaseDeCalcul.
namespace OptionNature {
constexpr int BaseHeuresSup = 0;
constexpr int BaseRepos = 1;
constexpr int GenerationAutomatique = 2; // one event for each period of NE_PeriodiciteAuto
constexpr int Commentaire = 3;
constexpr int VentileRubrique = 4;
constexpr int VentileConstante = 5;
constexpr int DansLaGrille = 6;    // in the weekly grid and the planning, as bits 8 and 9 say
constexpr int ValeurConservee = 7; // its generated events are not valued again
constexpr int GenereeAuReel = 8;
constexpr int GenereeAuPrevu = 9;
constexpr int Contingent = 10;    // counts towards the yearly quota of overtime
constexpr int AbsenceReelle = 11; // entered on the payslip; its line of the grid is locked
constexpr int AbsenceDeFormation = 12;
constexpr int AbsencePrevue = 13;
} // namespace OptionNature

// NE_TypeNombre, as the standard plan uses it.
namespace TypeNature {
constexpr int Absences = 2;
constexpr int HeuresSupplementaires = 3;
constexpr int Repos = 4;
} // namespace TypeNature

// In the flags of NE_NombreDefaut.
constexpr Byte NombreMonetaire = 0x04;
constexpr Byte NombreNonSaisissable = 0x08;
// In the flags of an event's own number: what the program gave a part of an absence.
constexpr Byte NombrePartage = 0x10;
// The same, of a day of presence that a calculation gave and nobody has confirmed.
constexpr Byte JourParDefaut = 0x20;

// NE_SaisieMotifArret.
enum SaisieMotif { MotifAbsent = 0, MotifImpose, MotifSaisi };

// ACG_Type and VG_Type, then ACG_Operation.
enum CibleEvenement { VersCumul = 0, VersRubrique = 1 };
enum OperationEvenement {
    AjouteAuCumul = 0,
    AjouteALaRubrique = 1,
    SoustraitDuCumul = 2,
    SoustraitDeLaRubrique = 3,
};

// CT_Operande1 of a constant that sums events.
enum SourceConstante { SourcePlanning = 0, SourceEvenements = 1 };

inline bool isValued(const F_GHRSAL& e)
{
    return e.EV_FlagsControl.test(EtatEvenement::Valorise);
}

inline bool isCancelled(const F_GHRSAL& e)
{
    return e.EV_FlagsControl.test(EtatEvenement::Annule);
}

// One that is not valued yet is worth the number that was typed.
double valeurEvenement(const F_GHRSAL& evenement);
// What it gives one of its days. One that is not counted by the day is shared out equally.
double valeurDuJour(DonneesDePaie& donnees, const F_GHRSAL& evenement, DayNumber jour);

inline bool isGenerated(const F_GHRSAL& e)
{
    return e.EV_FlagsControl.test(EtatEvenement::DeLaGrille);
}
// Overtime that was counted from the hours of its period.
inline bool isOfARun(const F_GHRSAL& e)
{
    return e.EV_FlagsControl.test(EtatEvenement::Impose);
}
// Hours as they were planned. Those that somebody typed or imported are what was worked. Overtime
// has counted none of them (CompteEnHeuresSup) on a day of which some are withheld.
inline bool estCommePrevu(const F_GHRSAL& e)
{
    return isGenerated(e) && !e.CT_Nombre.isEntered() &&
           !e.EV_FlagsControl.test(EtatEvenement::Importe);
}
// Clocked beside its day, as a call-out: the day's own hours are planned, typed or clocked without
// it, and what takes some of these takes none of it (call_outs.h).
bool estUneIntervention(const F_GHRSAL& evenement);

// The calculation does not work its value out again.
bool hasFixedValue(const F_GHRSAL& evenement);
// Generated, or beside what is, and of a nature that keeps what it was given.
bool gardeSaValeur(const F_GHRSAL& evenement, const F_GHR& nature);

constexpr bool contient(Periode periode, DayNumber jour)
{
    return jour >= periode.debut && jour <= periode.fin;
}

// The general working-time sheet of the open company.
using ParametresTemps = decltype(F_PARFOR_GHR_PGEN::PG_.GHR_ParametresGeneraux);
const ParametresTemps& parametresTemps();

// Whether those of some nature reach the payslip without being recorded first.
bool uneNatureAgitSurLeBulletin(DonneesDePaie& donnees);

// Its default comment, or else the start of its title.
QString commentaireParDefaut(const F_GHR& nature);
// Gives an event that nature, with its default number, reason and comment.
void giveNatureTo(F_GHRSAL& evenement, const F_GHR& nature);

// The nature that a constant sums.
ShortString<4> natureDeLaConstante(const F_CST& constante);

// The first item that a nature feeds: the only one that gets its events. Null when there is none.
const F_ACUMULERGHR* premiereRubrique(DonneesDePaie& donnees, const ShortString<4>& nature);
// The item, when its formula has a use for that element. One that does not exist, or an element
// that is none, beeps.
const F_RUB* rubriqueAlimentee(DonneesDePaie& donnees, int rubrique, int element);
// 1 for a line that adds, -1 for one that subtracts, 0 for an operation that is not of its type.
int sensDeLAccumulation(const F_ACUMULERGHR& cible);
// The line of its nature that a valuation line comes from.
const F_ACUMULERGHR* accumulationDe(DonneesDePaie& donnees, const F_VALEURSGHRSAL& ligne);

// Copies of the employee's events that are valid from `debut` on, in that order. Being copies, they
// can be walked while the file changes.
std::vector<F_GHRSAL> evenementsValides(const File<F_GHRSAL>& evenements, int salarie,
                                        DayNumber debut, DayNumber fin = DateSansFin);
// The same for those that end within a period, in the order of their ends.
std::vector<F_GHRSAL> evenementsFinissant(const File<F_GHRSAL>& evenements, int salarie,
                                          Periode periode);
// Whether he has any that ends on that day or later: most people have none.
bool aDesEvenements(const File<F_GHRSAL>& evenements, int salarie, DayNumber debut);
// For those that are not cancelled and have a day in the period.
std::vector<F_GHRSAL> evenementsDeLaPeriode(const File<F_GHRSAL>& evenements, int salarie,
                                            Periode periode);
// And for those of one nature that start on one day.
std::vector<F_GHRSAL> evenementsDuJour(const File<F_GHRSAL>& evenements, int salarie,
                                       const ShortString<4>& nature, DayNumber jour);

std::vector<F_VALEURSGHRSAL> valorisationsDe(DonneesDePaie& donnees, const F_GHRSAL& evenement);
// The event's own value on one day, as opposed to what it gives a cumul or an item.
bool isLigneDuJour(const F_VALEURSGHRSAL& ligne);
double EVT_SommeValorisations(DonneesDePaie& donnees, const F_GHRSAL& evenement, int type,
                              int cumul, int rubrique);

// Deletes the event and its valuation lines.
[[nodiscard]] bool EVT_SupprimeEvenement(DonneesDePaie& donnees, const F_GHRSAL& evenement);

// Writes through the context's own cursor: rewrites a record that was read, creates any other. A
// refusal is a failure of the context.
bool saveEvent(ContexteEvaluation& contexte, const RecordFile& file);

// The blocks of a run's report that a line takes.
namespace GenreDeLigne {
constexpr std::uint64_t Salarie = 2;
constexpr std::uint64_t FinDeControle = 4;
constexpr std::uint64_t Jour = 1024;
constexpr std::uint64_t Evenement = 2048;
constexpr std::uint64_t Periode = 4096;
constexpr std::uint64_t Semaine = 8192;
constexpr std::uint64_t Fenetre = 16384;
} // namespace GenreDeLigne

bool hasJournal(const ContexteEvaluation& contexte);
void setGenreDeLigne(const ContexteEvaluation& contexte, std::uint64_t genre);
void EVT_AjouteLigneJournal(ContexteEvaluation& contexte, std::uint64_t genre,
                            const QString& texte);

} // namespace ravo
