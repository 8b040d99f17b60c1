#include "app/shell/company/company_content.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/maintenance/company/company_lists.h"

namespace ravo {
namespace {

bool isEmpty(const RecordFile& file)
{
    return file && !hasRecord(SPREMIERE(file, 1));
}

} // namespace

bool companyHasNoEmployee()
{
    return isEmpty(openFile<F_SAL>());
}

bool companyHasNoModel()
{
    return isEmpty(openFile<F_BMOD>());
}

bool companyHasOwnModel()
{
    ScopedBases plan;
    if (companyHasNoModel() || !openPlanStandard(plan))
        return !companyHasNoModel();
    const auto delivered = openFile<F_BMOD>(&plan);
    for (const F_BMOD& modele : records(openFile<F_BMOD>(), 1)) {
        PrepareCleBulletinModele(delivered, modele.BM_Code);
        if (!found(SCHERCHER(delivered, 1)) || delivered->BM_Intitule != modele.BM_Intitule)
            return true;
    }
    return false;
}

} // namespace ravo
