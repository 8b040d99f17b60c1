// The kinds of personnel history: the file of each, and which fields of the personnel record it
// keeps.
#pragma once

#include "core/database/record_file.h"
#include "core/runtime/stored_types.h"

#include <bitset>

namespace ravo {

class Class_CumulSalarie;
struct F_RENSSAL;

namespace TypeHistorique {
enum : int {
    Adresse,
    Nationalite,
    SecuriteSociale,
    Famille,
    Etablissement,
    Affectation,
    Contrat,
    Salaire,
    Conges,
    Medecine,
    AccidentTravail,
    InfosSociete,
    Arrets,
    Prevoyance, // written by the provident contracts: it keeps nothing of the personnel record
    DADSU,
    Poste,
    BTP,
    Commentaire = 24,
    Changement = 31, // the reasons of changes; in a set, "the working time changed"
};
} // namespace TypeHistorique

// One bit for each kind.
using EnsembleHistoriques = std::bitset<32>;

// What every history record starts with: `file.as<TeteHistorique>()`.
struct TeteHistorique {
    RecordPosition NoEnreg;
    ShortString<10> SA_Matricule;
    Byte Entite; // the kind
    Day Date;    // of the change that ended these values
};

// A kind without a file of its own goes to the comments.
int HST_NumeroFichier(int type);
// The stored request that reads one employee's records on a server.
int historyRequest(int type);

// Where the start date lies, from the end of the head; 0 when the kind has none.
int HST_PositionDateDebut(int type);
// The start date of the record in the buffer; null when its kind has none.
Day* HST_DonneDateDebut(const RecordFile& historique);

// Copy the fields that a kind keeps.
void HST_CopieChamps(int type, const F_RENSSAL& fiche, const RecordFile& historique);
void HST_CopieChamps(int type, const RecordFile& historique, F_RENSSAL& fiche);

// The kinds whose fields differ. `ignoreSecondaires` leaves out nationality, social security and
// stoppages, which are corrected rather than changed. With `cumuls`, a salary or hours value marked
// as entered counts as a change of salary.
EnsembleHistoriques HST_DetecteChangements(const F_RENSSAL& ancienne, const F_RENSSAL& nouvelle,
                                           bool ignoreSecondaires = false,
                                           const Class_CumulSalarie* cumuls = nullptr);

// The cumuls whose operands the salary history keeps.
namespace CumulSalaire {
constexpr int SalaireHoraire = 55;
constexpr int SalaireBase = 59;
constexpr int HoraireBase = 81;
constexpr int HoraireHebdo = 89;
} // namespace CumulSalaire

} // namespace ravo
