#pragma once

#include "core/printing/output/spool_file.h"

#include <QFile>

namespace ravo {

// Several spools made into one.
class LiasseDeSpools {
public:
    explicit LiasseDeSpools(const QString& spool);

    // False when this is not the content of a whole spool, which would run into the next.
    bool add(const QByteArray& pages);
    // None when a write has failed.
    std::optional<SpoolFile> finish();

private:
    // The device tells of no error when it writes only a part.
    void write(const QByteArray& data) { whole_ &= file_.write(data) == data.size(); }

    QFile file_;
    int pages_ = 0;
    bool whole_ = false;
};

} // namespace ravo
