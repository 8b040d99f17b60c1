#include "core/payroll/constants/formulas.h"

#include "core/runtime/amounts.h"

#include <array>

namespace ravo {

namespace {

struct Formula {
    Role nombre;
    Role base;
    Role taux; // a percentage
};

constexpr Role X = Role::Factor;
constexpr Role D = Role::Divisor;
constexpr Role _ = Role::Unused;

// clang-format off
constexpr std::array<Formula, FormuleTotal + 1> Formulas{{
    {_, _, _},
    {X, X, _}, {X, _, X}, {X, X, X}, {_, X, X},                         // 1 to 4
    {X, D, _}, {X, _, D}, {X, D, D}, {_, X, D}, {X, D, X}, {X, X, D},   // 5 to 10
    {_, D, X}, {D, _, X}, {D, D, X}, {D, X, X},                         // 11 to 14
    {_, _, _}, {_, _, _},                                               // an amount, a total
}};
// clang-format on

bool isKnown(int formule)
{
    return formule >= 1 && formule <= FormuleTotal;
}

} // namespace

Role roleInFormula(int formule, Element element)
{
    const Formula& formula = Formulas[isKnown(formule) ? formule : 0];
    switch (element) {
    case Element::Nombre:
        return formula.nombre;
    case Element::Base:
        return formula.base;
    case Element::TauxSalarial:
    case Element::TauxPatronal:
        return formula.taux;
    default:
        return Role::Unused;
    }
}

bool formulaUses(int formule, Element element)
{
    if (isAmount(element))
        return formule != FormuleTotal;
    return element > Element::MontantPatronal || !isKnown(formule) ||
           roleInFormula(formule, element) != Role::Unused;
}

bool hasElement(int typeRubrique, int formule, Element element)
{
    if (element == Element::MontantSalarial)
        return true;
    if (element > Element::MontantSalarial && typeRubrique != RubriqueCotisation)
        return false;
    return element >= Element::MontantPatronal || roleInFormula(formule, element) != Role::Unused;
}

bool acceptsEvents(int typeRubrique, int formule, Element element)
{
    if (element < Element::Nombre || element == Element::Assiette ||
        element > Element::BaseCotisation)
        return false;
    if (element > Element::MontantSalarial && typeRubrique != RubriqueCotisation)
        return false;
    return isAmount(element) || formulaUses(formule, element);
}

int Decimales::of(Element element) const
{
    switch (element) {
    case Element::Nombre:
        return nombre;
    case Element::Base:
        return base;
    case Element::TauxSalarial:
    case Element::TauxPatronal:
        return taux;
    default:
        return montant;
    }
}

std::optional<double> applyFormula(int formule, double nombre, double base, double taux,
                                   const Decimales& decimales)
{
    const std::array<std::pair<Element, double>, 3> terms{
        {{Element::Nombre, nombre}, {Element::Base, base}, {Element::TauxSalarial, taux}}};

    double amount = 1;
    for (const auto& [element, value] : terms) {
        if (roleInFormula(formule, element) == Role::Factor)
            amount *= value;
    }
    for (const auto& [element, value] : terms) {
        if (roleInFormula(formule, element) != Role::Divisor)
            continue;
        if (ArrondiDecimales(decimales.of(element), value) == 0)
            return std::nullopt;
        amount /= value;
    }
    switch (roleInFormula(formule, Element::TauxSalarial)) {
    case Role::Factor:
        return amount / 100;
    case Role::Divisor:
        return amount * 100;
    case Role::Unused:
        break;
    }
    return amount;
}

} // namespace ravo
