// The fields of the old screens: what they show on their line, and how they are typed.
#pragma once

#include "core/forms/field_descriptor.h"
#include "core/forms/text-mode/text_editors.h"

namespace ravo {

// At the field's column and line, in its length. A choice shows its mark and its label: "(•) Oui"
// for the one that a byte holds, "[*] Oui" for each member of a set.
void SAISVARS_AfficheChamp(EcranTexte& ecran, const DescripteurChamp& champ);
// Changes the field's value, in its zone. A number that its type cannot hold is not stored.
ToucheGrille SAISVARS_SaisitChamp(SaisieGrille saisie, const DescripteurChamp& champ);

} // namespace ravo
