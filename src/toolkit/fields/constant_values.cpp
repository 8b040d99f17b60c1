#include "toolkit/fields/constant_values.h"

#include "core/forms/field_text.h"
#include "toolkit/fields/edits/edit_fields.h"
#include "toolkit/fields/grids/list_grid.h"

namespace ravo {

namespace {

void montreALaPlaceDuCode(const DescripteurChamp& champ, const QString& texte)
{
    const Operand* operande = champ.donnee.operand();
    if (!operande || !operande->isCode())
        return;
    const QString code = operande->code().text().trimmed();
    if (auto* field = dynamic_cast<TEdit2*>(champ.controle))
        field->showInPlaceOf(code, texte);
    else if (auto* grid = dynamic_cast<TTableurL*>(champ.controle))
        grid->showInPlaceOf(code, texte);
}

} // namespace

void montreValeurDuCode(const DescripteurChamp& champ, double valeur)
{
    montreALaPlaceDuCode(champ, displayText(champ, valeur));
}

void montreValeurConnue(const DescripteurChamp& champ, double valeur)
{
    montreALaPlaceDuCode(champ, valeur == 0 ? QString() : displayText(champ, valeur));
}

void montreTitreDuCode(const DescripteurChamp& champ, const QString& titre)
{
    montreALaPlaceDuCode(champ, titre);
}

void montreIntituleDuCode(const DescripteurChamp& champ, const QString& intitule)
{
    auto* grid = dynamic_cast<TTableurL*>(champ.controle);
    if (grid && !intitule.isEmpty())
        grid->showInPlaceOf(champ.donnee.text().trimmed() + ' ' + intitule, intitule);
}

} // namespace ravo
