#include "declarations/dadsu/registration.h"

#include "declarations/dadsu/dadsu_screens.h"
#include "session/commands.h"

namespace ravo {

void registerDadsu()
{
    registerCommand({.numero = 441, .run = [] { LanceExplorateurDADSU(FamilleDADSU::Annuelle); }});
    registerCommand({.numero = 440, .run = [] { LanceExplorateurDADSU(FamilleDADSU::Mensuelle); }});
    registerCommand(
        {.numero = 516, .run = [] { LanceExplorateurDADSU(FamilleDADSU::Assurances); }});
    declareExplorerSamples();
    declarePreparationSamples();
}

} // namespace ravo
