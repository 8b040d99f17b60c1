#include "features/ducs/screens/registration.h"

#include "core/session/commands.h"
#include "features/ducs/screens/ducs_generation.h"
#include "features/ducs/screens/ducs_screens.h"

namespace ravo {

void registerDucs()
{
    registerCommand({.numero = 186,
                     .prealables = {Prealable::Societe},
                     .besoin = Besoin::SocieteSeule,
                     .travaux = {Travail::LectureDuPlan},
                     .run = DUCS_L_GereDeclarations});
    declareDucsListSamples();
    declareDucsRecordSamples();
    declareDucsRunSamples();
    declareDucsQuestionSamples();
    declareDucsGenerationSamples();
}

} // namespace ravo
