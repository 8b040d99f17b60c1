// A declaration of the work base is a tree of records: its heading with the contacts, the employees
// with their periods and what hangs from each, the beneficiaries, the establishments.
#pragma once

#include "core/database/generated.h"
#include "features/dadsu/rules/declarations_base.h"

#include <functional>
#include <span>

namespace ravo {

struct FicheDADSU {
    const TableNotes* table = nullptr;
    std::span<Byte> donnees;
    const char* structure = ""; // the beginning of its rubrics: "S41"; empty for one without any
    QString qui;                // whom it is about, for a message

    template <DictionaryRecord R>
    const R* en() const
    {
        return &table->table == &R::table() ? reinterpret_cast<const R*>(donnees.data()) : nullptr;
    }
};

// In the order of the file. False when the declaration does not exist or could not be read whole.
bool walkDeclaration(const BaseDADSU& base, int declaration,
                     const std::function<void(const FicheDADSU&)>& visite);
// The same for a screen or a print that names the employees: those whom the user may not see are
// left out, and counted.
bool walkVisibleDeclaration(const BaseDADSU& base, int declaration,
                            const std::function<void(const FicheDADSU&)>& visite,
                            int* horsNiveau = nullptr);

// The nature of a declaration of fees.
inline const QString natureHonoraires = "12";

// Whether it holds an employee, or a beneficiary when it declares fees alone.
bool declareQuelquUn(const BaseDADSU& base, int declaration);

// Both are one transaction.
[[nodiscard]] bool deleteDeclaration(const BaseDADSU& base, int declaration);
// A copy that corrects it; it has the type "53".
[[nodiscard]] bool rectifieDeclaration(const BaseDADSU& base, int declaration);

} // namespace ravo
