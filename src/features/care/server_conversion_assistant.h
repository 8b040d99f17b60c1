// The assistant that takes a company to the installation's database server.
#pragma once

namespace ravo {

struct AccesAuxSocietes;

void registerServerConversion(const AccesAuxSocietes& acces);

} // namespace ravo
