// Finding the agreement, the organisation unit or the establishment that a code names. Each lookup
// answers whether that very record is now in the buffer.
#pragma once

#include "core/database/company/bases.h"
#include "core/database/record_file.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RENSSAL.h"

namespace ravo {

// An empty code is not searched without `force`.
inline bool UTILGA_ChercheCode(const File<F_COL>& conventions, ShortString<10> code,
                               bool force = false)
{
    PrepareCleConvention(conventions, code);
    return (force || !code.isEmpty()) && found(SCHERCHER(conventions, 1));
}

// The employee's own agreement, else that of his establishment. Empty for none.
inline ShortString<10> codeDeConvention(const F_RENSSAL& fiche, const F_ETA* etablissement)
{
    const ShortString<10>& sienne = fiche.FP_Affectation2_Convention.Convention;
    return sienne.isEmpty() && etablissement ? etablissement->CO_Convention : sienne;
}

inline bool UTILGA_ChercheTable(const File<F_ORG>& unites, int type, ShortString<10> code)
{
    PrepareCleOrganisation(unites, Byte(type), code);
    return found(SCHERCHER(unites, 1));
}

// For a column of a list: the name, or an unknown code as it is.
inline QString titreEtablissement(const ShortString<5>& code)
{
    const auto etablissements = openFile<F_ETA>();
    PrepareCleEtablissement(etablissements, code);
    return found(SCHERCHER(etablissements, 1)) ? etablissements->ET_Intitule.text() : code.text();
}

} // namespace ravo
