#include "core/payroll/letters/zip_archive.h"

#include <QFile>
#include <QScopeGuard>

#include <memory>

#include <zip.h>

namespace ravo {
namespace {

constexpr quint64 largestPart = 64 << 20;
constexpr quint64 largestWhole = 512 << 20;

} // namespace

std::optional<QMap<QString, QByteArray>> readArchive(const QString& path)
{
    int error = 0;
    const std::unique_ptr<zip_t, decltype(&zip_discard)> archive(
        zip_open(QFile::encodeName(path).constData(), ZIP_RDONLY, &error), zip_discard);
    if (!archive)
        return std::nullopt;
    quint64 whole = 0;
    QMap<QString, QByteArray> files;
    for (zip_int64_t i = 0; i < zip_get_num_entries(archive.get(), 0); ++i) {
        zip_stat_t entry;
        zip_stat_init(&entry);
        if (zip_stat_index(archive.get(), i, 0, &entry) != 0 || entry.size > largestPart ||
            (whole += entry.size) > largestWhole)
            return std::nullopt;
        const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(
            zip_fopen_index(archive.get(), i, 0), zip_fclose);
        QByteArray content(qsizetype(entry.size), Qt::Uninitialized);
        if (!file || zip_fread(file.get(), content.data(), entry.size) != zip_int64_t(entry.size))
            return std::nullopt;
        files[QString::fromUtf8(entry.name)] = content;
    }
    return files;
}

QByteArray makeArchive(const QMap<QString, QByteArray>& files)
{
    zip_error_t error;
    zip_error_init(&error);
    zip_source_t* buffer = zip_source_buffer_create(nullptr, 0, 0, &error);
    zip_t* archive = buffer ? zip_open_from_source(buffer, ZIP_TRUNCATE, &error) : nullptr;
    if (!archive)
        return {};
    zip_source_keep(buffer);
    const auto release = qScopeGuard([&] { zip_source_free(buffer); });
    // The first entry tells what the file is.
    const QString first = "[Content_Types].xml";
    QStringList names = files.keys();
    if (names.removeOne(first))
        names.prepend(first);
    for (const QString& name : names) {
        const QByteArray& content = files.find(name).value();
        zip_source_t* source = zip_source_buffer(archive, content.constData(), content.size(), 0);
        const zip_int64_t index =
            source ? zip_file_add(archive, name.toUtf8().constData(), source, ZIP_FL_ENC_UTF_8)
                   : -1;
        if (index < 0) {
            zip_source_free(source);
            zip_discard(archive);
            return {};
        }
        zip_set_file_compression(archive, index, ZIP_CM_DEFLATE, 1);
    }
    if (zip_close(archive) != 0) {
        zip_discard(archive);
        return {};
    }
    zip_stat_t size;
    if (zip_source_stat(buffer, &size) != 0 || zip_source_open(buffer) != 0)
        return {};
    QByteArray content(qsizetype(size.size), Qt::Uninitialized);
    const bool read = zip_source_read(buffer, content.data(), size.size) == zip_int64_t(size.size);
    zip_source_close(buffer);
    return read ? content : QByteArray();
}

} // namespace ravo
