#include "core/datamodel/tables/addresses.h"

#include "core/datamodel/records/TAdresse.h"
#include "core/runtime/text_forms.h"

#include <QRegularExpression>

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

bool codePostalIncomplet(const QString& codePostal, const QString& pays)
{
    static const QRegularExpression fewDigits("^[0-9]{1,4}$");
    const QString country = foldText(pays).trimmed();
    return (country.isEmpty() || country.startsWith("FRA")) &&
           codePostal.trimmed().contains(fewDigits);
}

} // namespace ravo
