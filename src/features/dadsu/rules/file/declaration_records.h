// What the file says of each record of a declaration.
#pragma once

#include "features/dadsu/rules/declaration_tree.h"
#include "features/dadsu/rules/file/rubric_rules.h"

#include <map>
#include <span>

namespace ravo {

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
    bool isEmpty() const { return regles_.rubriques().empty(); }

private:
    std::span<const TCustomTableRubrique* const> of(const FicheDADSU& fiche) const;

    const TXMLTableRubrique regles_;
    const int genre_;
    mutable std::map<std::pair<int, QString>, std::vector<const TCustomTableRubrique*>> parFiche_;
};

} // namespace ravo
