// The error list of the coherence check. A line joins two texts of data/messages/care.txt: one says
// which record it is about, the other what is wrong with it.
#pragma once

#include "core/platform/staged_file.h"

namespace ravo {

class ListeDErreurs {
public:
    explicit ListeDErreurs(const QString& fichier) : file_(fichier) {}

    // `premier` takes the place of the first "&" of the line, `second` that of the first "%".
    void COHERENT_EcritLigneErreur(int code, int genre, const QString& premier,
                                   const QString& second = {});

    bool ErreursTrouvees() const { return found_; }
    [[nodiscard]] bool publish() { return file_.publish(); }
    QString failure() const { return file_.failure(); }

private:
    StagedFile file_;
    bool found_ = false;
};

} // namespace ravo
