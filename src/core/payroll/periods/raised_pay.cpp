#include "core/payroll/periods/raised_pay.h"

#include "core/payroll/constants/owner_files.h"

#include <algorithm>

namespace ravo {
namespace {

template <typename R>
bool augmente(FileOwner& essai, const std::vector<R>& paye, Real R::*montant)
{
    const auto file = essai.files().add<R>();
    return std::ranges::all_of(paye, [&](const R& augmentee) {
        *file = augmentee;
        if (!found(SCHERCHER(file, 1)))
            return true;
        (*file).*montant = augmentee.*montant;
        return written(SMODIFIER(file));
    });
}

} // namespace

bool PayeAugmentee::ecrit(FileOwner& essai) const
{
    return augmente(essai, lignes, &F_HBNS::HB_Montant) &&
           augmente(essai, cumuls, &F_HCUM::HU_ValeurCumul);
}

} // namespace ravo
