#include "core/datamodel/employee/civility.h"

#include "core/datamodel/records/F_RENSSAL.h"

namespace ravo {

bool contreditCivilite(bool monsieur, const QString& nir)
{
    constexpr int proposed = 1; // the digit that a new record starts with
    return nir.trimmed().size() > proposed && nir.startsWith(monsieur ? u'2' : u'1');
}

bool contreditCivilite(const F_RENSSAL& avant, const F_RENSSAL& apres)
{
    const bool monsieur = apres.FP_Identite_.Civilite == 0;
    const QString nir = apres.FP_Secu_.Numero;
    const bool typed =
        monsieur != (avant.FP_Identite_.Civilite == 0) || nir != avant.FP_Secu_.Numero.text();
    return typed && contreditCivilite(monsieur, nir);
}

} // namespace ravo
