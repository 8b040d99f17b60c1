#include "declarations/das-crc/screens/registration.h"

#include "declarations/das-crc/screens/fees/fee_screens.h"

namespace ravo {

void registerAnnualDeclarations()
{
    registerBeneficiaries();
    registerFees();
}

} // namespace ravo
