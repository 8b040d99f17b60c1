#include "core/payroll/employees/hidden_employees.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/runtime/text_forms.h"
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

bool NiveauxVisibles::montre(const QString& matricule) const
{
    if (tous() || isBlank(matricule))
        return true;
    const auto salaries = openFile<F_SAL>();
    return found(ChercheSalarie(salaries, matricule)) && contient(salaries->SA_Confidentialite);
}

NiveauxVisibles& NiveauxVisibles::operator&=(const NiveauxVisibles& other)
{
    levels_ &= other.levels_;
    return *this;
}

SalariesCaches::SalariesCaches(int fonction, int autre) : niveaux_(fonction)
{
    niveaux_ &= NiveauxVisibles(autre);
    if (niveaux_.tous())
        return;
    for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
        if (niveaux_.contient(salarie.SA_Confidentialite))
            visibles_.insert(salarie.SA_Matricule);
    }
}

bool SalariesCaches::contains(const QString& matricule) const
{
    if (isEmpty() || visibles_.contains(matricule))
        return false;
    // He may have been hired since.
    if (!niveaux_.montre(matricule))
        return true;
    visibles_.insert(matricule);
    return false;
}

bool exigeSalarieVisible(const QString& matricule, int fonction)
{
    if (NiveauxVisibles(fonction).montre(matricule))
        return true;
    reportMissingRight();
    return false;
}

} // namespace ravo
