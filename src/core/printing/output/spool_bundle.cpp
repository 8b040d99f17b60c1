#include "core/printing/output/spool_bundle.h"

#include "core/printing/mask/form_object.h"
#include "core/printing/output/spool_reader.h"

#include <QFile>

namespace ravo {

LiasseDeSpools::LiasseDeSpools(const QString& spool) : file_(spool)
{
    whole_ = file_.open(QIODevice::WriteOnly);
    if (whole_)
        write(EnteteSpool().encode());
}

bool LiasseDeSpools::add(const QByteArray& pages)
{
    const auto header = EnteteSpool::decode(pages.left(EnteteSpool::Size));
    if (!SpoolReader::isWhole(pages))
        return false;
    if (header->modelNumber)
        write(modelLine(*header->modelNumber).append(LineEnd));
    write(pages.mid(EnteteSpool::Size));
    pages_ += *header->pageCounter - 1;
    return true;
}

std::optional<SpoolFile> LiasseDeSpools::finish()
{
    SpoolFile spool = SpoolFile::temporary(file_.fileName());
    whole_ = whole_ && file_.seek(0);
    if (whole_)
        write(EnteteSpool{.pageCounter = pages_ + 1}.encode());
    whole_ = whole_ && file_.flush() && file_.error() == QFile::NoError;
    file_.close();
    return whole_ ? std::optional(std::move(spool)) : std::nullopt;
}

} // namespace ravo
