#include "core/database/company/closed_company.h"

namespace ravo {

bool isOfClosedCompany(const TDescripteurBase* bases, const RecordFile& file)
{
    const Database* own = file.database();
    if (!own || !databaseOf(bases))
        return false;
    for (int n = 1; n <= GSOC_NombreBases(bases); ++n) {
        if (databaseOf(bases, n) == own)
            return false;
    }
    return true;
}

} // namespace ravo
