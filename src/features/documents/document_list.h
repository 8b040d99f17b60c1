// The documents that were prepared for the employees: to see one again, to print several in one go,
// and to send the hiring declarations.
#pragma once

namespace ravo {

void SALIV_L_ListeDocuments();

} // namespace ravo
