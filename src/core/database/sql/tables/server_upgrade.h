// Brings a base on a server to the program's layout. The files that changed are copied to a
// temporary base of the engine, their tables are made anew, and the records come back converted.
//
// It is all one transaction, the caller's if one is in progress: his own changes to the data may
// follow in it, and a failure here leaves it unable to commit.
#pragma once

#include <functional>

namespace ravo {

class Database;
class ServerDatabase;

// Fills one rebuilt file of `to` from the base that holds its old records.
using RefillFile = std::function<bool(Database& from, Database& to, int structure)>;

// Refused while another workstation has the base open. On false the base is as it was.
[[nodiscard]] bool upgradeServerBase(ServerDatabase& base, const RefillFile& refill);

} // namespace ravo
