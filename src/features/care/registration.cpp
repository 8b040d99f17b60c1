#include "features/care/registration.h"

#include "features/care/checks.h"
#include "features/care/currency_screens.h"
#include "features/care/reduced_edition_assistant.h"
#include "features/care/server_conversion_assistant.h"

namespace ravo {

void registerCare(const AccesAuxSocietes& acces)
{
    registerCoherenceCheck();
    registerValueCheck();
    registerServerConversion(acces);
    declareReducedEditionSamples();
    registerCurrencyConversion();
}

} // namespace ravo
