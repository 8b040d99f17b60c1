// One row of an employee's history, as the user reads, adds or corrects it. His personnel record
// and his cumuls are never written.
#pragma once

#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_PREVOYANCE.h"

namespace ravo {

// What a row holds besides the fields of the personnel record; each kind uses its own part.
struct FicheHistorique {
    RecordNumber position = 0; // 0 for a new row
    Day date;
    Day debut;
    std::array<Operand, 4> salaire = {}; // in the order of ValeursSalaire
    std::array<ShortString<58>, 4> commentaires = {};
    F_HST_PREVOYANCE prevoyance;
    F_HST_CHANGEMENT changement;

    bool operator==(const FicheHistorique&) const = default;
};

// The record in the buffer; the personnel fields that it keeps go to `fiche`.
FicheHistorique readLigneHistorique(int type, const RecordFile& historique, F_RENSSAL& fiche);

// Whether he has a row of that kind, at that very date if one is given.
bool hasHistorique(int type, const QString& matricule, std::optional<DayNumber> date = {});

// A row starts at the date of the change before it, which is the last day of the former values. The
// first day of its own.
DayNumber premierJourHistorique(int type, const QString& matricule, DayNumber debut);

// The date that a new row is offered with.
DayNumber dateNouvelHistorique(int type, const F_RENSSAL& salarie);

// Creates or rewrites the row; `fiche` also gives his code and his hiring date. Answers its record,
// or 0 when nothing could be written.
[[nodiscard]] RecordNumber writeLigneHistorique(int type, const FicheHistorique& ligne,
                                                const F_RENSSAL& fiche);

} // namespace ravo
