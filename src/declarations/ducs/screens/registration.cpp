#include "declarations/ducs/screens/registration.h"

#include "declarations/ducs/screens/ducs_generation.h"
#include "declarations/ducs/screens/ducs_screens.h"
#include "session/commands.h"

namespace ravo {

void registerDucs()
{
    registerCommand(
        {.numero = 186, .prealables = {Prealable::Societe}, .run = DUCS_L_GereDeclarations});
    declareDucsListSamples();
    declareDucsRecordSamples();
    declareDucsRunSamples();
    declareDucsQuestionSamples();
    declareDucsGenerationSamples();
}

} // namespace ravo
