#include "features/dadsu/screens/registration.h"

#include "core/session/commands.h"
#include "features/dadsu/screens/dadsu_screens.h"
#include "toolkit/common/employee_actions.h"

namespace ravo {

void registerDadsu()
{
    const auto add = [](int numero, std::function<void()> run,
                        std::vector<Prealable> prealables = {}) {
        constexpr int functionsPerCommand = 100;
        registerCommand({.numero = numero,
                         .prealables = std::move(prealables),
                         .run = std::move(run),
                         .droit = numero * functionsPerCommand});
    };
    add(441, [] { LanceExplorateurDADSU(FamilleDADSU::Annuelle); });
    add(440, [] { LanceExplorateurDADSU(FamilleDADSU::Mensuelle); });
    add(516, [] { LanceExplorateurDADSU(FamilleDADSU::Assurances); });
    add(521, importeDeclarationDADSU, {Prealable::FermerTout});
    add(470, ASSISTDADSU_Assistant);
    registerEmployeeAction(ActionSalarie::DeclarationAnnuelle, [](const DemandeSalarie&) {
        LancePreparationDADSU(FamilleDADSU::Annuelle);
    });
    registerSenders();
    declareAssistantSample();
    declareImportSample();
    declareExplorerSamples();
    declarePreparationSamples();
}

} // namespace ravo
