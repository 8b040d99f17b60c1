#include "declarations/das-crc/screens/registration.h"

#include "declarations/das-crc/screens/crc/crc_screens.h"
#include "declarations/das-crc/screens/das/das_screens.h"
#include "declarations/das-crc/screens/fees/fee_screens.h"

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
