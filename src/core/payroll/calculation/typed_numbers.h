// A number typed on a payslip line whose item takes it from a variable of the month, such as hours
// of overtime or days of leave. It is entered there: on the line alone it would be paid, and
// counted nowhere else.
#pragma once

#include "core/payroll/constants/formulas.h"
#include "core/runtime/stored_types.h"

#include <optional>

namespace ravo {

class Class_BulletinSalarie;
class Class_CumulSalarie;
class DonneesDePaie;
struct F_CST;
struct F_RUB;

// In the flags of a variable: it was typed on a payslip line, as its whole number. What the
// calculation counts later is a part of it.
constexpr Byte NombreEntier = 0x10;

struct VariableDuNombre {
    const F_CST* constante = nullptr; // none when the number is the line's own
    // The item calculates with it, or another line takes it too: only the variable itself is typed.
    bool fermee = false;
};

// Typed for a payslip and evaluated before its items, whereas others are fed or worked out.
bool isVariableDuMois(const F_CST& constante);

// What an element has when nothing is typed on the payslip line: the model's, or else the item's.
const Operand& operandeParDefaut(DonneesDePaie& plan, int modele, const F_RUB& rubrique,
                                 Element element);

VariableDuNombre variableDuNombre(DonneesDePaie& plan, Class_BulletinSalarie& bulletin, int modele,
                                  const F_RUB& rubrique, Element element);

// Whether only the variable may be typed: the user is told which.
bool refuseNombre(const VariableDuNombre& source);

// What was typed in the variable, with what dated events add to it; not entered when nothing was.
Operand nombreSaisi(const Class_CumulSalarie& cumuls, const F_CST& variable);

// What was typed for an element of a line: there, or in the variable that gives its number.
Operand elementSaisi(DonneesDePaie& plan, Class_BulletinSalarie& bulletin,
                     const Class_CumulSalarie& cumuls, int modele, const F_RUB& rubrique,
                     Element element);

// `nombre` is the whole number, of which the events' part is already counted. That of overtime
// stays the whole one, whatever the calculation counts later. False when there is no room for the
// cumul.
bool saisitNombre(Class_CumulSalarie& cumuls, const F_CST& variable, Operand nombre,
                  std::optional<double> evenements = {});
// The line has what dated events give, and no more.
bool rendLeNombre(Class_CumulSalarie& cumuls, const F_CST& variable);

} // namespace ravo
