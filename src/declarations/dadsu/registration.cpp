#include "declarations/dadsu/registration.h"

#include "declarations/dadsu/dadsu_screens.h"
#include "screens/common/employee_actions.h"
#include "session/commands.h"

namespace ravo {

void registerDadsu()
{
    registerCommand({.numero = 441, .run = [] { LanceExplorateurDADSU(FamilleDADSU::Annuelle); }});
    registerCommand({.numero = 440, .run = [] { LanceExplorateurDADSU(FamilleDADSU::Mensuelle); }});
    registerCommand(
        {.numero = 516, .run = [] { LanceExplorateurDADSU(FamilleDADSU::Assurances); }});
    registerCommand({.numero = 521, .run = importeDeclarationDADSU});
    registerEmployeeAction(ActionSalarie::DeclarationAnnuelle, [](const DemandeSalarie&) {
        LancePreparationDADSU(FamilleDADSU::Annuelle);
    });
    declareImportSample();
    declareExplorerSamples();
    declarePreparationSamples();
}

} // namespace ravo
