#include "core/datamodel/tables/addresses.h"

#include "core/datamodel/records/TAdresse.h"

namespace ravo {

ValueRef DonneChampAdresse(int numero, TAdresse& adresse)
{
    const ValueRef fields[] = {
        adresse.Rue1,       adresse.Rue2,       adresse.Commune,     adresse.BureauDistributeur,
        adresse.CodePostal, adresse.Telephone1, adresse.Telephone2,  adresse.Telex,
        adresse.Fax,        adresse.Pays,       adresse.Commentaire,
    };
    return numero >= 1 && numero <= int(std::size(fields)) ? fields[numero - 1] : ValueRef();
}

} // namespace ravo
