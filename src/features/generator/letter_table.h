// The list that a letter holds. It prints where the letter says, between two of its pieces, which
// are the blocks of level 1 of the mask: see blocsDuTableau.
#pragma once

#include "features/generator/list_report.h"
#include "features/generator/template_files.h"

namespace ravo {

class TableauDeLettre {
public:
    explicit TableauDeLettre(const ImpressionModele& lettre)
        : avant_(lettre.avant), sauts_(lettre.sauts)
    {
    }

    std::vector<LigneDeTableau> lignes; // of the current employee

    // The callbacks of level 1; they last as long as this object.
    NiveauEdition niveau();
    // "t1", "t2"... on a line; nothing for any other value.
    ValueRef resolve(const QString& nom);

private:
    int read(DemandeFiche demande);
    const LigneDeTableau* ligne() const;
    int morceau() const { return rang_ < avant_ ? rang_ : rang_ - int(lignes.size()); }

    const int avant_;
    const std::vector<bool> sauts_;
    int rang_ = 0; // among the pieces that come before, the lines, and the pieces that follow
    bool titres_ = false;
};

} // namespace ravo
