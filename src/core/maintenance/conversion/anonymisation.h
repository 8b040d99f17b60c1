// Turns the open company into test data: invented names, numbers and addresses in place of those of
// its people, contacts, establishments and banks.
#pragma once

namespace ravo {

// The alerts call this each time they open. It does nothing unless the program was started with
// "/CONVERTDOSSIER", the product folder has the file of names "ListeDesNoms.txt" and the user
// agrees. All or nothing: one transaction, then the files that hold real names are deleted.
void CONVERSION_X_ConvertitDossier();

} // namespace ravo
