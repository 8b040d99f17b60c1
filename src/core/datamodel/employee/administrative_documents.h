// The certificates and declarations kept for an employee: one file for each kind.
#pragma once

#include "core/database/file_set.h"
#include "core/runtime/stored_types.h"

namespace ravo {

enum class GenreDocument : Byte {
    FicheAssedic = 100,
    AttestationMaladie = 101,
    SoldeDeToutCompte = 103,
    DeclarationEmbauche = 104,
    AttestationAccident = 105,
};

// What the records of all five files begin with: their key.
struct TEnteteDocument {
    RecordPosition NoEnreg;
    UInt16 SA_No_Salarie;
    GenreDocument Entite{};
    Day DateAttestation;
};

// The set's file for this kind, with the key of the employee's first document in its buffer. A kind
// that has no file of its own uses `autre`.
File<TEnteteDocument> SALIV_PrepareCle(TBaseF& set, int numero, GenreDocument genre,
                                       const RecordFile& autre = {});

} // namespace ravo
