#include "core/payroll/periods/counted_hours.h"

#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"

namespace ravo {
namespace {

PartsDuRappel partsDe(DonneesDePaie& donnees,
                      const std::function<double(int rubrique, Element)>& valeur,
                      const std::function<double(int numero)>& cumul)
{
    using namespace Rubrique;
    double heuresSup = 0;
    for (const int rubrique : {HeuresSupDuContrat, HeuresSup10, HeuresSup25, HeuresSup50,
                               HeuresCompl10, HeuresCompl25, HeuresSupDuRappel})
        heuresSup += valeur(rubrique, Element::MontantSalarial);
    const auto nomme = [&](const char* code) {
        const F_CST* constante = donnees.BSEL_D_LitConstante(code); // an older plan may lack it
        return constante ? cumul(constante->CT_Operande1) : 0;
    };
    const double exonere = valeur(ExonerationApprenti, Element::Base);
    const bool toutExonere = exonere != 0 && exonere >= cumul(Cumul::Brut);
    return {{nomme("RG_SMICS"), heuresSup, valeur(DeductionHeuresSup, Element::MontantPatronal),
             exonere, toutExonere ? nomme("PREV_PAT") : 0}};
}

} // namespace

PartsDuRappel partsDuBulletinOuvert(FileOwner& fichiers)
{
    const auto donnees = donneesDePaie(fichiers);
    const auto valeur = [&](int code, Element element) {
        const F_RUB* rubrique = donnees->rubrique(code);
        const LigneBulletin ligne(Get_PBulletinSalarie(fichiers), rubrique ? *rubrique : F_RUB());
        return ligne && ligne.has(element) ? ligne.valeur(element).get() : 0;
    };
    return partsDe(*donnees, valeur, [&](int numero) {
        const F_CUMSAL* cumul = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(fichiers), numero);
        return cumul ? cumul->VB_.ValeurCum_.Intermediaire.get() : 0;
    });
}

PartsDuRappel partsDuBulletin(FileOwner& fichiers, const BulletinPaye& paye)
{
    const auto donnees = donneesDePaie(fichiers);
    const auto valeur = [&](int code, Element element) {
        const LignePayee* ligne = paye.ligne(code);
        return ligne ? ligne->valeurs[std::size_t(element)] : 0;
    };
    return partsDe(*donnees, valeur, [&](int numero) {
        const auto cumul = paye.cumuls.find(numero);
        return cumul == paye.cumuls.end() ? 0 : cumul->second;
    });
}

} // namespace ravo
