#include "core/payroll/accounting/copied_item.h"

#include "core/database/company/bases.h"
#include "core/payroll/accounting/entry_models.h"

#include <algorithm>

namespace ravo {
namespace {

std::vector<F_MOD> prisesSansLaCopie(int rubrique, int copie)
{
    std::vector<F_MOD> prises, siennes;
    for (const F_MOD& prise : records(openFile<F_MOD>(), 1)) {
        const int code = prise.MO_CodeElement.text().trimmed().toInt();
        const bool takesAnItem = prise.MO_TypeModelisation == 0 &&
                                 prise.MO_TypeElement < ElementComptable::CleRubrique &&
                                 !isConstante(prise);
        if (takesAnItem && code == rubrique)
            prises.push_back(prise);
        else if (takesAnItem && code == copie)
            siennes.push_back(prise);
    }
    std::erase_if(prises, [&](const F_MOD& prise) {
        return std::ranges::any_of(siennes, [&](const F_MOD& sienne) {
            return sienne.MO_NoLien == prise.MO_NoLien && sienne.MO_NoLigne == prise.MO_NoLigne &&
                   sienne.MO_TypeElement == prise.MO_TypeElement;
        });
    });
    return prises;
}

} // namespace

QStringList comptesSansLaCopie(int rubrique, int copie)
{
    QStringList comptes;
    const auto ecritures = openFile<F_ECR>();
    for (const F_MOD& prise : prisesSansLaCopie(rubrique, copie)) {
        UTILGA_PrepareCleEnteteEcriture(*ecritures, typeModele, prise.MO_NoLien, prise.MO_NoLigne);
        const QString compte = found(SCHERCHER(ecritures, 1))
                                   ? ecritures->EG_CompteGeneral.text().trimmed()
                                   : QString();
        if (!compte.isEmpty() && !comptes.contains(compte))
            comptes << compte;
    }
    return comptes;
}

bool joinsSesEcritures(int rubrique, int copie)
{
    const auto montants = openFile<F_MOD>();
    return std::ranges::all_of(prisesSansLaCopie(rubrique, copie), [&](const F_MOD& prise) {
        *montants = prise;
        montants.setRecordNumber(0);
        montants->MO_CodeElement = QString::number(copie);
        return written(SCREER(montants));
    });
}

} // namespace ravo
