// The fields of an address, by the numbers that screens and report templates give them, and its
// postal code.
#pragma once

#include "core/runtime/value_ref.h"

#include <QString>

namespace ravo {

struct TAdresse;

// Sub-field 1 to 11; the country is 10. Empty for any other number.
ValueRef DonneChampAdresse(int numero, TAdresse& adresse);

// Whether that is a French postal code without its first digits, as "1000" for 01000. `pays` is a
// code or a name, and nothing for France.
bool codePostalIncomplet(const QString& codePostal, const QString& pays);
constexpr int messageCodePostalIncomplet = 5211;

template <typename Adresse>
bool codePostalIncomplet(const Adresse& adresse)
{
    return codePostalIncomplet(adresse.CodePostal.text(), adresse.Pays.text());
}

} // namespace ravo
