#include "declarations/das-crc/registration.h"

#include "declarations/das-crc/fees/fee_screens.h"

namespace ravo {

void registerAnnualDeclarations()
{
    registerBeneficiaries();
    registerFees();
}

} // namespace ravo
