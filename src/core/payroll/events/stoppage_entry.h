// A work stoppage as it is entered. Events that a closed payslip has taken never change: what was
// wrong with them is put right by a regularisation, which is an event of its own.
//
// The writers are the work of a LotDeTemps, on its current employee; one that answers false has
// said why.
#pragma once

#include "core/database/file_set.h"
#include "core/database/record_file.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_ArretRegul.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/events/stoppage_events.h"
#include "core/payroll/events/worked_shifts.h"

#include <map>
#include <optional>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHR;
struct F_RENSSAL;

// Members of ARR_Statut.
namespace StatutArret {
constexpr int Saisi = 0x01;
constexpr int EnPaie = 0x02;
constexpr int Termine = 0x04;
constexpr int Solde = 0x08;
constexpr int Annule = 0x10;
constexpr int Transmis = 0x40;
} // namespace StatutArret

// In ZR_ARR_InfosGenerales: a file gave it, and nobody has typed anything there since.
constexpr Byte ArretImporte = 0x01;

// Whether its stoppage was cancelled, as by another that took its place: all that it withheld went
// back.
bool estDUnArretAnnule(DonneesDePaie& donnees, const F_GHRSAL& evenement);

// What its regularisations gave back, as one negative absence of the last days that were withheld
// before. Nothing without any.
std::optional<F_GHRSAL> joursRegularises(ContexteEvaluation& contexte, int identifiant,
                                         PostesConnus connus = PostesConnus::Aujourdhui);
// The last of its days whose event a closed payslip has taken; 0 when there is none.
DayNumber dernierJourPayeDeLArret(const F_ArretDeTravail& arret, const F_GHR* nature,
                                  const F_RENSSAL& fiche, const File<F_GHRSAL>& evenements);
// Its flags, brought up to date with the payslips closed since it was written.
int statutArret(const F_ArretDeTravail& arret, const F_GHR* nature, const F_RENSSAL& fiche,
                const File<F_GHRSAL>& evenements);

// Why a stoppage cannot be stored as it is.
enum class RefusArret {
    Aucun,
    DatesInversees,
    Chevauchement,
    DejaPaye, // what a closed payslip has taken would change
    NatureInconnue,
    EncoreRetenu, // cancelled, while closed payslips or regularisations still count it
};
// The insurance may say after months what a stoppage was. Once closed payslips have taken it,
// another one takes its place, and all that they withheld goes back by regularisations.
bool peutEtreCorrige(const F_ArretDeTravail& arret);
RefusArret checkArret(ContexteEvaluation& contexte, const F_ArretDeTravail& arret);

// Asks the user when he is absent on these days already, when a typed number does not fit them, or
// when what was given back to cancel it stays so. On the owner's current employee, outside any
// transaction.
[[nodiscard]] bool confirmeArret(FileOwner& salarie, const F_ArretDeTravail& arret,
                                 const NombresArret& nombres);

// Writes it, with a new identifier when it has none, and makes its open events again.
[[nodiscard]] bool saveArret(ContexteEvaluation& contexte, F_ArretDeTravail& arret,
                             const NombresArret& nombres);
// Gives back all that closed payslips withheld for it, and cancels it.
[[nodiscard]] bool annuleArret(ContexteEvaluation& contexte, F_ArretDeTravail arret);
// The stoppage that goes on from this one, without a day of work between, if closed payslips have
// taken some of its days, and none of this one's.
std::optional<F_ArretDeTravail> suiteDejaPayee(ContexteEvaluation& contexte,
                                               const F_ArretDeTravail& arret);
// Gives back all that closed payslips withheld for it, and has the open one count it again.
[[nodiscard]] bool recompteArret(ContexteEvaluation& contexte, const F_ArretDeTravail& paye);
// The same, as the prolongation of a stoppage that began on that day.
[[nodiscard]] bool recompteArret(ContexteEvaluation& contexte, const F_ArretDeTravail& paye,
                                 DayNumber initial);
// With all that hangs on it. Refused once a closed payslip has taken one of its events.
[[nodiscard]] bool deleteArret(ContexteEvaluation& contexte, const F_ArretDeTravail& arret);
// Asks the user when it gives back more than closed payslips still withhold for the stoppage. On
// the owner's employee, outside any transaction.
[[nodiscard]] bool confirmeRegularisation(FileOwner& salarie, const F_ArretDeTravail& arret,
                                          const F_ArretRegul& regularisation);
// Adds to the payslip of that day, or takes off it, what past events lacked.
[[nodiscard]] bool regulariseArret(ContexteEvaluation& contexte, const F_ArretDeTravail& arret,
                                   F_ArretRegul regularisation);
// Refused once a closed payslip has taken it.
[[nodiscard]] bool removeRegularisation(ContexteEvaluation& contexte, const F_ArretDeTravail& arret,
                                        const F_ArretRegul& regularisation);

} // namespace ravo
