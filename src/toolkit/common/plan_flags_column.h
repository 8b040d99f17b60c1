// The column in which those who maintain the standard plan see the flags of a list's records.
#pragma once

#include "core/runtime/texts.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/lists/list_context.h"

namespace ravo {

// Where the list binds the letters of the row being shown.
constexpr int groupeDuPlan = 200;
constexpr int champDuPlan = 1;

// For init().
inline void addColonneDuPlan(const ContexteListe& liste)
{
    DescripteurChamp champ;
    champ.TypeChamp = FieldKind::Text;
    champ.CodeFile = groupeDuPlan;
    champ.CodeChamp = champDuPlan;
    if (TList2* controle = liste.checkListe())
        controle->AjouteColonne(champ, programText(u"PLNCOL"));
}

} // namespace ravo
