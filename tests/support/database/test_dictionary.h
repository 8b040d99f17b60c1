// A dictionary of three small tables, and a company made of them, for the layers that lie below
// the payroll data model.
#pragma once

#include "core/database/company/bases.h"
#include "core/runtime/stored_types.h"

namespace ravo::test {

// File 5.
struct TestEmployee {
    enum Index { ByMatricule = 1, ByNom, BySuperieur, ByEntree };

    RecordPosition NoEnreg;
    ShortString<10> Matricule; // unique
    ShortString<20> Nom;
    Int32 Numero;     // a counter
    UInt16 Superieur; // its index goes on with the salary, highest first
    Day Entree;
    Real Salaire;

    static const TableDescription& table();
};

// File 13. Index 1, unique, is both fields.
struct TestChild {
    RecordPosition NoEnreg;
    UInt16 Salarie;
    ShortString<20> Prenom;

    static const TableDescription& table();
};

// "RVO52A", structure 110. Index 1, unique, is the employee and the item.
struct TestLine {
    RecordPosition NoEnreg;
    UInt16 Salarie;
    UInt16 Rubrique;
    Real Montant;

    static const TableDescription& table();
};

// Version 2.0; bases of version 1.0 can be upgraded.
const Dictionary& testDictionary();

// Creates "DEMO.RVB" in the current folder and keeps it open as the current company.
class TestCompany {
public:
    static constexpr const char* path = "DEMO.RVB";

    explicit TestCompany(const Dictionary& dictionary = testDictionary());
    ~TestCompany() { GSOC_FermeBases(); }
    TestCompany(const TestCompany&) = delete;

    // Files opened earlier must be opened again.
    void reopen();
};

// Creates the record, which must be accepted, and answers its number.
RecordNumber addEmployee(const File<TestEmployee>& file, const QString& matricule,
                         const QString& nom = {});
// In the order of the index.
QStringList matricules(const File<TestEmployee>& file, int index = TestEmployee::ByMatricule);

} // namespace ravo::test
