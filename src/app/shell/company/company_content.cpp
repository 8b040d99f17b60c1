#include "app/shell/company/company_content.h"

#include "core/database/company/bases.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_SAL.h"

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

} // namespace ravo
