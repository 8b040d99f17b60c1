// The cumuls that hold a price or a rate: those of several months, or people, have no sum.
#pragma once

#include "core/payroll/constants/cumul_numbers.h"

namespace ravo {

constexpr bool estUnTaux(int cumul)
{
    constexpr int prixDesAnciensConges = 192;
    return cumul == Cumul::SalaireHoraire || cumul == Cumul::TauxImpot ||
           cumul == Cumul::HoraireHebdomadaire || cumul == prixDesAnciensConges;
}

} // namespace ravo
