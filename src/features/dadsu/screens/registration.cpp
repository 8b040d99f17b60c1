#include "features/dadsu/screens/registration.h"

#include "core/session/commands.h"
#include "features/dadsu/screens/dadsu_screens.h"
#include "toolkit/common/employee_actions.h"

namespace ravo {

void registerDadsu()
{
    const auto add = [](MainCommand command, std::function<void()> run) {
        constexpr int functionsPerCommand = 100;
        command.run = std::move(run);
        command.droit = command.numero * functionsPerCommand;
        registerCommand(std::move(command));
    };
    add({.numero = 441, .travaux = {Travail::UneFois}},
        [] { LanceExplorateurDADSU(FamilleDADSU::Annuelle); });
    add({.numero = 440, .besoin = Besoin::SocieteSeule, .travaux = {Travail::UneFois}},
        [] { LanceExplorateurDADSU(FamilleDADSU::Mensuelle); });
    add({.numero = 516}, [] { LanceExplorateurDADSU(FamilleDADSU::Assurances); });
    add({.numero = 521, .prealables = {Prealable::FermerTout}}, importeDeclarationDADSU);
    add({.numero = 470}, ASSISTDADSU_Assistant);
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
