#include "toolkit/windows/screen_services.h"

#include "toolkit/windows/screen_window.h"

namespace ravo {

namespace {
bool drapeauGlobal = false;
}

void SUNT_ActiveBouton(bool actif, int numero)
{
    if (TMyMDIChild* ecran = TMyMDIChild::current())
        ecran->AutoriseBouton(numero, actif);
}

void SUNT_ChangeEcranActif(int numero)
{
    if (TMyMDIChild* ecran = TMyMDIChild::current())
        ecran->ChangeEcran(numero);
}

void SUNT_AppliqueModesEcranActif(const JeuModes& modes)
{
    if (TMyMDIChild* ecran = TMyMDIChild::current())
        ecran->AppliqueModes(modes);
}

void ReappliqueModes(const ContexteEcran& contexte, const JeuModes& modes)
{
    for (TMyMDIChild* ecran : TMyMDIChild::openScreens()) {
        if (&ecran->Contexte() == &contexte)
            ecran->ReappliqueModes(modes);
    }
}

int SUNT_EcranLie(bool pere)
{
    const TMDIChildDeBase* ecran = EcranCourant();
    if (!ecran)
        return 0;
    return pere ? ecran->Entete().EcranPere : ecran->Entete().EcranFils;
}

int SUNT_OuvreEcranSimple(int numero, FieldBinder binder, const JeuModes& modes)
{
    return OuvreEcran(numero, std::make_shared<ContexteEcran>(),
                      {.modes = modes, .binder = std::move(binder), .suspendCaller = false});
}

void SUNT_FixeDrapeauGlobal(bool valeur)
{
    drapeauGlobal = valeur;
}

bool SUNT_LitDrapeauGlobal()
{
    return drapeauGlobal;
}

void ReformateChamp(const DescripteurChamp& champ)
{
    if (champ.controle)
        champ.controle->FixeFormat();
}

} // namespace ravo
