#include "toolkit/fields/constant_values.h"

#include "core/forms/field_text.h"
#include "toolkit/fields/edits/edit_fields.h"
#include "toolkit/fields/grids/list_grid.h"

namespace ravo {

namespace {

void montreALaPlaceDe(const QString& code, const DescripteurChamp& champ, const QString& texte)
{
    if (auto* field = dynamic_cast<TEdit2*>(champ.controle))
        field->showInPlaceOf(code, texte);
    else if (auto* grid = dynamic_cast<TTableurL*>(champ.controle))
        grid->showInPlaceOf(code, texte);
}

void montreALaPlaceDuCode(const DescripteurChamp& champ, const QString& texte)
{
    const Operand* operande = champ.donnee.operand();
    if (operande && operande->isCode())
        montreALaPlaceDe(operande->code().text().trimmed(), champ, texte);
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
    if (!intitule.isEmpty())
        montreALaPlaceDe(champ.donnee.text().trimmed(), champ, intitule);
}

} // namespace ravo
