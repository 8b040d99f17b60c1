#include "core/payroll/calculation/late_situation.h"

#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/runtime/amounts.h"

namespace ravo {
namespace {

// False when the payslip has no room for it.
bool addsLine(Class_BulletinSalarie& bulletin, const F_RUB& rubrique)
{
    const auto activate = [&](auto* ligne, auto body) {
        if (!ligne)
            return false;
        (ligne->*body).Sal_Active = 1;
        return BSal_x_ecr_rub_sal(bulletin, *ligne);
    };
    const int code = rubrique.RU_Rubrique;
    return rubrique.RU_type == RubriqueCotisation
               ? activate(BSal_x_Free_rub_sal<F_COTSAL>(bulletin, code), &F_COTSAL::CB_Rub_)
               : activate(BSal_x_Free_rub_sal<F_BNSSAL>(bulletin, code), &F_BNSSAL::RB_Rub_);
}

bool estTapee(const LigneBulletin& ligne)
{
    return ligne.estActive() &&
           std::ranges::any_of(std::array{Element::MontantSalarial, Element::MontantPatronal},
                               [&](Element share) {
                                   return ligne.has(share) && ligne.operande(share).isTyped() &&
                                          !estRepris(ligne.operande(share));
                               });
}

bool aUneCotisationTapee(const ContexteEvaluation& contexte)
{
    return std::ranges::any_of(contexte.donnees->rubriquesActives(), [&](const F_RUB* rubrique) {
        return rubrique->RU_type == RubriqueCotisation &&
               estTapee(LigneBulletin(*contexte.bulletin, *rubrique));
    });
}

} // namespace

CalculDesCotisations& calculDesCotisations()
{
    static CalculDesCotisations calcul;
    return calcul;
}

CotisationsEnRetard cotisationsARegler(const ContexteEvaluation& contexte)
{
    const DayNumber depuis = contexte.fiche->FP_SituationRevueDepuis;
    if (depuis == 0 || !calculDesCotisations())
        return {};
    CotisationsEnRetard retard = calculDesCotisations()(*contexte.salarie, depuis);
    if (aUneCotisationTapee(contexte))
        retard.inconnus.clear(); // the user has seen to them
    return retard;
}

void regleLesCotisations(ContexteEvaluation& contexte, const CotisationsEnRetard& retard)
{
    for (const auto& [code, parts] : retard.dues) {
        const F_RUB* rubrique = contexte.donnees->rubrique(code);
        if (!rubrique)
            continue;
        const bool isHis = LigneBulletin(*contexte.bulletin, *rubrique).estActive();
        if (!isHis && !addsLine(*contexte.bulletin, *rubrique))
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        const int flags =
            Operand::Entered | IndicateurElement::Repris | (isHis ? 0 : IndicateurElement::Ajoute);
        for (const auto& [element, due] : {std::pair(Element::MontantSalarial, parts.salariale),
                                           {Element::MontantPatronal, parts.patronale}}) {
            if (!ligne.has(element) || ligne.operande(element).isEntered() || (isHis && due == 0))
                continue;
            const double sien = isHis ? ligne.valeur(element).get() : 0;
            ligne.operande(element) = Operand::ofValue(
                ArrondiDecimales(contexte.decimales.montant, sien + due), Byte(flags));
        }
        ligne.store();
    }
}

} // namespace ravo
