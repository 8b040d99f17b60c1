#include "core/forms/screen.h"

namespace ravo {

namespace {
const RunningScreen* running = nullptr;
TMDIChildDeBase* active = nullptr;
} // namespace

TMDIChildDeBase* FenetreEnTraitement()
{
    return running ? running->ecran_ : nullptr;
}

TMDIChildDeBase* EcranActif()
{
    return active;
}

void FixeEcranActif(TMDIChildDeBase* ecran)
{
    active = ecran;
}

TMDIChildDeBase* EcranCourant()
{
    return running ? running->ecran_ : active;
}

RunningScreen::RunningScreen(TMDIChildDeBase* ecran)
    : ecran_(ecran), outer_(running), scope_(ecran ? ecran->handlers() : HandlerTable::startup())
{
    running = this;
}

RunningScreen::~RunningScreen()
{
    running = outer_;
}

} // namespace ravo
