#include "core/database/own-format/storage.h"

#include "core/platform/paths.h"
#include "core/platform/switches.h"

#include <QFileInfo>

#include <algorithm>
#include <unistd.h>

namespace ravo::own {
namespace {

constexpr long long markerOffset = 512;
constexpr long long headerLockOffset = 2'000'000'000; // then one byte an index, one a record

std::size_t pagesKeptInMemory()
{
    static const int count = std::clamp(switchValue(u"/NBB=").value_or("60").toInt(), 4, 60);
    return count;
}

bool writeZeros(SystemFile& file, long long from, long long to)
{
    static const std::string zeros(30 * blockSize, '\0');
    for (; from < to; from += std::ssize(zeros)) {
        if (!file.writeAt(from, zeros.data(), std::min<long long>(std::ssize(zeros), to - from)))
            return false;
    }
    return true;
}

// One object a file: a second descriptor would wait for ever for the first one's locks. A forked
// child must not use its parent's, whose locks it would share.
auto& openStorages()
{
    static std::map<std::pair<pid_t, QString>, std::weak_ptr<Storage>> byProcessAndPath;
    return byProcessAndPath;
}

} // namespace

std::shared_ptr<Storage> Storage::open(const QString& name, Status& status)
{
    auto& opened = openStorages();
    std::erase_if(opened, [](const auto& entry) { return entry.second.expired(); });

    const QString path = QFileInfo(productPath(name)).canonicalFilePath();
    std::weak_ptr<Storage>& known = opened[{getpid(), path}];
    std::shared_ptr<Storage> storage = known.lock();
    status = Status::None;
    if (storage && !storage->file_.wasReplaced(path))
        return storage;

    storage = std::make_shared<Storage>();
    storage->name_ = name;
    status = storage->file_.ResetF(name) ? storage->load() : Status::CannotOpen;
    if (status != Status::None)
        return nullptr;
    known = storage;
    return storage;
}

void Storage::writeBackAll()
{
    for (const auto& [key, known] : openStorages()) {
        const std::shared_ptr<Storage> storage = known.lock();
        try {
            if (storage && key.first == getpid())
                storage->flush(true);
        } catch (const StorageError&) {
            // Its marker stays set, which asks for a repair.
        }
    }
}

Status Storage::create(const QString& name, const Structure& structure, int capacity)
{
    const Preamble preamble = Preamble::of(structure);
    const std::optional<Header> header = Header::of(structure, preamble.dataOffset, capacity);
    if (!header)
        return Status::BadStructure;
    std::string head = preamble.bytes();
    head.resize(preamble.structureOffset);
    head += structure.description();
    head.resize(preamble.headerOffset);
    head += header->bytes();

    SystemFile file;
    if (!file.create(name))
        return Status(int(Status::SystemError) + ResultatFichier());
    if (!writeZeros(file, 0, header->blocksOnDisk() * blockSize))
        return Status::BlockNotWritten;
    return file.writeAt(0, head.data(), std::ssize(head)) && file.CloseF()
               ? Status::None
               : Status::HeaderNotWritten;
}

Status Storage::load()
{
    std::string start(Preamble::size, '\0');
    file_.GetF(start.data(), Preamble::size);
    const bool older = start.starts_with(olderSignature);
    if (!older && !start.starts_with(signature))
        return Status::BadSignature;
    try {
        preamble_ = Preamble::parse(start);
        structure_ = Structure::parse(read(preamble_.structureOffset, preamble_.structureLength));
        if (!structure_ || (older && !convertOlderHeader()) ||
            preamble_.headerOffset + preamble_.headerLength > preamble_.dataOffset)
            return Status::BadLayout;
        readHeader();
    } catch (const StorageError&) {
        return Status::BadLayout;
    }
    return file_.size() >= 1LL * header_.fileBlocks * blockSize ? Status::None : Status::BadLayout;
}

bool Storage::convertOlderHeader()
{
    const Header header = Header::parse(read(preamble_.headerOffset, preamble_.headerLength), true);
    if (!header.suits(*structure_, preamble_.dataOffset))
        return false;
    preamble_.headerLength = int(header.bytes().size());
    write(preamble_.headerOffset, header.bytes());
    write(0, preamble_.bytes());
    return true;
}

void Storage::readHeader()
{
    header_ = Header::parse(read(preamble_.headerOffset, preamble_.headerLength));
    marker_ = Marker(read(markerOffset, 1)[0]);
    if (!header_.suits(*structure_, preamble_.dataOffset))
        failDamaged();
    stale_ = false;
}

void Storage::acquire(bool exclusive)
{
    if (acquisitions_++ == 0) {
        exclusive_ = exclusive;
        stale_ = true;
        if (!exclusive && !file_.waitAndLock(headerLockOffset, structure_->indexCount() + 2))
            throw StorageError(fileErrorText());
    }
    if (stale_)
        readHeader();
    if (pages_.size() > pagesKeptInMemory()) {
        flush(false);
        pages_.clear();
    }
}

void Storage::release()
{
    if (--acquisitions_ > 0)
        return;
    abandon();
    if (!exclusive_)
        file_.unlock(headerLockOffset, structure_->indexCount() + 2);
}

void Storage::abandon()
{
    pages_.clear();
    changedPages_.clear();
    changing_ = false;
    stale_ = true;
}

void Storage::beginChange()
{
    if (changing_)
        return;
    marker_ = exclusive_ ? ExclusiveChange : SharedChange;
    write(markerOffset, std::string(1, marker_));
    changing_ = true;
}

void Storage::flush(bool durably)
{
    if (!changing_)
        return;
    for (const long long block : changedPages_)
        write(block * blockSize, pages_.at(block));
    write(preamble_.headerOffset, header_.bytes());
    if (durably && !file_.sync())
        throw StorageError(fileErrorText());
    write(markerOffset, std::string(1, Clean));
    changedPages_.clear();
    marker_ = Clean;
    changing_ = false;
}

Header& Storage::changeHeader()
{
    beginChange();
    return header_;
}

long long Storage::offsetOf(RecordNumber number) const
{
    if (number < 1 || number > header_.capacity)
        failDamaged();
    return preamble_.dataOffset + (number - 1LL) * structure_->storedLength();
}

std::string Storage::readRecord(RecordNumber number)
{
    return read(offsetOf(number), structure_->storedLength());
}

void Storage::writeRecord(RecordNumber number, std::string_view image)
{
    beginChange();
    write(offsetOf(number), image);
}

long long Storage::blockOf(int index, int page) const
{
    const IndexArea& area = header_.indexes[index];
    if (page > area.pagesUsed)
        failDamaged();
    return 0LL + header_.fileBlocks - area.base - page;
}

const std::string& Storage::readPage(int index, int page)
{
    const long long block = blockOf(index, page);
    const auto cached = pages_.find(block);
    if (cached != pages_.end())
        return cached->second;
    return pages_.emplace(block, read(block * blockSize, blockSize)).first->second;
}

void Storage::writePage(int index, int page, std::string content)
{
    beginChange();
    content.resize(blockSize);
    const long long block = blockOf(index, page);
    pages_[block] = std::move(content);
    changedPages_.insert(block);
}

bool Storage::layOut(const Header& header)
{
    const long long oldSize = file_.size();
    if (!writeZeros(file_, oldSize, header.blocksOnDisk() * blockSize)) {
        file_.resize(oldSize);
        return false;
    }
    // The old index pages become room for records. They are cleared before the header says so,
    // or a repair after a crash would take them for records.
    beginChange();
    const long long dataEnd =
        preamble_.dataOffset + 1LL * header_.capacity * structure_->storedLength();
    if (!writeZeros(file_, dataEnd, oldSize))
        throw StorageError(fileErrorText());
    pages_.clear();
    changedPages_.clear();
    header_ = header;
    write(preamble_.headerOffset, header_.bytes());
    return true;
}

bool Storage::lockRecord(RecordNumber number)
{
    return file_.lock(headerLockOffset + structure_->indexCount() + 1 + number);
}

bool Storage::unlockRecord(RecordNumber number)
{
    return file_.unlock(headerLockOffset + structure_->indexCount() + 1 + number);
}

std::string Storage::read(long long offset, int length)
{
    std::string bytes(length, '\0');
    if (!file_.readAt(offset, bytes.data(), length))
        throw StorageError(fileErrorText());
    return bytes;
}

void Storage::write(long long offset, std::string_view bytes)
{
    if (!file_.writeAt(offset, bytes.data(), std::ssize(bytes)))
        throw StorageError(fileErrorText());
}

void Storage::failDamaged() const
{
    throw StorageError("Le fichier est endommagé.");
}

} // namespace ravo::own
