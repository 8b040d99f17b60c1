// The declarations to the funds as values: the stored ones and, over them, what a run or a window
// makes of them. Whoever asks what is declared, deducted or due asks a register, and nothing is
// written before write().
//
//     RegistreDUCS registre(tables);
//     registre.put({entete, lignes, effectifs});
//     const double paye = versementsDesParties(trimestre, registre).acomptes; // with that one
//     return registre.write() && transaction.commit();
#pragma once

#include "core/datamodel/records/F_DUCS1.h"
#include "core/datamodel/records/F_DUCS1EFF.h"
#include "core/datamodel/records/F_DUCS2.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace ravo {

class TablesDUCS;

// The seven fields that tell a declaration from the others, in the order of the file.
using CleDUCS = std::string;
CleDUCS cleDUCS(const F_DUCS1& entete);

struct DeclarationEntiere {
    F_DUCS1 entete;
    std::vector<F_DUCS2> lignes;
    std::vector<F_DUCS1EFF> effectifs;
};

class RegistreDUCS {
public:
    explicit RegistreDUCS(const TablesDUCS& tables); // as they are stored

    const TablesDUCS& tables() const { return *tables_; }

    std::vector<F_DUCS1> entetes() const;
    // Of every internal group, and whatever the APE code was then.
    std::vector<F_DUCS1> entetesDe(const QString& etablissement, int caisse) const;
    std::vector<F_DUCS1> entetesDe(int caisse) const;
    // The one with the same key.
    std::optional<F_DUCS1> find(const F_DUCS1& entete) const;
    // In the order of their key.
    std::vector<F_DUCS2> lignes(const F_DUCS1& entete) const;
    std::vector<F_DUCS1EFF> effectifs(const F_DUCS1& entete) const;
    double montantDemande(const F_DUCS1& entete) const; // ducs_payments.h

    // Takes the place of the one with the same key. A new one has a number of its own here, which
    // others may name in D1_DUCSPrincipale. Answers the header as it now is.
    F_DUCS1 put(DeclarationEntiere declaration);
    // The header alone.
    void change(const F_DUCS1& entete);
    void remove(const F_DUCS1& entete);

    // In the order of the changes, inside the caller's transaction. The register ends with it.
    [[nodiscard]] bool write() const;

private:
    struct Changement {
        enum Genre { Remplace, Corrige, Supprime } genre;
        DeclarationEntiere declaration;
    };
    using Source = std::pair<QString, int>; // the establishment and the fund

    F_DUCS1& at(const F_DUCS1& entete);

    const TablesDUCS* tables_;
    std::map<Source, std::map<CleDUCS, F_DUCS1>> entetes_;
    std::map<CleDUCS, DeclarationEntiere> nouvelles_; // whose lines are not in the file
    std::vector<Changement> changements_;
    int dernierNumero_ = 0; // they go down
};

} // namespace ravo
