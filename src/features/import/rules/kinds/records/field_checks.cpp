#include "features/import/rules/kinds/records/field_checks.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CST.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/forms/handler_tables.h"
#include "core/forms/input_masks.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/platform/switches.h"
#include "core/printing/import/line_import.h"
#include "core/runtime/text_forms.h"
#include "features/import/rules/report.h"

namespace ravo {

using namespace ErreurImportation;

void checkChamp(int numero, std::function<bool(const ChampLu&)> controle, bool memeVide)
{
    const auto before = std::make_shared<ValueCopy>();
    SAISVARS_AjouteProcChamp(numero, [=, controle = std::move(controle)](FieldCall& call) {
        if (call.event == FieldEvent::Print4)
            *before = ValueCopy(call.value);
        if (call.event != FieldEvent::Print5 || (!memeVide && isBlank(IMPORTE_TexteDuChamp())))
            return Answer::Yes;
        return yesIf(controle(
            {call.value, call.field.Code.toInt(), [&] { before->storeInto(call.value); }}));
    });
}

bool keep(const ChampLu& champ, int erreur)
{
    IMPORTE_FixeErreur(erreur);
    champ.reprend();
    return true;
}

bool refuseChamp(int erreur)
{
    IMPORTE_FixeErreur(erreur);
    return false;
}

QString codeSousMasque(int masque, const QString& texte)
{
    const QString code = codeSousMasqueDeSociete(masque, texte);
    return MASQUE_Verifie(masque, code) ? sansBlancDevant(masque, code) : QString();
}

QString sansBlancDevant(int masque, const QString& code)
{
    const bool misplaced = code.startsWith(u' ') && !isBlank(code) &&
                           !MASQUE_Lit(masque).cadreADroite &&
                           !ParametrePresent(u"/IMPEXT", Qt::CaseInsensitive);
    return misplaced ? QString() : code;
}

bool isCalculated(std::initializer_list<const Operand*> facteurs)
{
    return std::ranges::any_of(facteurs, [](const Operand* facteur) {
        return facteur->isEntered() && (facteur->isCode() || facteur->value() != 0);
    });
}

int refusElement(const F_RUB& rubrique, int element)
{
    constexpr int typedAmount = 15;
    constexpr int amount = int(Element::MontantSalarial);
    static const std::map<int, std::set<int>> unused = {
        {0, {4, 8, 11, 15, 16}}, {1, {2, 6, 12, 15, 16}}, {2, {1, 5, 15, 16}}};
    if (const auto formulas = unused.find(element);
        formulas != unused.end() && formulas->second.contains(rubrique.RU_Formule))
        return rubrique.RU_Formule == typedAmount ? MontantSeul : SansFormule;
    if (element > int(Element::MontantSalarial) && rubrique.RU_type != RubriqueCotisation)
        return PasUneCotisation;
    const Operand& operande = operandeDeRubrique(rubrique, Element(element));
    if (!(operande.flags & IndicateurElement::Inutilise))
        return 0;
    return element == amount && refusElement(rubrique, int(Element::Nombre)) == 0 ? MontantDuNombre
                                                                                  : NonImportable;
}

bool constanteExiste(const Operand& operande)
{
    if (!operande.isCode())
        return true;
    const auto constantes = openFile<F_CST>();
    BSEL_D_PoseCleConstante(*constantes, operande.code(), 0);
    return found(SCHERCHER(constantes, 1));
}

} // namespace ravo
