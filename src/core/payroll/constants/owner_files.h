// Two lookups that the payroll rules make in the file sets of whoever calls them.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_RENSSAL.h"

namespace ravo {

// The owner's variable for that file, opened in its first set when it has none.
template <DictionaryRecord R>
File<R> ownerFile(FileOwner& owner)
{
    TBaseF* holder = OFIC_DonneBaseF(owner, R::table().number());
    return (holder ? *holder : owner.files()).template add<R>();
}

// The set that holds the owner's employee, for LIRE_SAL and ecrire_Sal_0.
inline TBaseF& employeeSet(FileOwner& owner)
{
    TBaseF* holder = OFIC_DonneBaseF(owner, F_RENSSAL::table().number());
    return holder ? *holder : owner.files();
}

} // namespace ravo
