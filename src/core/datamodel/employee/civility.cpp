#include "core/datamodel/employee/civility.h"

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {

bool contreditCivilite(bool monsieur, const QString& nir)
{
    constexpr int proposed = 1; // the digit that a new record starts with
    return nir.trimmed().size() > proposed && nir.startsWith(monsieur ? u'2' : u'1');
}

// Whoever has no complete record of his birth has a month from 20 to 42 or from 50 on, and a year
// that may be a guess.
bool contreditNaissance(DayNumber naissance, const QString& nir)
{
    constexpr int annee = 1, mois = 3, length = 2, firstUnknown = 20, lastUnknown = 42, others = 50;
    const bool tells = nir.startsWith(u'1') || nir.startsWith(u'2');
    if (naissance == 0 || !tells || nir.trimmed().size() < mois + length)
        return false;
    const int month = nir.mid(mois, length).toInt();
    if ((month >= firstUnknown && month <= lastUnknown) || month >= others)
        return false;
    const CalendarDate born = DateDepuisJour(naissance);
    return month != born.mois || nir.mid(annee, length).toInt() != born.annee % 100;
}

QStringList contradictionsDuNIR(const F_RENSSAL& avant, const F_RENSSAL& apres)
{
    const auto monsieur = [](const F_RENSSAL& fiche) { return fiche.FP_Identite_.Civilite == 0; };
    const DayNumber naissance = apres.FP_Naissance_.Date;
    const QString nir = apres.FP_Secu_.Numero;
    const bool typed = nir != avant.FP_Secu_.Numero.text();
    QStringList remarks;
    if ((typed || monsieur(apres) != monsieur(avant)) && contreditCivilite(monsieur(apres), nir))
        remarks << programText(u"SAICIV");
    if ((typed || naissance != avant.FP_Naissance_.Date) && contreditNaissance(naissance, nir))
        remarks << programText(u"SAINAI").arg(nir.mid(3, 2), nir.mid(1, 2));
    return remarks;
}

QString numeroSecuComplet(const F_RENSSAL& fiche)
{
    constexpr int complet = 13;
    const QString nir = fiche.FP_Secu_.Numero.text().remove(u' ');
    return nir.size() < complet ? QString() : nir;
}

QString numeroSecuEtCle(const F_RENSSAL& fiche)
{
    const QString nir = numeroSecuComplet(fiche);
    return nir.isEmpty() ? nir : nir + ' ' + fiche.FP_Secu_.Cle.text();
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
