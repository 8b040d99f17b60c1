// The password prompt of a server that refuses the account of a company's connection file.
#pragma once

namespace ravo {

// Turns SQL mode on if the product folder names a server, and installs the prompt.
void initialiseSqlInstallation();

} // namespace ravo
