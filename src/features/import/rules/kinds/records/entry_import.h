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
    // A line begins, which may yet be refused.
    void commence() { ligneAcceptee_ = false; }
    // These three answer an error, or 0.
    int ligne(FicheLue& ligne);
    int montant(FicheLue& ligne);
    int section(FicheLue& ligne);
    // A refused line, of that journal if there is one, else of that of the line before it.
    void noteRefus(const QString& journal);
    // At the end of the file. What would be counted a second time is refused: a line that the file
    // repeats, and a piece that its journal has, unless the models of that journal are replaced.
    [[nodiscard]] bool write(TBaseF& files, JournalImportation& journal, bool remplace);

private:
    struct Piece : PieceEcriture {
        std::vector<std::set<int>> rangs; // for each line, what gives it in the file
    };

    LigneEcriture* derniere(const FicheLue& ligne);
    bool removeModeles(TBaseF& files) const;
    void keepModeles(TBaseF& files, JournalImportation& journal);
    void removeRepetees(JournalImportation& journal);

    std::vector<Piece> pieces_;
    std::set<QString> refuses_; // the journals of refused lines
    bool ligneAcceptee_ = false;
};

} // namespace ravo
