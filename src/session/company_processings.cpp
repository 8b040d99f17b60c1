#include "session/company_processings.h"

#include "database/sql/reservation_file.h"
#include "database/sql/server/installation.h"
#include "runtime/file_names.h"
#include "session/presence.h"
#include "session/processings.h"
#include "session/records/F_INSTANCE.h"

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
