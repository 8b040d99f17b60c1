// The flags that an item's formula gives to its elements.
#pragma once

#include "core/payroll/constants/formulas.h"
#include "core/runtime/stored_types.h"

#include <array>

namespace ravo {

struct F_RUB;

// Those for which an item has an operand.
inline constexpr std::array elementsDUneRubrique{
    Element::Nombre,          Element::Base,          Element::TauxSalarial,
    Element::MontantSalarial, Element::TauxPatronal,  Element::MontantPatronal,
    Element::Plafond,         Element::Plancher,      Element::RapportTB,
    Element::RapportTC,       Element::BaseCotisation};

// Those that the formula uses, and the amounts, which a total shows without calculating them.
bool elementShown(int formule, Element element);

// `flag` is an IndicateurElement.
void setIndicateurElement(Operand& operande, Byte flag, bool on);

// For a new formula: clears the number, the base, the rates and the amounts, and flags them and
// the ceilings.
void initialiseElements(F_RUB& rubrique);

} // namespace ravo
