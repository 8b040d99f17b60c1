// How lists, titles and messages name an employee.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"

namespace ravo {

// "ROUX Éloïse"
inline QString nomComplet(const F_SAL& salarie)
{
    return salarie.SA_Nom.text() + ' ' + salarie.SA_Prenom.text();
}
inline QString nomComplet(const F_RENSSAL& fiche)
{
    return fiche.FP_Identite_.Nom.text() + ' ' + fiche.FP_Identite_.Prenom.text();
}

// A spouse may bear the name of the other, whoever it is (article 225-1 of the civil code): then
// the record has that of his birth beside it.
inline QString nomDeNaissance(const auto& identite)
{
    return (identite.NomJeuneFille.isBlank() ? identite.Nom : identite.NomJeuneFille).text();
}
// Whether old forms have his name in the place of the one that he bears. They ask women for both.
inline bool estUnNomDUsage(const auto& identite)
{
    constexpr int madame = 1;
    return identite.Civilite == madame || !identite.NomJeuneFille.isBlank();
}

// "0012 ROUX", in messages and remarks.
inline QString matriculeEtNom(const QString& matricule, const QString& nom)
{
    return matricule.trimmed() + ' ' + nom;
}
inline QString matriculeEtNom(const F_SAL& salarie)
{
    return matriculeEtNom(salarie.SA_Matricule, salarie.SA_Nom);
}
inline QString matriculeEtNom(const F_RENSSAL& fiche)
{
    return matriculeEtNom(fiche.SA_Matricule, fiche.FP_Identite_.Nom);
}

// "ROUX (0012)", within a sentence, where a number before the name would count something.
inline QString nomEtMatricule(const F_SAL& salarie)
{
    return salarie.SA_Nom.text() + " (" + salarie.SA_Matricule.text().trimmed() + ')';
}

// "0012  ROUX Éloïse", in titles and reports.
inline QString identiteSalarie(const F_SAL& salarie)
{
    return matriculeEtNom(salarie.SA_Matricule, ' ' + nomComplet(salarie));
}
inline QString identiteSalarie(const F_RENSSAL& fiche)
{
    return matriculeEtNom(fiche.SA_Matricule, ' ' + nomComplet(fiche));
}

} // namespace ravo
