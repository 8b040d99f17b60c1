// The reasons that the annual declaration gives for a change of an employee's situation: which one
// an edit amounts to, and their history.
#pragma once

#include "core/datamodel/histories/histories.h"

namespace ravo {

struct F_HST_CHANGEMENT;

// An edit of the personnel record.
struct ChangementSituation {
    const F_RENSSAL& ancienne;
    const F_RENSSAL& nouvelle;
    DayNumber date = 0; // an entry or a departure takes its own
    // Other hours of part-time work are a change of situation; any others in construction only.
    ValeursSalaire ancienSalaire = {};
    ValeursSalaire salaire = {};
    // Otherwise he has no past yet, and only his entry and his departure are declared.
    bool avecPasse = true;
    bool dateSaisie = false;
};

struct MotifChangement {
    // Bits of `natures`.
    static constexpr int Situation = 1;
    static constexpr int Entree = 2;
    static constexpr int Sortie = 4;

    QString code; // empty when the edit has no reason to declare
    int natures = 0;
};

// The reason of an edit: the one that the user has just chosen, else the one that it amounts to,
// together with the edits made since his last closing.
MotifChangement HST_CodeChangementEmploye(FileOwner& owner, const ChangementSituation& changement);

// Adds a reason to the employee's record of that date, which holds four at most. A departure
// (`natures`) on the day of an entry gets a record of its own.
[[nodiscard]] bool HST_AjouteCodeChangement(FileOwner& owner, const QString& matricule,
                                            DayNumber date, const QString& code, int activite,
                                            int natures);
bool HST_CodeChangementPresent(const QString& code, const F_HST_CHANGEMENT& record);

// ACH_Provenance of a record that the user has typed. The reasons that his edits have added to it
// since have the bits that follow, from the first to the fourth.
constexpr Byte provenanceSaisie = 1;

// Replaces the reasons that the edit takes back by its own. Without `declare`, a change of
// situation has none; an entry and a departure always have theirs. All or nothing. What the user
// typed stays.
[[nodiscard]] bool HST_EnregistreMotifs(FileOwner& owner, const ChangementSituation& changement,
                                        bool declare = true);

} // namespace ravo
