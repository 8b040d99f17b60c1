// What a fee is made of: ten natures that are paid, then the tax withheld, in the order of the
// declarations. The VAT is apart.
#pragma once

#include "core/datamodel/records/F_DASHONO.h"
#include "core/datamodel/records/F_HONO.h"

namespace ravo {

constexpr int naturesDHonoraires = 10;

template <typename Honoraire>
struct MontantsHonoraires;

template <>
struct MontantsHonoraires<F_HONO> {
    static constexpr std::array<Real F_HONO::*, naturesDHonoraires + 1> montants = {
        &F_HONO::HO_Vacations,        &F_HONO::HO_Commissions,       &F_HONO::HO_Courtages,
        &F_HONO::HO_Ristournes,       &F_HONO::HO_JetonDePresence,   &F_HONO::HO_DroitAuteur,
        &F_HONO::HO_DroitInventeur,   &F_HONO::HO_AutreRemuneration, &F_HONO::HO_Indemnite,
        &F_HONO::HO_AvantageEnNature, &F_HONO::HO_Retenueimpots};
};

template <>
struct MontantsHonoraires<F_DASHONO> {
    static constexpr std::array<Real F_DASHONO::*, naturesDHonoraires + 1> montants = {
        &F_DASHONO::DH_Vacations,       &F_DASHONO::DH_Commissions,
        &F_DASHONO::DH_Courtages,       &F_DASHONO::DH_Ristournes,
        &F_DASHONO::DH_JetonDePresence, &F_DASHONO::DH_DroitAuteur,
        &F_DASHONO::DH_DroitInventeur,  &F_DASHONO::DH_AutreRemuneration,
        &F_DASHONO::DH_Indemnite,       &F_DASHONO::DH_AvantageEnNature,
        &F_DASHONO::DH_Retenueimpots};
};

// The natures that are paid.
template <typename Honoraire>
double totalVerse(const Honoraire& honoraire)
{
    double total = 0;
    for (int nature = 0; nature < naturesDHonoraires; ++nature)
        total += honoraire.*MontantsHonoraires<Honoraire>::montants[nature];
    return total;
}

} // namespace ravo
