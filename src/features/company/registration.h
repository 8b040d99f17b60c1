// The commands and choosers of the company's own settings.
#pragma once

namespace ravo {

void registerCompanyScreens();

} // namespace ravo
