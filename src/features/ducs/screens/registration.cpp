#include "features/ducs/screens/registration.h"

#include "core/platform/settings.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/ducs/screens/ducs_generation.h"
#include "features/ducs/screens/ducs_screens.h"

namespace ravo {

namespace {

// Whoever declares to the funds here might think that it is all he owes them.
void tellOnceAboutDSN()
{
    const QString told = "Declarations/DSN";
    if (userSettings().value(told).toBool())
        return;
    MAIN_AfficheBoite(Boite::Information, programText(u"DUCDSN"));
    userSettings().setValue(told, true);
}

void openDeclarations()
{
    tellOnceAboutDSN();
    DUCS_L_GereDeclarations();
}

} // namespace

void registerDucs()
{
    registerCommand({.numero = 186,
                     .prealables = {Prealable::Societe},
                     .besoin = Besoin::SocieteSeule,
                     .travaux = {Travail::LectureDuPlan},
                     .run = openDeclarations});
    declareDucsListSamples();
    declareDucsRecordSamples();
    declareDucsRunSamples();
    declareDucsQuestionSamples();
    declareDucsGenerationSamples();
}

} // namespace ravo
