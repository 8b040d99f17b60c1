// The models of the accounting entries, whose lines come one after the other with what hangs on
// them.
#pragma once

#include "core/payroll/accounting/entry_models.h"

#include <set>

namespace ravo {

struct FicheLue;
struct JournalImportation;

class EcrituresLues {
public:
    // These three answer an error, or 0.
    int ligne(FicheLue& ligne);
    int montant(FicheLue& ligne);
    int section(FicheLue& ligne);
    // At the end of the file. A piece that would be counted a second time is refused.
    [[nodiscard]] bool write(TBaseF& files, JournalImportation& journal);

private:
    struct Piece : PieceEcriture {
        std::set<int> rangs; // of its lines in the file
    };

    LigneEcriture* derniere(const FicheLue& ligne);

    std::vector<Piece> pieces_;
    std::set<QString> journaux_; // those that this import fills
};

} // namespace ravo
