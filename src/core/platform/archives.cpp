#include "core/platform/archives.h"

#include "core/platform/paths.h"
#include "core/platform/staged_file.h"

#include <QDir>

#include <zip.h>

namespace ravo {
namespace {

struct Closed {
    void operator()(zip_t* archive) const { zip_discard(archive); }
};
using Archive = std::unique_ptr<zip_t, Closed>;

Archive openArchive(const QString& path, int flags)
{
    int error = 0;
    return Archive(zip_open(QFile::encodeName(path).constData(), flags, &error));
}

std::optional<QByteArray> contentOf(zip_t* archive, zip_uint64_t entry, zip_uint64_t size)
{
    constexpr zip_uint64_t largest = 64 << 20;
    zip_file_t* file = size <= largest ? zip_fopen_index(archive, entry, 0) : nullptr;
    if (!file)
        return std::nullopt;
    QByteArray content(qsizetype(size), '\0');
    const bool read = zip_fread(file, content.data(), size) == zip_int64_t(size);
    const bool sound = zip_fclose(file) == 0;
    return read && sound ? std::optional(content) : std::nullopt;
}

} // namespace

bool writeArchive(const QString& path, const ArchiveFiles& files)
{
    const QString aside = path + ".new";
    QFile::remove(aside);
    Archive archive = openArchive(aside, ZIP_CREATE | ZIP_EXCL);
    if (!archive)
        return false;
    for (auto file = files.begin(); file != files.end(); ++file) {
        zip_source_t* source =
            zip_source_buffer(archive.get(), file->constData(), zip_uint64_t(file->size()), 0);
        if (!source ||
            zip_file_add(archive.get(), file.key().toUtf8(), source, ZIP_FL_ENC_UTF_8) < 0)
            return false;
    }
    if (zip_close(archive.get()) != 0)
        return false;
    (void)archive.release();
    QFile written(aside);
    const bool done =
        written.open(QIODevice::ReadOnly) && StagedFile(path, written.readAll()).publish();
    return written.remove() && done;
}

bool extractArchive(const QString& path, const QString& folder)
{
    const Archive archive = openArchive(path, ZIP_RDONLY | ZIP_CHECKCONS);
    if (!archive)
        return false;
    constexpr zip_uint64_t largestWhole = 512 << 20;
    zip_uint64_t whole = 0;
    ArchiveFiles files;
    for (zip_int64_t entry = 0; entry < zip_get_num_entries(archive.get(), 0); ++entry) {
        zip_stat_t description;
        if (zip_stat_index(archive.get(), zip_uint64_t(entry), 0, &description) != 0)
            return false;
        const QString name = QString::fromUtf8(description.name);
        whole += description.size;
        if (whole > largestWhole)
            return false;
        const std::optional<QByteArray> content =
            contentOf(archive.get(), zip_uint64_t(entry), description.size);
        if (!isPlainFileName(name) || !content)
            return false;
        files[name] = *content;
    }
    const QDir target(folder);
    for (auto file = files.begin(); file != files.end(); ++file) {
        if (!StagedFile(target.filePath(file.key()), *file).publish())
            return false;
    }
    return true;
}

} // namespace ravo
