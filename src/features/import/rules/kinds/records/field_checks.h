// The checks of the fields of an import, by the number that a format gives them.
#pragma once

#include "core/forms/handlers.h"
#include "core/runtime/value_ref.h"

namespace ravo {

struct F_RUB;

struct ChampLu {
    ValueRef valeur;
    int rang; // two digits of its format, which tell apart the fields of one check
    // Puts back what was there before the line.
    std::function<void()> reprend;
};

// The check gets the fields that are not blank (all with `memeVide`), once converted. It answers
// whether the line is accepted; IMPORTE_FixeErreur() says why not, or warns.
void checkChamp(int numero, std::function<bool(const ChampLu&)> controle, bool memeVide = false);

// Warns, and puts the former value back.
bool keep(const ChampLu& champ, int erreur);
bool refuseChamp(int erreur);

// A code under the company's mask; empty when it does not fit.
QString codeSousMasque(int masque, const QString& texte);
// The code, unless it begins with a blank that the form of that slot does not put there.
QString sansBlancDevant(int masque, const QString& code);
bool constanteExiste(const Operand& operande);
// Why that element of an item can't be imported, an Element; 0 when it can.
int refusElement(const F_RUB& rubrique, int element);
// A number, a base or a rate makes the amount, which would otherwise hide what they give.
bool isCalculated(std::initializer_list<const Operand*> facteurs);

} // namespace ravo
