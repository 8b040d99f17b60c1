// The scales of careers and skills.
#include "core/datamodel/records/F_PARFOR_GCC.h"
#include "core/payroll/plan/plan_writer.h"

namespace ravo {

void writeSkillScale(PlanWriter& writer, const PlanEntry& entry)
{
    const auto parametres = writer.file<F_PARFOR_GCC>();
    if (!hasRecord(SPREMIERE(parametres, 1)))
        entry.refuse("la société n'a pas de paramètres de carrières");
    auto& scales = parametres->PGCC_.GCC_;
    if (entry.code != "niveau" && entry.code != "appreciation")
        entry.refuse("niveau ou appreciation est attendu");
    auto& scale = entry.code == "niveau" ? scales.Niveaux : scales.Appreciations;
    const auto free = std::ranges::find_if(scale, &ShortString<15>::isBlank);
    if (free == scale.end())
        entry.refuse("l'échelle est pleine");
    *free = entry.titleWithin(free->capacity);
    if (!written(SMODIFIER(parametres)))
        entry.refuse("ne peut être écrit");
}

} // namespace ravo
