#include "core/database/own-format/own_backend.h"

#include "core/database/notifications.h"
#include "core/database/read_guard.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"

#include <algorithm>

namespace ravo::own {
namespace {

constexpr int deletedIndex = 0;
constexpr int errorFileUnusable = 2101;

bool isZero(std::string_view image)
{
    return image.find_first_not_of('\0') == std::string_view::npos;
}

} // namespace

OwnBackend::OwnBackend(std::shared_ptr<Storage> storage, bool exclusive)
    : storage_(std::move(storage)), exclusive_(exclusive), immediate_(!ParametrePresent(u"/FAST"))
{
    if (exclusive_)
        keep(true, true);
}

OwnBackend::~OwnBackend()
{
    for (const RecordNumber number : locks_)
        storage_->unlockRecord(number);
    for (int kept = exclusive_ + reserved_ + holds_; kept > 0; --kept)
        keep(false, false);
}

// Runs one operation with the file acquired. The user hears of a failure once the lock is gone.
template <typename Work>
Status OwnBackend::run(Work work, bool writeBack)
{
    try {
        storage_->acquire(exclusive_);
        if (storage_->leftBySharingUser())
            rebuild(int(storage_->header().capacity), recordsFoundOnDisk());
        const Status status = work();
        if (writeBack || !(exclusive_ || reserved_ || holds_ > 0))
            storage_->flush(immediate_ && !exclusive_);
        storage_->release();
        return status;
    } catch (const StorageError& error) {
        storage_->abandon();
        storage_->release();
        if (!ReadGuard::hasTold())
            MERREUR(errorFileUnusable, storage_->name() + " : " + error.reason());
        return Status::Failed;
    }
}

void OwnBackend::keep(bool on, bool withoutLock)
{
    if (!on) {
        flush();
        storage_->release();
        return;
    }
    try {
        storage_->acquire(withoutLock);
    } catch (const StorageError&) {
        // The next operation meets the same failure, and reports it.
    }
}

void OwnBackend::hold(bool on)
{
    if (!on && holds_ == 0)
        return;
    holds_ += on ? 1 : -1;
    keep(on, false);
}

void OwnBackend::reserve(bool on)
{
    if (std::exchange(reserved_, on) != on)
        keep(on, true);
}

void OwnBackend::flush()
{
    run([] { return Status::None; }, true);
}

IndexTree OwnBackend::tree(int index)
{
    if (index < 0 || index > structure().indexCount())
        throw StorageError(QString("Le fichier n'a pas d'index %1.").arg(index));
    return {*storage_, index};
}

IndexTree::Place OwnBackend::placeOf(int index, std::string_view image, RecordNumber number) const
{
    return {structure().fullKey(index, image), number};
}

bool OwnBackend::exists(RecordNumber number)
{
    return number >= 1 && number <= storage_->header().highest &&
           (!isZero(storage_->readRecord(number)) ||
            tree(deletedIndex).atOrAfter({{}, number}).number != number);
}

RecordNumber OwnBackend::existingFrom(RecordNumber number, int step)
{
    for (; number >= 1 && number <= storage_->header().highest; number += step) {
        if (exists(number))
            return number;
    }
    return 0;
}

Status OwnBackend::load(RecordBytes buffer, RecordNumber number)
{
    current_ = 0;
    if (number == 0)
        return Status::None;
    image_ = storage_->readRecord(number);
    structure().fromStored(image_, buffer);
    positionOf(buffer) = current_ = number;
    return Status::Read;
}

// Records that an index has lost altogether would seem not to exist, and could be made again.
void OwnBackend::checkNotEmptied(int index)
{
    if (storage_->header().highest > storage_->header().freeCount &&
        tree(index).first().number == 0)
        storage_->failDamaged();
}

// A record that does not have the key that it is filed under would send a walk back, or make it
// skip others.
Status OwnBackend::load(RecordBytes buffer, int index, const IndexTree::Place& entry)
{
    if (entry.number == 0)
        checkNotEmptied(index);
    const Status status = load(buffer, entry.number);
    if (hasRecord(status)) {
        std::string key = structure().fullKey(index, image_);
        key.resize(entry.key.size());
        if (key != entry.key)
            storage_->failDamaged();
    }
    return status;
}

// A damaged index may lack records, which would then seem to be gone. The entries are counted only
// when a walk has seen too few: another workstation may have moved some behind it.
Status OwnBackend::endOfWalk(int index)
{
    const RecordNumber used = storage_->header().highest - storage_->header().freeCount;
    if (walked_ >= used)
        return Status::None;
    IndexTree keys = tree(index);
    RecordNumber filed = 0;
    for (IndexTree::Place entry = keys.first(); entry.number != 0; ++filed)
        entry =
            keys.atOrAfter(placeOf(index, storage_->readRecord(entry.number), entry.number + 1));
    if (filed < used)
        storage_->failDamaged();
    return Status::None;
}

Status OwnBackend::first(RecordBytes buffer, int index)
{
    const Status status = run([&] {
        const Status found = index == 0 ? load(buffer, existingFrom(1, 1))
                                        : load(buffer, index, tree(index).first());
        walked_ = 0;
        return hasRecord(found) || index == 0 ? found : endOfWalk(index);
    });
    walked_ = hasRecord(status) ? 1 : 0;
    return status;
}

Status OwnBackend::last(RecordBytes buffer, int index)
{
    walked_ = 0;
    return run([&] {
        return index == 0 ? load(buffer, existingFrom(storage_->header().highest, -1))
                          : load(buffer, index, tree(index).last());
    });
}

Status OwnBackend::next(RecordBytes buffer, int index)
{
    if (current_ == 0)
        return first(buffer, index);
    return run([&] {
        if (index == 0)
            return load(buffer, existingFrom(current_ + 1, 1));
        IndexTree keys = tree(index);
        const IndexTree::Place from = placeOf(index, image_, current_ + 1);
        const Status status = load(buffer, index, keys.atOrAfter(from));
        if (hasRecord(status) && placeOf(index, image_, current_) < from)
            storage_->failDamaged();
        if (walked_ == 0)
            return status;
        return hasRecord(status) ? (++walked_, status) : endOfWalk(index);
    });
}

Status OwnBackend::previous(RecordBytes buffer, int index)
{
    walked_ = 0;
    if (current_ == 0)
        return last(buffer, index);
    return run([&] {
        if (index == 0)
            return load(buffer,
                        existingFrom(std::min(current_ - 1, storage_->header().highest), -1));
        IndexTree keys = tree(index);
        const IndexTree::Place from = placeOf(index, image_, current_);
        const Status status = load(buffer, index, keys.before(from));
        if (hasRecord(status) && placeOf(index, image_, current_) >= from)
            storage_->failDamaged();
        return status;
    });
}

Status OwnBackend::search(RecordBytes buffer, int index, bool)
{
    walked_ = 0;
    return run([&] {
        if (index == 0) {
            const RecordNumber wanted = positionOf(buffer);
            const Status status = load(buffer, existingFrom(wanted, 1));
            return hasRecord(status) && current_ == wanted ? Status::Done : status;
        }
        IndexTree keys = tree(index);
        const IndexTree::Place wanted = placeOf(index, structure().toStored(buffer), 0);
        const Status status = load(buffer, index, keys.atOrAfter(wanted));
        const bool exact = hasRecord(status) && structure().fullKey(index, image_) == wanted.key;
        return exact ? Status::Done : status;
    });
}

Status OwnBackend::notify(Status status, Operation operation, RecordNumber number) const
{
    const int file = notificationNumber();
    if (written(status) && file != 0 && file != noNotification && CrochetModificationFiche)
        CrochetModificationFiche(file, operation, number);
    return status;
}

Status OwnBackend::create(RecordBytes buffer, WriteMode)
{
    const Status status = run([&] {
        if (storage_->header().freeCount == 0 &&
            storage_->header().highest == storage_->header().capacity)
            return Status::Full;
        for (int index = 1; index <= structure().indexCount(); ++index)
            checkNotEmptied(index);
        Header& header = storage_->changeHeader();
        if (header.freeCount > 0) {
            current_ = tree(deletedIndex).first().number;
            if (!isZero(storage_->readRecord(current_)))
                storage_->failDamaged();
            tree(deletedIndex).remove({{}, current_});
            --header.freeCount;
        } else {
            current_ = ++header.highest;
        }
        image_ = structure().toStored(buffer);
        storage_->writeRecord(current_, image_);
        for (int index = 1; index <= structure().indexCount(); ++index)
            tree(index).insert(placeOf(index, image_, current_));
        positionOf(buffer) = current_;
        return Status::Done;
    });
    return notify(status, Operation::Create, current_);
}

Status OwnBackend::modify(RecordBytes buffer, WriteMode)
{
    const RecordNumber number = positionOf(buffer);
    if (number == 0)
        fatalRecordError(FatalRecordError::ModifyWithoutRecord, 0, storage_->name());
    const Status status = run([&] {
        if (!exists(number))
            return Status::RewriteRefused;
        // Read again: another workstation may have changed the keys since.
        const std::string before = storage_->readRecord(number);
        current_ = number;
        image_ = structure().toStored(buffer);
        std::vector<int> moved;
        for (int index = 1; index <= structure().indexCount(); ++index) {
            const IndexTree::Place old = placeOf(index, before, number);
            if (old.key != structure().fullKey(index, image_)) {
                tree(index).remove(old);
                moved.push_back(index);
            }
        }
        storage_->writeRecord(number, image_);
        for (const int index : moved)
            tree(index).insert(placeOf(index, image_, number));
        return Status::Done;
    });
    return notify(status, Operation::Modify, number);
}

Status OwnBackend::remove(RecordBytes buffer, WriteMode)
{
    const RecordNumber number = positionOf(buffer);
    if (number == 0)
        fatalRecordError(FatalRecordError::DeleteWithoutRecord, 0, storage_->name());
    const Status status = run([&] {
        if (!exists(number))
            return Status::Refused;
        const std::string before = storage_->readRecord(number);
        for (int index = 1; index <= structure().indexCount(); ++index)
            tree(index).remove(placeOf(index, before, number));
        storage_->writeRecord(number, std::string(before.size(), '\0'));
        Header& header = storage_->changeHeader();
        if (number == header.highest) {
            --header.highest;
        } else {
            ++header.freeCount;
            tree(deletedIndex).insert({{}, number});
        }
        unlock(number);
        current_ = 0;
        return Status::None;
    });
    return notify(status, Operation::Delete, number);
}

FileCounts OwnBackend::counts(bool)
{
    FileCounts counts{.failed = true};
    run([&] {
        const Header& header = storage_->header();
        const int used = int(header.highest - header.freeCount);
        counts = {int(header.capacity) - used, used};
        return Status::None;
    });
    return counts;
}

Status OwnBackend::lock(RecordBytes buffer, RecordNumber number)
{
    if (exclusive_)
        return Status::Done;
    if (number == 0)
        return Status::Gone;
    if (!storage_->lockRecord(number))
        return Status::Locked;
    locks_.insert(number);
    const Status status = run([&] { return exists(number) ? load(buffer, number) : Status::Gone; });
    if (hasRecord(status))
        return Status::Done;
    unlock(number);
    return status;
}

Status OwnBackend::unlock(RecordNumber number)
{
    locks_.erase(number);
    return exclusive_ || number == 0 || storage_->unlockRecord(number) ? Status::Done
                                                                       : Status::NotUnlocked;
}

std::vector<RecordNumber> OwnBackend::existingRecords()
{
    std::vector<RecordNumber> numbers;
    for (RecordNumber number = existingFrom(1, 1); number != 0;
         number = existingFrom(number + 1, 1))
        numbers.push_back(number);
    return numbers;
}

// Trusts neither the header's counts nor the indexes: a place that is not all zeros is a record.
std::vector<RecordNumber> OwnBackend::recordsFoundOnDisk()
{
    std::vector<RecordNumber> numbers;
    for (RecordNumber number = 1; number <= storage_->header().capacity; ++number) {
        if (!isZero(storage_->readRecord(number)))
            numbers.push_back(number);
    }
    return numbers;
}

Status OwnBackend::rebuild(int capacity, const std::vector<RecordNumber>& records)
{
    const auto layout = Header::of(structure(), storage_->preamble().dataOffset, capacity);
    if (!layout || !storage_->layOut(*layout))
        return Status::BlockNotWritten;
    Header& header = storage_->changeHeader();
    for (const RecordNumber number : records) {
        for (; ++header.highest < number; ++header.freeCount)
            tree(deletedIndex).insert({{}, header.highest});
        const std::string image = storage_->readRecord(number);
        for (int index = 1; index <= structure().indexCount(); ++index)
            tree(index).insert(placeOf(index, image, number));
    }
    return Status::None;
}

Status OwnBackend::grow(int capacity)
{
    const auto work = [&] {
        return capacity <= int(storage_->header().capacity) ? Status::None
                                                            : rebuild(capacity, existingRecords());
    };
    return run(work, true);
}

Status OwnBackend::reindex()
{
    return run([&] { return rebuild(int(storage_->header().capacity), recordsFoundOnDisk()); },
               true);
}

Status OwnBackend::fillFrom(OwnBackend& source, const std::function<void(int, int)>& progress)
{
    const auto copy = [&] {
        const std::vector<RecordNumber> records = source.storage_->leftByExclusiveUser()
                                                      ? source.recordsFoundOnDisk()
                                                      : source.existingRecords();
        int done = 0;
        for (const RecordNumber number : records) {
            std::string image = source.storage_->readRecord(number);
            image.resize(structure().storedLength());
            storage_->writeRecord(number, image);
            progress(++done, int(records.size()));
        }
        const Status status = rebuild(int(storage_->header().capacity), records);
        storage_->flush(true);
        return status;
    };
    return source.run([&] { return run(copy); });
}

} // namespace ravo::own
