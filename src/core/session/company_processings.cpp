#include "core/session/company_processings.h"

#include "core/database/sql/reservation_file.h"
#include "core/database/sql/server/installation.h"
#include "core/runtime/file_names.h"
#include "core/session/presence.h"
#include "core/session/processings.h"
#include "core/session/records/F_INSTANCE.h"

namespace ravo {

RecordFile PRG_X_OuvreFichierReseau(const QString& companyPath)
{
    if (const std::optional<TStringConnection> server = serverOfCompany(companyPath))
        return openReservationFile(*server, F_INSTANCE::table());
    return openProcessingFile(companyFolderOf(companyPath));
}

bool entriesAreAbandoned(const RecordFile& file, const QString& folder, const QString& code)
{
    return !isReservationFile(file) && programHasStopped(folder, code);
}

} // namespace ravo
