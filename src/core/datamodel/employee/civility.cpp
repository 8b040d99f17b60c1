#include "core/datamodel/employee/civility.h"

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/dates.h"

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

QString departementDeNaissance(const F_RENSSAL& fiche)
{
    constexpr int complet = 13, position = 5, length = 2;
    const QString donne = fiche.FP_Naissance_.Departement.text().trimmed();
    const QString nir = fiche.FP_Secu_.Numero.text().trimmed();
    const bool isFinal = nir.size() == complet && (nir[0] == u'1' || nir[0] == u'2');
    if (!donne.isEmpty() || !isFinal)
        return donne;
    // Corsica was 20 until 1976. Those from 91 to 96 were in North Africa before 1968.
    constexpr int corse = 20, premier = 91, dernier = 96;
    const QString departement = nir.mid(position, length);
    const int numero = departement.toInt();
    const bool before1968 = fiche.FP_Naissance_.Date == 0 ||
                            isBefore(fiche.FP_Naissance_.Date, JourDepuisDate(1, 1, 1968));
    const bool isOld = numero == corse || (numero >= premier && numero <= dernier && before1968);
    const bool isKnown = departement == "2A" || departement == "2B" || numero > 0;
    return isKnown && !isOld ? departement : QString();
}

} // namespace ravo
