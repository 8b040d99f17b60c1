// The records of one declaration, in the order of its file, with the rubrics that they feed.
#pragma once

#include "database/generated.h"
#include "declarations/dadsu-library/file/rubric_rules.h"
#include "declarations/dadsu-library/work_base.h"

#include <functional>
#include <map>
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

// Stops when the visitor answers false. False then, or when the declaration is not whole.
bool parcourtDeclaration(const BaseDADSU& base, int declaration,
                         const std::function<bool(const FicheDADSU&)>& visite);

struct LigneDADSU {
    const TCustomTableRubrique* rubrique;
    QString valeur; // as the file has it; empty when there is nothing to declare
};

class RubriquesDADSU {
public:
    explicit RubriquesDADSU(int genre) : genre_(genre) {}

    // Those of a record, empty ones included.
    std::vector<LigneDADSU> lignes(const FicheDADSU& fiche) const;
    // The titles of the fields that hold something and that no rubric declares.
    QStringList nonDeclares(const FicheDADSU& fiche) const;
    bool vide() const { return regles_.rubriques().empty(); }

private:
    std::span<const TCustomTableRubrique* const> of(const FicheDADSU& fiche) const;

    const TXMLTableRubrique regles_;
    const int genre_;
    mutable std::map<std::pair<int, QString>, std::vector<const TCustomTableRubrique*>> parFiche_;
};

} // namespace ravo
