#include "core/printing/output/spool_bundle.h"

#include "core/printing/mask/form_object.h"
#include "core/printing/output/spool_reader.h"

namespace ravo {

LiasseDeSpools::LiasseDeSpools(const QString& spool) : file_(spool)
{
    if (file_.open(QIODevice::WriteOnly))
        file_.write(EnteteSpool().encode());
}

bool LiasseDeSpools::ajoute(const QByteArray& pages)
{
    const auto header = EnteteSpool::decode(pages.left(EnteteSpool::Size));
    if (!SpoolReader::isWhole(pages))
        return false;
    if (header->modelNumber)
        file_.write(modelLine(*header->modelNumber).append(LineEnd));
    file_.write(pages.mid(EnteteSpool::Size));
    pages_ += *header->pageCounter - 1;
    return true;
}

std::optional<SpoolFile> LiasseDeSpools::termine()
{
    SpoolFile spool = SpoolFile::temporary(file_.fileName());
    const bool sound = file_.isOpen() && file_.error() == QFile::NoError && file_.seek(0) &&
                       file_.write(EnteteSpool{.pageCounter = pages_ + 1}.encode()) > 0 &&
                       file_.flush();
    file_.close();
    return sound ? std::optional(std::move(spool)) : std::nullopt;
}

} // namespace ravo
