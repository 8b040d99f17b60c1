#include "features/care/registration.h"

namespace ravo {

void registerCare(const AccesAuxSocietes& /*acces*/) {}

} // namespace ravo
