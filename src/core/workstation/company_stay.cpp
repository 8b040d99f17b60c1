#include "core/workstation/company_stay.h"

#include "core/database/audit/audit_trail.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company_folders.h"
#include "core/datamodel/company/company_opening.h"
#include "core/session/company_processings.h"
#include "core/session/processings.h"

namespace ravo {

RecordFile CompanyStay::join()
{
    const QString folder = DonneRepertoireSociete();
    const RecordFile file = PRG_X_OuvreFichierReseau(GSOC_CheminBase());
    if (file) {
        PRCI_FixeSociete("SOC", file, folder);
        SUIVI_FixeSociete(DonneNomBaseSansExtension());
    }
    return file;
}

CompanyStay::~CompanyStay()
{
    SUIVI_FixeSociete({});
    PRCI_FixeSociete({});
    GSOC_RazBaseVerifiee();
    closeCompany();
}

} // namespace ravo
