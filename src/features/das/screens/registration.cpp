#include "features/das/screens/registration.h"

#include "features/das/screens/crc/crc_screens.h"
#include "features/das/screens/das/das_screens.h"
#include "features/das/screens/fees/fee_screens.h"

namespace ravo {

void registerAnnualDeclarations()
{
    registerBeneficiaries();
    registerFees();
    registerDas();
    registerDasCumuls();
    registerCrc();
}

} // namespace ravo
