#include "features/employees/list/list_filters.h"

#include "core/database/file_set.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/runtime/text_forms.h"
#include "toolkit/common/code_fields.h"

namespace ravo {

ShortString<10> codeDAffectation(const F_SAL& salarie, int genre)
{
    switch (genre) {
    case GenreCritere::Departement:
        return salarie.OR_Departement;
    case GenreCritere::Service:
        return salarie.OR_Service;
    case GenreCritere::Unite:
        return salarie.OR_Unite;
    case GenreCritere::Categorie:
        return salarie.OR_Categorie;
    default:
        return salarie.ET_Etablissement;
    }
}

bool Affectation::contient(const F_SAL& salarie) const
{
    return genre == 0 || codeDAffectation(salarie, genre) == code;
}

QString Affectation::libelle() const
{
    if (genre == GenreCritere::Etablissement)
        return libelleCode(NatureCode::Etablissement, code);
    return libelleCode(NatureCode::UniteOrganisation, code, genre - GenreCritere::Departement);
}

bool estPresent(const F_SAL& salarie)
{
    return salarie.SA_Etat_Paie != EtatPaie::HorsPaie && salarie.SA_Etat_Paie != EtatPaie::Parti;
}

bool acceptEtat(FiltreEtat filtre, const F_SAL& salarie)
{
    const Byte etat = salarie.SA_Etat_Paie;
    const bool enSommeil = salarie.SA_MiseEnSommeil;
    const bool calcule = isCalculated(salarie);
    switch (filtre) {
    case FiltreEtat::EnPaie:
        return estPresent(salarie) && !enSommeil;
    case FiltreEtat::EnSommeil:
        return enSommeil;
    case FiltreEtat::Partis:
        return etat == EtatPaie::Parti;
    case FiltreEtat::HorsPaie:
        return etat == EtatPaie::HorsPaie;
    case FiltreEtat::Calcules:
        return calcule;
    case FiltreEtat::ACalculer:
        return estPresent(salarie) && !calcule && !enSommeil;
    default:
        return true;
    }
}

QString cleDeTri(const F_SAL& salarie, const F_SEL& criteres)
{
    constexpr QChar separator = u'\1';
    QString key;
    for (const Critere& critere : criteresDe(criteres)) {
        if (isCritereDAffectation(critere.No))
            key += foldText(valeurDuCritere(salarie, critere.No)) + separator;
        else if (critere.No != GenreCritere::Matricule)
            key += foldText(salarie.SA_Nom.text()) + separator + foldText(salarie.SA_Prenom.text());
    }
    return key;
}

} // namespace ravo
