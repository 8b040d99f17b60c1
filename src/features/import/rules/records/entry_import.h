// The models of the accounting entries, whose lines come one after the other with what hangs on
// them.
#pragma once

#include "core/payroll/accounting/entry_models.h"

#include <set>

namespace ravo {

struct FicheLue;

class EcrituresLues {
public:
    // These three answer an error, or 0.
    int ligne(FicheLue& ligne);
    int montant(FicheLue& ligne);
    int section(FicheLue& ligne);
    // At the end of the file.
    [[nodiscard]] bool ecrit(TBaseF& files);

private:
    LigneEcriture* derniere();

    std::vector<PieceEcriture> pieces_;
    std::set<QString> journaux_; // those that this import fills
};

} // namespace ravo
