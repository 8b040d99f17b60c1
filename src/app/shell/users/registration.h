#pragma once

namespace ravo {

// The commands and screens of users, rights and connections.
void registerUsers();

} // namespace ravo
