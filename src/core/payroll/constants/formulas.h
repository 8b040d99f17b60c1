// The elements of a payroll item and the sixteen formulas that combine them into an amount.
#pragma once

#include <optional>

namespace ravo {

// RU_type.
enum TypeRubrique { RubriqueBrut = 1, RubriqueCotisation = 2, RubriqueNet = 3 };

// The values of a payslip line, as events and constants number them. A gross or net line has the
// first four only.
enum class Element {
    Nombre = 0,
    Base = 1,
    TauxSalarial = 2,
    MontantSalarial = 3,
    TauxPatronal = 4,
    MontantPatronal = 5,
    Plafond = 6,
    Plancher = 7,
    RapportTB = 8,
    RapportTC = 9,
    Assiette = 10, // constants can read it; nothing can feed it
    BaseCotisation = 11,
};

constexpr bool isAmount(Element element)
{
    return element == Element::MontantSalarial || element == Element::MontantPatronal;
}

// RU_Formule: those that are not a product or a quotient of number, base and rate.
constexpr int FormuleBaseParTaux = 4;
constexpr int FormuleMontant = 15;
constexpr int FormuleTotal = 16;

// What a formula does with an element.
enum class Role { Unused, Factor, Divisor };

// For the number, the base and the rates; the other elements are never part of a formula.
Role roleInFormula(int formule, Element element);

// False for a number, base or rate that the formula leaves out, and for the amounts of a total.
bool formulaUses(int formule, Element element);

// Whether an item of that type and formula has the element.
bool hasElement(int typeRubrique, int formule, Element element);

// Whether events may feed that element of an item.
bool acceptsEvents(int typeRubrique, int formule, Element element);

// The numbers of decimals of the payroll parameters.
struct Decimales {
    int constante = 3;
    int nombre = 2;
    int base = 2;
    int taux = 3;
    int montant = 2;

    int of(Element element) const;
};

// The unrounded amount of formulas 1 to 14; none when a divisor rounds to 0.
std::optional<double> applyFormula(int formule, double nombre, double base, double taux,
                                   const Decimales& decimales);

} // namespace ravo
