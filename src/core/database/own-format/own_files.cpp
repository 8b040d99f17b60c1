#include "core/database/own-format/own_files.h"

#include "core/database/own-format/big_endian.h"
#include "core/database/own-format/own_backend.h"
#include "core/platform/paths.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"

#include <QCoreApplication>
#include <QFile>

namespace ravo {
namespace {

using namespace own;

constexpr int memberNameSize = 8;
constexpr int directoryEntrySize = 14;
constexpr char structureMember = 1;
constexpr int leastGrownCapacity = 500;

OwnBackend* ownBackend(const RecordFile& file)
{
    return file ? dynamic_cast<OwnBackend*>(&file.backend()) : nullptr;
}

std::string memberName(std::string_view name)
{
    std::string padded(name);
    padded.resize(memberNameSize);
    return padded;
}

std::unique_ptr<Structure> readMember(const QString& library, std::string_view member,
                                      Status& status)
{
    QFile file(productPath(library));
    status = file.open(QIODevice::ReadOnly) ? Status::BadStructure : Status::CannotOpen;
    const std::string bytes = file.isOpen() ? file.readAll().toStdString() : "";
    const std::size_t directory = numberAt(bytes, 0, 3);
    if (directory >= bytes.size())
        return nullptr;
    const std::size_t end = directory + 1 + numberAt(bytes, directory, 1) * directoryEntrySize;
    if (end > bytes.size())
        return nullptr;
    for (std::size_t entry = directory + 1; entry < end; entry += directoryEntrySize) {
        if (bytes.compare(entry, memberNameSize + 1, memberName(member) + structureMember) != 0)
            continue;
        const std::size_t offset =
            std::min<std::size_t>(numberAt(bytes, entry + 9, 3), bytes.size());
        return Structure::parse(bytes.substr(offset, numberAt(bytes, entry + 12, 2)));
    }
    return nullptr;
}

Status createFile(const QString& name, const Structure& structure, int capacity)
{
    const Status status = Storage::create(DOS_OteBlancsNom(name), structure, capacity);
    if (status == Status::BlockNotWritten || status == Status::HeaderNotWritten)
        DeleteF(DOS_OteBlancsNom(name));
    return status;
}

Status rewrite(const RecordFile& file, const Structure& structure,
               const ReorganisationProgress& progress)
{
    OwnBackend& source = *ownBackend(file);
    const QString name = source.storage().name();
    const QString aside = name + '.' + QString::number(QCoreApplication::applicationPid());
    source.hold(true); // until it is replaced: nobody writes to the old file meanwhile

    const RecordFile copy;
    Status status = createFile(aside, structure, int(source.storage().header().capacity));
    if (opened(status))
        status = SOUVRIR(copy, aside, true);
    if (opened(status))
        status = ownBackend(copy)->fillFrom(
            source, progress ? progress : [](int, int) {});
    SFERMER(copy);
    QFile::setPermissions(productPath(aside), QFile::permissions(productPath(name)));
    if (opened(status) && !RenameF(aside, name, true))
        status = Status::BlockNotWritten;
    if (!opened(status))
        DeleteF(aside);
    return status;
}

} // namespace

Status SOUVRIR(const RecordFile& file, const QString& name, bool exclusive)
{
    SFERMER(file);
    Status status;
    const std::shared_ptr<Storage> storage = Storage::open(DOS_OteBlancsNom(name), status);
    if (storage)
        status = file.attach(std::make_unique<OwnBackend>(storage, exclusive));
    if (opened(status) && exclusive && storage->leftByExclusiveUser())
        status = Status::NeedsReindexing;
    return FixeStatutFichier(status);
}

Status SOUVRIRREPARER(const RecordFile& file, const QString& name, bool exclusive)
{
    Status status = SOUVRIR(file, name, exclusive);
    if (status != Status::NeedsReindexing)
        return status;
    const Sablier sablier;
    status = SREINDEXER(file);
    if (!opened(status))
        SFERMER(file);
    return FixeStatutFichier(status);
}

Status SCREERFICHIER(const QString& library, const QString& name, std::string_view member,
                     int capacity)
{
    Status status;
    const auto structure = readMember(library, member, status);
    return FixeStatutFichier(structure ? createFile(name, *structure, capacity) : status);
}

Status SCREERFICHIER(const TableDescription& table, const QString& name, int capacity)
{
    const auto structure = Structure::parse(Structure::describe(table));
    return FixeStatutFichier(structure ? createFile(name, *structure, capacity)
                                       : Status::BadStructure);
}

QByteArray structureLibrary(std::span<const LibraryMember> members)
{
    constexpr int offsetSize = 3;
    std::string descriptions;
    std::string directory(1, char(members.size()));
    for (const auto& [name, table] : members) {
        const std::string description = Structure::describe(*table);
        directory += memberName(name) + structureMember +
                     bigEndian(offsetSize + descriptions.size(), offsetSize) +
                     bigEndian(description.size(), 2);
        descriptions += description;
    }
    return QByteArray::fromStdString(bigEndian(offsetSize + descriptions.size(), offsetSize) +
                                     descriptions + directory);
}

Status SAGRANDIR(const RecordFile& file, int capacity)
{
    OwnBackend* backend = ownBackend(file);
    return FixeStatutFichier(backend ? backend->grow(capacity) : Status::None);
}

Status SREINDEXER(const RecordFile& file)
{
    OwnBackend* backend = ownBackend(file);
    return FixeStatutFichier(backend ? backend->reindex() : Status::None);
}

int SBLOCSNECESSAIRES(const RecordFile& file, int capacity)
{
    const OwnBackend* backend = ownBackend(file);
    if (!backend)
        return 0;
    const Storage& storage = backend->storage();
    const auto header = Header::of(storage.structure(), storage.preamble().dataOffset, capacity);
    return header ? int(header->blocksOnDisk()) : 0;
}

FileDimensions SDIMENSIONS(const RecordFile& file)
{
    const OwnBackend* backend = ownBackend(file);
    if (!backend)
        return {};
    const Storage& storage = backend->storage();
    return {storage.structure().storedLength(), storage.preamble().dataOffset,
            int(storage.header().fileBlocks), storage.structure().indexCount()};
}

bool VARINST_CreeAvecExtension(const RecordFile& file)
{
    const Status status = SCREER(file);
    if (status != Status::Full)
        return written(status);
    return opened(SAGRANDIR(file, std::max(leastGrownCapacity, 2 * SFINFO(file).used))) &&
           written(SCREER(file));
}

Status SREORGANISER(const QString& library, const QString& name, std::string_view member,
                    const ReorganisationProgress& progress)
{
    Status status;
    const RecordFile file;
    const auto structure = readMember(library, member, status);
    if (structure)
        status = SOUVRIR(file, name);
    if (opened(status) &&
        ownBackend(file)->storage().structure().description() != structure->description())
        status = rewrite(file, *structure, progress);
    return FixeStatutFichier(status);
}

Status SAJOUTERINDEX(const QString& name, std::span<const int> fieldNumbers)
{
    const RecordFile file;
    if (const Status status = SOUVRIR(file, name); !opened(status))
        return status;
    const auto structure =
        Structure::parse(ownBackend(file)->storage().structure().withIndex(fieldNumbers));
    const bool added = structure && opened(rewrite(file, *structure, {}));
    return FixeStatutFichier(added ? Status::None : Status::IndexNotAdded);
}

WorkFile::WorkFile(const RecordFile& file, const TableDescription& table, int capacity)
    : file_(file), name_(VARINST_NomTemporaire())
{
    if (!name_.isEmpty() && opened(SCREERFICHIER(table, name_, capacity)))
        SOUVRIR(file_, name_, true);
}

WorkFile::~WorkFile()
{
    SFERMER(file_);
    if (!name_.isEmpty())
        DeleteF(name_);
}

} // namespace ravo
