#include "core/payroll/calculation/typed_numbers.h"

#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"
#include "core/payroll/constants/constant_rules.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/overtime.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

#include <algorithm>
#include <array>

namespace ravo {
namespace {

const F_CST* variableOf(DonneesDePaie& plan, const Operand& operande)
{
    const F_CST* constante =
        operande.isCode() ? plan.BSEL_D_LitConstante(operande.code()) : nullptr;
    return constante && isVariableDuMois(*constante) ? constante : nullptr;
}

// The first variable that the constant calculates with.
const F_CST* variableBehind(DonneesDePaie& plan, const Operand& operande)
{
    const F_CST* calcul = operande.isCode() ? plan.BSEL_D_LitConstante(operande.code()) : nullptr;
    constexpr std::array calculs{ConstanteCalcul, ConstanteTest, ConstanteBareme};
    if (!calcul || std::ranges::find(calculs, calcul->CT_TypeCst) == calculs.end())
        return nullptr;
    for (const Operand* each : {&calcul->CT_Constante1, &calcul->CT_Constante2,
                                &calcul->CT_Constante3, &calcul->CT_Constante4}) {
        if (const F_CST* variable = variableOf(plan, *each))
            return variable;
    }
    return nullptr;
}

} // namespace

const Operand& operandeParDefaut(DonneesDePaie& plan, int modele, const F_RUB& rubrique,
                                 Element element)
{
    const DonneesDePaie::Modele* own = plan.modele(modele);
    const Operand* ofModel = own ? operandeDeModele(own->lignes, rubrique, element) : nullptr;
    return ofModel && ofModel->isEntered() ? *ofModel : operandeDeRubrique(rubrique, element);
}

bool isVariableDuMois(const F_CST& constante)
{
    const int options = constante.CT_Operande2;
    return constante.CT_TypeCst == ConstanteCumul && options & OptionCumul::RemisALaCloture &&
           !(options & OptionCumul::ApresRubriques) &&
           &cumulTable(constante.CT_Operande1) == &F_CUMSAL::table();
}

VariableDuNombre variableDuNombre(DonneesDePaie& plan, Class_BulletinSalarie& bulletin, int modele,
                                  const F_RUB& rubrique, Element element)
{
    if (element != Element::Nombre)
        return {};
    const Operand& parDefaut = operandeParDefaut(plan, modele, rubrique, element);
    const F_CST* variable = variableOf(plan, parDefaut);
    if (!variable) {
        // Two lines share the extra hours of a part-timer, and their contract may say how.
        if (rubrique.RU_Rubrique == Rubrique::HeuresCompl10 ||
            rubrique.RU_Rubrique == Rubrique::HeuresCompl25)
            return {};
        const F_CST* behind = variableBehind(plan, parDefaut);
        return {behind, behind != nullptr};
    }
    const auto takesItToo = [&](const F_RUB* other) {
        return other->RU_Rubrique != rubrique.RU_Rubrique &&
               LigneBulletin(bulletin, *other).estActive() &&
               variableOf(plan, operandeParDefaut(plan, modele, *other, element)) == variable;
    };
    return {variable, std::ranges::any_of(plan.rubriquesActives(), takesItToo)};
}

bool refuseNombre(const VariableDuNombre& source)
{
    if (source.fermee)
        MAIN_AfficheBoite(Boite::Information,
                          programText(u"BSVARI").arg(source.constante->CT_Intitule.text()));
    return source.fermee;
}

Operand nombreSaisi(const Class_CumulSalarie& cumuls, const F_CST& variable)
{
    const F_CUMSAL* cumul = cumuls.LireLigne<F_CUMSAL>(variable.CT_Operande1);
    if (!cumul || cumul->VB_.ElementCum.isCode() ||
        (cumul->VB_.ElementCum.value() == 0 && !(cumul->VB_.ElementCum.flags & NombreEntier)))
        return {};
    return Operand::ofValue(cumul->VB_.ElementCum.value() + cumul->VB_.ValeurEvt, Operand::Entered);
}

Operand elementSaisi(DonneesDePaie& plan, Class_BulletinSalarie& bulletin,
                     const Class_CumulSalarie& cumuls, int modele, const F_RUB& rubrique,
                     Element element)
{
    const Operand& own = LigneBulletin(bulletin, rubrique).operande(element);
    if (own.isEntered())
        return own;
    const VariableDuNombre source = variableDuNombre(plan, bulletin, modele, rubrique, element);
    return source.constante && !source.fermee ? nombreSaisi(cumuls, *source.constante) : own;
}

bool saisitNombre(Class_CumulSalarie& cumuls, const F_CST& variable, Operand nombre,
                  std::optional<double> evenements)
{
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, variable.CT_Operande1);
    if (!cumul)
        return false;
    // The calculation may still find overtime by itself: nobody has told it with its dates.
    const bool staysWhole =
        !nombre.isCode() && std::ranges::any_of(cumulsDHeuresSup, [&](auto code) {
            return variable.CT_Code.text().trimmed() == QLatin1StringView(code);
        });
    if (!nombre.isCode())
        nombre.setValue(nombre.value() - evenements.value_or(cumul->VB_.ValeurEvt));
    nombre.flags = (cumul->VB_.ElementCum.flags & ~NombreEntier) | Operand::Entered;
    if (staysWhole)
        nombre.flags |= NombreEntier;
    cumul->VB_.ElementCum = nombre;
    return CSAL_X_Ecr_Cum_Sal(cumuls, *cumul);
}

bool rendLeNombre(Class_CumulSalarie& cumuls, const F_CST& variable)
{
    F_CUMSAL* cumul = CSAL_X_Free_Cum_sal(cumuls, variable.CT_Operande1);
    if (!cumul)
        return false;
    const Byte flags = cumul->VB_.ElementCum.flags & ~NombreEntier;
    cumul->VB_.ElementCum = Operand::ofValue(0, flags | Operand::Entered);
    return CSAL_X_Ecr_Cum_Sal(cumuls, *cumul);
}

} // namespace ravo
