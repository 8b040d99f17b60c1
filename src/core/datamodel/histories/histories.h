// An employee's histories. A record dated D holds the values that were in force from its start date
// until the change made at D: the values of today are in the personnel record alone.
//
// The routines use the owner's variable for each history file, and open it if he has none.
#pragma once

#include "core/datamodel/histories/history_kinds.h"

#include <array>
#include <optional>

namespace ravo {

class FileOwner;
struct F_HST_SALAIRE;

// The operands of the four cumuls of CumulSalaire.
struct ValeursSalaire {
    Operand SalaireBase;
    Operand SalaireHoraire;
    Operand HoraireBase;
    Operand HoraireHebdo;

    bool operator==(const ValeursSalaire&) const = default;
};

// Where the date of a change comes from.
enum class DateDEffet {
    Proposee, // a value that had changed since his last closing keeps the date that it had
    Saisie,
    DuDepart, // the changes that came with his departure move with it
};

struct DescriptionChangement {
    EnsembleHistoriques types;
    DayNumber date = 0;
    // Otherwise the record that each kind's file is on is rewritten, and takes that date.
    bool creation = true;
    ValeursSalaire salaire = {};
    std::array<std::optional<QString>, 4> commentaires = {};

    // An edit of his record: what he is from now on. Otherwise the records are those of a past that
    // the user describes himself.
    const F_RENSSAL* nouvelle = nullptr;
    ValeursSalaire nouveauSalaire = {};
    DateDEffet effet = DateDEffet::Proposee;
    EnsembleHistoriques demandes =
        {}; // kinds that get a record even if nothing in them has changed
    // His last salary came with his post, whose day is corrected: the last day of the former one.
    DayNumber finDAncienSalaire = 0;
};

// The file of a kind, ready for this employee's records; closed when it cannot be opened.
RecordFile HST_OuvreHistoriqueSalarie(FileOwner& owner, int type, const QString& matricule);
// The same, with that key in its cleared buffer.
RecordFile HST_PrepareCle(FileOwner& owner, int type, ShortString<10> matricule, DayNumber date);
RecordFile HST_PrepareCleDateDebut(FileOwner& owner, int type, DayNumber debut,
                                   const F_RENSSAL& fiche, DayNumber date);

// The date of the last change on or before `date`, whose record is then in the buffer. Without one,
// the hiring date, or `limite` when that is earlier.
DayNumber HST_ChercheALaDate(FileOwner& owner, int type, const F_RENSSAL& fiche, DayNumber date,
                             std::optional<DayNumber> limite = {});

// The first day of the values that came after those of this record.
DayNumber HST_JourDuNouveauSalaire(const F_HST_SALAIRE& ancien);

// Gives `fiche` the values that it had at a date, for these kinds. `salaire` is filled when the
// salary has changed since.
void HST_RestaureALaDate(FileOwner& owner, F_RENSSAL& fiche, DayNumber date,
                         EnsembleHistoriques types = EnsembleHistoriques().set(),
                         ValeursSalaire* salaire = nullptr);

// Writes one record of each kind from `fiche`, which holds the values from before the change, and
// chains the start dates. All are written or none. Each file stays on its record. An edit is put
// together with those made since his last closing: a kind has one record for each date of effect,
// and none when its values are back.
[[nodiscard]] bool HST_EcritHistoriques(FileOwner& owner, const F_RENSSAL& fiche,
                                        const DescriptionChangement& changement);

// Makes the record that the kind's file is on start at the last other change up to `date`. The
// caller rewrites it.
void HST_RecaleDateDebut(FileOwner& owner, int type, const F_RENSSAL& fiche, DayNumber date);

// The former and the new day of his establishment, his contract or his post, when an edit corrects
// that day and leaves him there: what changed on it moves. A post also has a later day for each
// other salary: what changed on the former one stays then.
struct JourCorrige {
    DayNumber de;
    DayNumber vers;
};
std::optional<JourCorrige> HST_JourCorrige(int type, const F_RENSSAL& ancienne,
                                           const F_RENSSAL& nouvelle, bool autreSalaire);

// The date that a change takes by default: the last closing, else the hiring, else today. Who was
// not paid meanwhile goes by the eve of his period.
DayNumber HST_DonneDateEffet(const F_RENSSAL& fiche);

// A hiring is put off by so many months at most. Whose is later came back, or its date is a slip.
constexpr int plusLongRetardDEmbauche = 3;

// Whether a hiring date starts another stay, rather than correcting that of this one.
bool HST_EstRetour(const F_RENSSAL& fiche, DayNumber embauche);
// The same of a whole edit: he may also have had an earlier stay, learnt of once this one was paid.
bool HST_EstAutreSejour(const F_RENSSAL& ancienne, const F_RENSSAL& nouvelle);
// The day from which the earlier changes make one with this edit: it may take them back.
DayNumber HST_DebutDesCorrections(const F_RENSSAL& ancienne, const F_RENSSAL& nouvelle);

} // namespace ravo
