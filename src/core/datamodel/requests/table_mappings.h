// How the company's files lie on SQL tables.
#pragma once

namespace ravo {

// Gives every table of the company dictionary its mapping. Once, before a company opens.
void RegistreTablesSQL();

} // namespace ravo
