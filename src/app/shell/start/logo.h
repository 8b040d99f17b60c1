// The picture that shows for a moment when the program starts, unless "/NOSPLASH" is given.
#pragma once

namespace ravo {

void NPRG_AfficheLogo();

} // namespace ravo
