// Small services that handlers call on the running screen, else on the active one.
#pragma once

#include "core/forms/screen_context.h"

namespace ravo {

// Enables or greys a button, and the menu item and tool of the same command.
void SUNT_ActiveBouton(bool actif, int numero);

// Shows another screen in the same window.
void SUNT_ChangeEcranActif(int numero);

// Adds these families to those shown.
void SUNT_AppliqueModesEcranActif(const JeuModes& modes);

// Redisplays these families in the screens that show the context.
void ReappliqueModes(const ContexteEcran& contexte, const JeuModes& modes);

// The EcranPere or the EcranFils of the screen; 0 when it has none.
int SUNT_EcranLie(bool pere);

// Opens a screen that has values but no handlers; any button closes it.
int SUNT_OuvreEcranSimple(int numero, FieldBinder binder = {}, const JeuModes& modes = {0, 1});

void SUNT_FixeDrapeauGlobal(bool valeur);
bool SUNT_LitDrapeauGlobal();

// Applies a field's length, decimals and mask again, after a handler changed them.
void ReformateChamp(const DescripteurChamp& champ);

} // namespace ravo
