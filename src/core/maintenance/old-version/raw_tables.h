// The tables of a raw company that have a file of their own, and what all of them are made with.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/helpers/record_creation.h"
#include "core/maintenance/old-version/raw_company.h"
#include "core/maintenance/upgrade/operations.h"

namespace ravo {

[[nodiscard]] bool copyConstantes(const ImportBrut& import);
[[nodiscard]] bool copyModelesComptables(const ImportBrut& import);

bool createCompteGeneral(const QString& code, int caracteristique = 0);

template <DictionaryRecord R>
bool createMissing(const R& record)
{
    const File<R> file = openFile<R>();
    return createIfMissing(file, record) || journalMiseAJour().refuse(file);
}

} // namespace ravo
