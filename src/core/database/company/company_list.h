// The list of companies, seen as one object that holds the fields of its current record.
#pragma once

#include "core/database/record_file.h"
#include "core/runtime/stored_types.h"
#include "core/runtime/value_ref.h"

namespace ravo {

struct CompanyListRecord {
    RecordPosition NoEnreg;
    ShortString<4> Code; // for a company in own-format files, their extension with its point
    ShortString<30> Nom;
    ShortString<49> Dossier;
    Byte Drapeau = 0;
};
static_assert(sizeof(CompanyListRecord) == 91);

// While the file is closed every method does nothing, and answers false.
class Class_FichierSociete {
public:
    File<CompanyListRecord> fichier; // opened by the shell

    RecordNumber numero = 0;
    QString code;
    QString nom;
    QString dossier;
    Byte drapeau = 0;

    void LitEnregistrement();
    void EcritEnregistrement() const;

    bool Premier(int index);
    bool Dernier(int index);
    bool Suivant(int index);
    bool Cherche(int index); // true on the exact key only
    bool Modifie();
    void Vide();
    bool Detruit();
    FileCounts Compte() const;
    bool Relit();
    // 1 is the code and 2 the name, in the record.
    std::optional<ValueRef> Champ(int number) const;
};

Class_FichierSociete& FichierSociete();

// Deletes the own-format files of the list's current company, then its record. False when one of
// them could not be deleted.
bool GSOC_DetruitFichiersSociete();

} // namespace ravo
