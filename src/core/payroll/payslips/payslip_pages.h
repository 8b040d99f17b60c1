// The pages of payslips, as spool files. One payslip is one file: it becomes his PDF, his
// duplicate, or a part of a longer document, so the three can never differ.
#pragma once

#include "core/printing/output/spool_file.h"

namespace ravo {

struct ContenuBulletin;

// False once the user has been told why.
[[nodiscard]] bool ecritPagesDuBulletin(ContenuBulletin& contenu, const QString& spool);

// Several spools made into one.
class LiasseDeBulletins {
public:
    explicit LiasseDeBulletins(const QString& spool);

    // False when this is not the content of a whole spool, which would run into the next.
    bool ajoute(const QByteArray& pages);
    // None when a write has failed.
    std::optional<SpoolFile> termine();

private:
    QFile file_;
    int pages_ = 0;
};

} // namespace ravo
