#pragma once

#include "core/printing/output/spool_file.h"

namespace ravo {

// Several spools made into one.
class LiasseDeSpools {
public:
    explicit LiasseDeSpools(const QString& spool);

    // False when this is not the content of a whole spool, which would run into the next.
    bool ajoute(const QByteArray& pages);
    // None when a write has failed.
    std::optional<SpoolFile> termine();

private:
    QFile file_;
    int pages_ = 0;
};

} // namespace ravo
