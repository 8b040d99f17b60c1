#include "core/session/company_processings.h"

#include "core/database/sql/reservation_file.h"
#include "core/database/sql/server/installation.h"
#include "core/runtime/file_names.h"
#include "core/session/presence.h"
#include "core/session/processings.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/users.h"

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

QString parQuelAutrePoste()
{
    QStringList names;
    for (const QString& code : PRCI_AutresUtilisateurs()) {
        const std::optional<F_USER> user = findUser(code);
        names << (user ? user->US_Nom.text() : code);
    }
    return names.isEmpty() ? QString() : " (" + names.join(" ou ") + ')';
}

} // namespace ravo
