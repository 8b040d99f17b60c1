// The formula of an item, and the elements that it combines.
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_elements.h"
#include "core/payroll/constants/constant_texts.h"
#include "core/payroll/constants/dated_figures.h"
#include "core/payroll/constants/payslip_line.h"
#include "features/parameters/constants/constant_codes.h"
#include "features/parameters/items/item_record.h"

namespace ravo {
namespace {

using enum Element;

enum Champ { Valeur = 6, Indicateur = 18, Importable = 19 };
// In each of these groups, the field number is that of the element.
enum Groupe { Valeurs = 100, Indicateurs = 102, Importables = 105, Intitules = 106 };

constexpr int formuleNombreBaseTaux = 3;

// The title of the constant that an element names, with its number when it is a plain one.
QString describe(const Operand& operand)
{
    const auto constante = operand.isCode() ? readConstante(operand.code().text()) : std::nullopt;
    if (!constante)
        return {};
    const QString title = constante->CT_Intitule;
    DonneesDePaie donnees;
    const Operand* given = valeurDonnee(donnees, *constante, figuresDuMois());
    return given ? title + " = " + LibelleOperande(*given) : title;
}

} // namespace

void FicheRubrique::declareCalculationFields()
{
    const auto operand = [this](int element) -> Operand& {
        return operandeDeRubrique(fiche, Element(element));
    };
    bindGroup(Valeurs, [=](int element) { return ValueRef(operand(element)); });
    bindGroup(Indicateurs, [=](int element) { return ValueRef(operand(element).flags); });
    bindGroup(Importables, [this](int element) { return ValueRef(importable_.at(element)); });
    bindGroup(Intitules, [this](int element) { return ValueRef(intitules_.at(element)); });

    onField(fiche.RU_Formule, [this](FieldCall& call) {
        if (!call.validating())
            return creating() ? Answer::Yes : Answer::Disabled;
        if (!call.changed())
            return Answer::Yes;
        formuleChoisie_ = true;
        setFormule(int(call.value.integer()));
        return Answer::YesRedisplay;
    });
    onField(Valeur,
            [this](FieldCall& call) { return elementField(call, Element(call.field.CodeChamp)); });

    const auto state = [this](const FieldCall& call) {
        return call.validating() || elementShown(fiche.RU_Formule, Element(call.field.CodeChamp))
                   ? Answer::Yes
                   : Answer::Disabled;
    };
    onField(Indicateur, state);
    onField(Importable, [=](FieldCall& call) {
        if (call.validating())
            setIndicateurElement(operand(call.field.CodeChamp), IndicateurElement::Inutilise,
                                 call.value.integer() == 0);
        return state(call);
    });
    onValidate(fiche.RU_RapportsTBTC, [this](FieldCall& call) {
        if (creating() && call.changed() && call.value.integer() != 0) {
            setIndicateurElement(fiche.RU_PlafondTB, IndicateurElement::Monetaire, true);
            setIndicateurElement(fiche.RU_PlafondTC, IndicateurElement::Monetaire, true);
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
        intitules_[int(element)] = describe(*call.value.operand());
    if (isAmount(element) && fiche.RU_Formule != FormuleMontant)
        return fiche.RU_Formule == FormuleTotal ? Answer::Totalled : Answer::Calculated;
    return elementShown(fiche.RU_Formule, element) ? Answer::Yes : Answer::ExtendedDisabled;
}

void FicheRubrique::proposeFormule()
{
    setFormule(isCotisation()                  ? FormuleBaseParTaux
               : fiche.RU_type == RubriqueBrut ? formuleNombreBaseTaux
                                               : FormuleMontant);
}

void FicheRubrique::setFormule(int formule)
{
    fiche.RU_Formule = Byte(formule);
    setDefautsDuType(fiche);
    initialiseElements(fiche);
    if (isCotisation() && elementShown(formule, Base))
        operandeDeRubrique(fiche, Base).setCode(fiche.RU_BaseCotisation.code());
    readIndicateurs();
}

void FicheRubrique::readIndicateurs()
{
    for (const Element element : elementsDUneRubrique)
        importable_[int(element)] =
            !(operandeDeRubrique(fiche, element).flags & IndicateurElement::Inutilise);
}

} // namespace ravo
