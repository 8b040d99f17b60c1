#include "core/session/rights.h"

#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/text_forms.h"
#include "core/session/function_list.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int messageNotAllowed = 50;
constexpr int levelCount = 16;

void refuse(const QString& missing)
{
    bip_erreur();
    MAIN_AfficheMessage(Boite::Information, messageNotAllowed, missing);
}

// What the administrator will look for in the tree of the rights.
QString missingRight(int function, int right)
{
    const auto listed = std::ranges::find(functionList(), function, &Fonction::number);
    if (listed == functionList().end())
        return {};
    QStringList path;
    for (const Fonction* each = &*listed; each; each = findFunction(each->parentKey()))
        path.prepend(each->label());
    const QString level = right < levelCount ? QString(", niveau %1").arg(right) : QString();
    return "Droit demandé : " + path.join(" › ") + level + '.';
}

} // namespace

const RightsTable::Entry* RightsTable::find(int function) const
{
    const auto found = std::ranges::find(entries, function, &Entry::function);
    return function == 0 || found == entries.end() ? nullptr : &*found;
}

void RightsTable::set(int function, std::uint16_t rights)
{
    const auto found = std::ranges::find(entries, function, &Entry::function);
    if (found == entries.end())
        entries.push_back({std::uint16_t(function), rights});
    else
        found->rights = rights;
}

bool RightsTable::allows(int function, int right) const
{
    const Entry* entry = find(function);
    if (!entry)
        return true;
    if (right == TousLesDroits)
        return entry->rights == allRights;
    if (right == UnDroit)
        return entry->rights != 0;
    return right >= 0 && right < 16 && (entry->rights >> right & 1);
}

RightsTable& currentRights()
{
    static RightsTable table;
    return table;
}

bool UFILED_FonctionAutorisee(int function, int right)
{
    return currentRights().allows(function, right);
}

bool UFILED_FonctionConnue(int function)
{
    return function == 0 || currentRights().find(function);
}

bool requireRight(int function, int right)
{
    if (UFILED_FonctionAutorisee(function, right))
        return true;
    refuse(missingRight(function, right));
    return false;
}

void reportMissingRight()
{
    refuse({});
}

bool isAdministrator()
{
    return isBlank(currentUserCode());
}

} // namespace ravo
