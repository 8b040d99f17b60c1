// A value that is given for a payslip by its place alone, as a file does: what is typed there, what
// becomes of it, and what payslips of this month have counted of it already.
#pragma once

#include "core/runtime/stored_types.h"

#include <compare>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;

// An element of an item, or a cumul.
struct PlaceDeValeur {
    static constexpr int Cumul = 255; // in place of an element

    int element = 0;
    int numero = 0; // of the item or the cumul

    bool isCumul() const { return element == Cumul; }
    auto operator<=>(const PlaceDeValeur&) const = default;
};

// The number of a line may be a variable of the month: by either name it is one value.
PlaceDeValeur placeCommune(ContexteEvaluation& contexte, PlaceDeValeur place);

// What is typed there for the open payslip alone.
Operand valeurSaisie(ContexteEvaluation& contexte, PlaceDeValeur place);
// The same, and what was typed there to stay from one payslip to the next.
Operand valeurPosee(ContexteEvaluation& contexte, PlaceDeValeur place);
// What closed payslips of this month have counted of it. The next contract of somebody who comes
// back has its own values.
double valeurDejaComptee(ContexteEvaluation& contexte, PlaceDeValeur place);

enum class ComparaisonAuMoisDAvant {
    Autre,
    LaMeme,      // his last closed payslip had it there, for itself alone
    NeDitRien,   // it is given each month, or follows from the calendar
    PremierMois, // no closed payslip of his could have it
};
ComparaisonAuMoisDAvant compareAuMoisDAvant(ContexteEvaluation& contexte, PlaceDeValeur place,
                                            const Operand& valeur);

enum class IssueDeValeur {
    Enregistree,
    EnSommeil, // he has no payslip: it would be lost
    RubriqueDesactivee,
    NombreDeVariable, // only the variable that the number is worked out from may be typed
    PlaceInconnue,
    BulletinPlein,
};
// It takes the place of what is typed there. Without `gardeLeMontant`, an amount that was typed on
// the line goes: it would be paid in the place of its number. Advances have donneAcompte().
IssueDeValeur saisitValeur(ContexteEvaluation& contexte, PlaceDeValeur place, const Operand& valeur,
                           bool gardeLeMontant);

} // namespace ravo
