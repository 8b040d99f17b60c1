#include "core/payroll/employees/hidden_employees.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/session/function_list.h"
#include "core/session/rights.h"

#include <algorithm>

namespace ravo {
namespace {

constexpr int modifierSalarie = 11702;
constexpr int consulterSalarie = 11707;

std::uint16_t levelsOf(int fonction)
{
    const RightsTable::Entry* const entry = currentRights().find(fonction);
    return entry ? entry->rights : allRights;
}

// Whether the records that the user may open limit what that function shows him.
bool followsRecords(int fonction)
{
    const auto listed = std::ranges::find(functionList(), fonction, &Fonction::number);
    return listed != functionList().end() && !listed->countsEverybody() &&
           (!listed->hasDetailedRights() || listed->followsRecords());
}

} // namespace

NiveauxVisibles::NiveauxVisibles(int fonction)
{
    if (fonction == 0)
        return;
    levels_ = levelsOf(fonction);
    const std::uint16_t records = levelsOf(modifierSalarie) | levelsOf(consulterSalarie);
    if (records != allRights && followsRecords(fonction))
        levels_ &= records;
}

QSet<QString> salariesCaches(int fonction)
{
    QSet<QString> caches;
    const NiveauxVisibles visibles(fonction);
    if (visibles.tous())
        return caches;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (!visibles.contient(salarie.SA_Confidentialite))
            caches.insert(salarie.SA_Matricule);
    }
    return caches;
}

bool exigeSalarieVisible(const QString& matricule, int fonction)
{
    const auto salaries = openFile<F_SAL>();
    if (!found(ChercheSalarie(salaries, matricule)) ||
        NiveauxVisibles(fonction).contient(salaries->SA_Confidentialite))
        return true;
    reportMissingRight();
    return false;
}

} // namespace ravo
