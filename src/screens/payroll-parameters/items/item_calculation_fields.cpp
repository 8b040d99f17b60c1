// The formula of an item, and the elements that it combines.
#include "payroll/calculation/item_cumuls.h"
#include "payroll/calculation/payslip_line.h"
#include "screens/payroll-parameters/constants/constant_codes.h"
#include "screens/payroll-parameters/items/item_record.h"

namespace ravo {
namespace {

using enum Element;

enum Champ { Valeur = 6, Formule = 15, Indicateur = 18, Saisissable = 19, RapportsEnMontants = 41 };
// In each of these groups, the field number is that of the element.
enum Groupe { Valeurs = 100, Indicateurs = 102, Saisissables = 105, Intitules = 106 };

constexpr int formuleNombreBaseTaux = 3;
constexpr std::array lignes{Nombre,          Base,         TauxSalarial,
                            MontantSalarial, TauxPatronal, MontantPatronal};
constexpr std::array limites{Plafond, Plancher, RapportTB, RapportTC, BaseCotisation};

bool isAmount(Element element)
{
    return element == MontantSalarial || element == MontantPatronal;
}

// A total shows its amounts, although it does not calculate them.
bool isUsed(int formule, Element element)
{
    return isAmount(element) || formulaUses(formule, element);
}

void setFlag(Operand& operand, Byte flag, bool on)
{
    operand.flags = on ? operand.flags | flag : operand.flags & ~flag;
}

void resetFlags(F_RUB& rubrique, Element element)
{
    const int formule = rubrique.RU_Formule;
    const bool used = isUsed(formule, element);
    // Without a base, an amount is a quantity times a rate: not money, and not to be typed.
    const bool quantity =
        isAmount(element) && formulaUses(formule, Nombre) && !formulaUses(formule, Base);
    const bool plainNumber =
        element == Nombre || element == TauxSalarial || element == TauxPatronal;
    Operand& operand = operandeDeRubrique(rubrique, element);
    if (element <= MontantPatronal)
        operand = Operand::ofValue(0, used ? IndicateurElement::Totalise : 0);
    setFlag(operand, IndicateurElement::Monetaire, used && !quantity && !plainNumber);
    setFlag(operand, IndicateurElement::Inutilise, !used || quantity);
}

} // namespace

void FicheRubrique::declareCalculationFields()
{
    const auto operand = [this](int element) -> Operand& {
        return operandeDeRubrique(fiche, Element(element));
    };
    bindGroup(Valeurs, [=](int element) { return ValueRef(operand(element)); });
    bindGroup(Indicateurs, [=](int element) { return ValueRef(operand(element).flags); });
    bindGroup(Saisissables, [this](int element) { return ValueRef(saisissable_.at(element)); });
    bindGroup(Intitules, [this](int element) { return ValueRef(intitules_.at(element)); });

    onField(Formule, [this](FieldCall& call) {
        if (!call.validating())
            return creating() ? Answer::Yes : Answer::Disabled;
        if (!call.changed())
            return Answer::Yes;
        formuleChoisie_ = true;
        fixeFormule(int(call.value.integer()));
        return Answer::YesRedisplay;
    });
    onField(Valeur,
            [this](FieldCall& call) { return elementField(call, Element(call.field.CodeChamp)); });

    const auto state = [this](const FieldCall& call) {
        return call.validating() || isUsed(fiche.RU_Formule, Element(call.field.CodeChamp))
                   ? Answer::Yes
                   : Answer::Disabled;
    };
    onField(Indicateur, state);
    onField(Saisissable, [=](FieldCall& call) {
        if (call.validating())
            setFlag(operand(call.field.CodeChamp), IndicateurElement::Inutilise,
                    call.value.integer() == 0);
        return state(call);
    });
    onValidate(RapportsEnMontants, [this](FieldCall& call) {
        if (creating() && call.changed() && call.value.integer() != 0) {
            setFlag(fiche.RU_PlafondTB, IndicateurElement::Monetaire, true);
            setFlag(fiche.RU_PlafondTC, IndicateurElement::Monetaire, true);
        }
        return Answer::YesRedisplay;
    });
}

Answer FicheRubrique::elementField(FieldCall& call, Element element)
{
    if (call.validating()) {
        const Answer answer = CST_ControleCodeConstante(call, CST_CodeHorsEdition);
        return answer == Answer::Yes && call.changed() ? Answer::YesRedisplay : answer;
    }
    if (call.displaying())
        intitules_[int(element)] = intituleConstante(*call.value.operand());
    if (isAmount(element) && fiche.RU_Formule != FormuleMontant)
        return fiche.RU_Formule == FormuleTotal ? Answer::Totalled : Answer::Calculated;
    return isUsed(fiche.RU_Formule, element) ? Answer::Yes : Answer::ExtendedDisabled;
}

void FicheRubrique::proposeFormule()
{
    fixeFormule(estCotisation()                 ? FormuleBaseParTaux
                : fiche.RU_type == RubriqueBrut ? formuleNombreBaseTaux
                                                : FormuleMontant);
}

void FicheRubrique::fixeFormule(int formule)
{
    fiche.RU_Formule = Byte(formule);
    fixeDefautsDuType(fiche);
    for (const Element element : lignes)
        resetFlags(fiche, element);
    for (const Element element : limites)
        resetFlags(fiche, element);
    litIndicateurs();
}

void FicheRubrique::litIndicateurs()
{
    for (int element = 0; element < nbElements; ++element) {
        if (Element(element) != Assiette)
            saisissable_[element] =
                !(operandeDeRubrique(fiche, Element(element)).flags & IndicateurElement::Inutilise);
    }
}

} // namespace ravo
