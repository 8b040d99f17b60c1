#include "core/datamodel/lines/line_table.h"

#include "core/database/company/closed_company.h"
#include "core/database/database.h"
#include "core/database/sql/sql_verbs.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/failure_reports.h"
#include "core/runtime/exceptions.h"

#include <algorithm>
#include <cstring>

namespace ravo {
namespace {

// The head of every line record.
struct LineHead {
    RecordPosition position;
    UInt16 key;
    Int16 code;
};
constexpr std::size_t codeOffset = sizeof(LineHead) - sizeof(Int16);
constexpr std::size_t bodyOffset = sizeof(LineHead);

LineHead& headOf(RecordBytes bytes)
{
    return *reinterpret_cast<LineHead*>(bytes.data());
}

// A line's part and code as one number, which sorts by part and then by code.
int identity(int part, int code)
{
    return part << 16 | std::uint16_t(code);
}

Status seekLine(const RecordFile& file, int key, int code)
{
    SVIDER(file);
    headOf(file.buffer()).key = key;
    headOf(file.buffer()).code = code;
    return SCHERCHER(file, 1);
}

// `lines` are sorted. False if it was there.
bool insertSorted(std::vector<int>& lines, int line)
{
    const bool isLast = lines.empty() || lines.back() < line; // as when they are read
    const auto place = isLast ? lines.end() : std::ranges::lower_bound(lines, line);
    if (place != lines.end() && *place == line)
        return false;
    lines.insert(place, line);
    return true;
}

bool sameBody(std::span<const std::uint8_t> a, std::span<const std::uint8_t> b)
{
    return std::memcmp(a.data() + bodyOffset, b.data() + bodyOffset, a.size() - bodyOffset) == 0;
}

void copyBody(const void* from, RecordBytes to)
{
    std::memmove(to.data() + bodyOffset, static_cast<const std::uint8_t*>(from) + bodyOffset,
                 to.size() - bodyOffset);
}

} // namespace

int lineCode(const void* line)
{
    return static_cast<const LineHead*>(line)->code;
}

struct Class_BulletinRubrique::Part {
    PartDescription description;
    RecordFile file = {};
    std::vector<Slot*> byCode = {}; // by code, up to the highest that there was
    int count = 0;
    bool isRead = false; // all that the base holds under the key is in `stored_`
};

struct Class_BulletinRubrique::Slot {
    int part = 0;
    int code = 0; // 0 while the slot is free
    bool modified = false;
    std::vector<std::uint8_t> line;
    std::vector<std::uint8_t> asRead; // empty for a line added since
};

Class_BulletinRubrique::Class_BulletinRubrique(std::initializer_list<PartDescription> parts,
                                               const TDescripteurBase* bases)
    : bases_(bases)
{
    for (const PartDescription& part : parts)
        parts_.push_back({part});
}

Class_BulletinRubrique::~Class_BulletinRubrique() = default;

const F_PAI& Class_BulletinRubrique::parametres() const
{
    if (!bases_)
        return parametresPaie();
    if (!parametres_) {
        parametres_ = std::make_unique<Class_PAI>(bases_);
        parametres_->Charge();
    }
    return parametres_->fiche();
}

int Class_BulletinRubrique::partOf(const TableDescription& table) const
{
    for (std::size_t part = 0; part < parts_.size(); ++part) {
        if (parts_[part].description.table == &table)
            return int(part);
    }
    throw Error(QStringLiteral("Cette table n'a pas de lignes de %1")
                    .arg(QString::fromUtf8(table.name.data(), table.name.size())));
}

Class_BulletinRubrique::Slot* Class_BulletinRubrique::slotOf(int part, int code) const
{
    const std::vector<Slot*>& byCode = parts_[part].byCode;
    const std::uint16_t place = code;
    return place < byCode.size() ? byCode[place] : nullptr;
}

Class_BulletinRubrique::Slot& Class_BulletinRubrique::addSlot(int part, int code)
{
    if (freeSlots_.empty()) {
        // Room for the longest line, so that a slot never moves its bytes.
        Slot& slot = *slots_.emplace_back(std::make_unique<Slot>());
        for (const Part& any : parts_)
            slot.line.reserve(any.description.table->bufferSize);
        freeSlots_.push_back(&slot);
    }
    Slot& slot = *freeSlots_.back();
    freeSlots_.pop_back();

    slot.part = part;
    slot.code = code;
    slot.modified = false;
    slot.line.assign(parts_[part].description.table->bufferSize, 0);
    slot.asRead.clear();
    headOf(slot.line).key = key_;
    headOf(slot.line).code = code;
    std::vector<Slot*>& byCode = parts_[part].byCode;
    const std::uint16_t place = code;
    if (place >= byCode.size())
        byCode.resize(place + 1);
    byCode[place] = &slot;
    ++parts_[part].count;
    return slot;
}

void* Class_BulletinRubrique::find(int part, int code) const
{
    Slot* slot = slotOf(part, code);
    return slot ? slot->line.data() : nullptr;
}

int Class_BulletinRubrique::count() const
{
    return int(slots_.size() - freeSlots_.size());
}

bool Class_BulletinRubrique::contains(int code) const
{
    for (int part = 0; part < int(parts_.size()); ++part) {
        if (slotOf(part, code))
            return true;
    }
    return false;
}

bool Class_BulletinRubrique::hasRoom(int part) const
{
    const int inPartA = parts_.front().count;
    return part == 0 ? inPartA < capacities().partA : count() - inPartA < capacities().partB;
}

void* Class_BulletinRubrique::findOrAdd(int part, int code)
{
    if (void* line = find(part, code))
        return line;
    if (code == 0 || !hasRoom(part))
        return nullptr;
    Slot& slot = addSlot(part, code);
    slot.modified = true;
    return slot.line.data();
}

bool Class_BulletinRubrique::store(int part, const void* line)
{
    Slot* slot = slotOf(part, lineCode(line));
    if (!slot)
        return false;
    if (line != slot->line.data())
        copyBody(line, slot->line);
    slot->modified = true;
    return true;
}

void Class_BulletinRubrique::markAllModified()
{
    for (const auto& slot : slots_)
        slot->modified = true;
}

void Class_BulletinRubrique::remove(int part, int code)
{
    Slot* slot = slotOf(part, code);
    if (!slot)
        return;
    parts_[part].byCode[std::uint16_t(code)] = nullptr;
    slot->code = 0;
    std::ranges::fill(slot->line, 0);
    freeSlots_.push_back(slot);
    --parts_[part].count;
}

void Class_BulletinRubrique::Raz()
{
    // Handed out from the back, so that the slots of a fresh reading are in the order of the keys.
    freeSlots_.clear();
    for (auto slot = slots_.rbegin(); slot != slots_.rend(); ++slot) {
        if ((*slot)->code != 0)
            parts_[(*slot)->part].byCode[std::uint16_t((*slot)->code)] = nullptr;
        (*slot)->code = 0;
        freeSlots_.push_back(slot->get());
    }
    for (Part& part : parts_)
        part.count = 0;
}

std::vector<void*> Class_BulletinRubrique::linesOf(int part) const
{
    const std::vector<Slot*>& byCode = parts_[part].byCode;
    std::vector<void*> lines;
    lines.reserve(parts_[part].count);
    // Where the numbers are low, as those of cumuls, those that were added need no sorting.
    if (byCode.size() <= 4 * slots_.size()) {
        for (Slot* slot : byCode) {
            if (slot)
                lines.push_back(slot->line.data());
        }
        return lines;
    }
    for (const auto& slot : slots_) {
        if (slot->code != 0 && slot->part == part)
            lines.push_back(slot->line.data());
    }
    if (!std::ranges::is_sorted(lines, {}, lineCode))
        std::ranges::sort(lines, {}, lineCode);
    return lines;
}

Class_BulletinRubrique::Copy Class_BulletinRubrique::save() const
{
    Copy copy;
    copy.key = key_;
    copy.stored = stored_;
    for (const auto& slot : slots_) {
        if (slot->code != 0)
            copy.lines.push_back({slot->part, slot->modified, slot->line});
    }
    return copy;
}

void Class_BulletinRubrique::restore(const Copy& copy)
{
    Raz();
    readingCommitted_.reset();
    if (key_ != copy.key)
        stored_.clear();
    key_ = copy.key;
    for (const int line : copy.stored)
        insertSorted(stored_, line);
    for (const Copy::Line& line : copy.lines) {
        Slot& slot = addSlot(line.part, lineCode(line.bytes.data()));
        copyBody(line.bytes.data(), slot.line);
        slot.modified = line.modified;
    }
}

bool Class_BulletinRubrique::readBlock(std::span<const std::uint8_t> block,
                                       const BlockLayout& layout)
{
    Raz();
    stored_.clear();
    readingCommitted_.reset();
    if (qint64(block.size()) != layout.size())
        return false;

    for (int position = 0; position < layout.capacityA + layout.capacityB; ++position) {
        const bool inPartA = position < layout.capacityA;
        const auto bytes = block.first(inPartA ? layout.lineSizeA : layout.lineSizeB);
        block = block.subspan(bytes.size());

        const int code = *reinterpret_cast<const Int16*>(bytes.data());
        const int part = inPartA ? 0 : partOfCode(1, code);
        if (code == 0 || slotOf(part, code))
            continue;
        Slot& slot = addSlot(part, code);
        std::copy_n(bytes.begin(), std::min(bytes.size(), slot.line.size() - codeOffset),
                    slot.line.begin() + codeOffset);
        slot.modified = true;
    }
    return true;
}

std::vector<std::uint8_t> Class_BulletinRubrique::block(const BlockLayout& layout) const
{
    const int inPartA = parts_.front().count;
    if (inPartA > layout.capacityA || count() - inPartA > layout.capacityB)
        return {};

    std::vector<std::uint8_t> block(layout.size());
    auto nextA = block.begin();
    auto nextB = block.begin() + layout.capacityA * layout.lineSizeA;
    for (const auto& slot : slots_) {
        if (slot->code == 0)
            continue;
        auto& next = slot->part == 0 ? nextA : nextB;
        const std::size_t size = slot->part == 0 ? layout.lineSizeA : layout.lineSizeB;
        std::copy_n(slot->line.begin() + codeOffset, std::min(size, slot->line.size() - codeOffset),
                    next);
        next += size;
    }
    return block;
}

void Class_BulletinRubrique::Fermeture()
{
    Raz();
    stored_.clear();
    readingCommitted_.reset();
    parametres_.reset();
    for (Part& part : parts_)
        SFERMER(part.file);
}

bool Class_BulletinRubrique::openFiles()
{
    return std::ranges::all_of(parts_, [this](const Part& part) {
        const bool isOpen = part.file && !isOfClosedCompany(bases_, part.file);
        return isOpen || openTable(bases_, part.file, *part.description.table);
    });
}

bool Class_BulletinRubrique::readPart(int part)
{
    const RecordFile& file = parts_[part].file;
    GSOC_ExecuteRequeteStockee(bases_, file, parts_[part].description.request, {key_});

    Status status = seekLine(file, key_, 0);
    for (; hasRecord(status) && headOf(file.buffer()).key == key_; status = SAVANCER(file, 1)) {
        const int code = headOf(file.buffer()).code;
        if (code == 0)
            continue;
        Slot& slot = addSlot(part, code);
        std::ranges::copy(file.buffer(), slot.line.begin());
        slot.asRead = slot.line;
        insertSorted(stored_, identity(part, code));
    }
    return status != Status::Failed;
}

bool Class_BulletinRubrique::LireFichier(int key, int parts)
{
    Raz();
    stored_.clear();
    readingCommitted_.reset();
    key_ = key;
    if (key == 0)
        return true;
    if (!openFiles())
        return false;

    for (int part = 0; part < int(parts_.size()); ++part) {
        parts_[part].isRead = part == 0 || (parts >> part & 1);
        if (parts_[part].isRead && !readPart(part)) {
            Raz();
            stored_.clear();
            return false;
        }
    }
    readingCommitted_ = std::make_shared<bool>(false);
    parts_.front().file.database()->afterCommit([flag = readingCommitted_] { *flag = true; });
    return true;
}

// While this holds, a line is rewritten by its record number, or not at all when its bytes have not
// changed, and one that was not there is created with no search. It ends with our own first write,
// and with a rollback of the transaction that we read in, which may have undone lines: the base
// then drops its share of the flag without setting it.
bool Class_BulletinRubrique::baseIsAsRead(int key) const
{
    return key == key_ && readingCommitted_ &&
           (*readingCommitted_ || readingCommitted_.use_count() > 1);
}

bool Class_BulletinRubrique::deleteRemovedLines(int key)
{
    return std::ranges::all_of(stored_, [&](int line) {
        if (slotOf(line >> 16, line))
            return true;
        const RecordFile& file = parts_[line >> 16].file;
        return !found(seekLine(file, key, std::int16_t(line))) || written(SDETRUIRE(file));
    });
}

bool Class_BulletinRubrique::writeLine(const Slot& slot, int key, bool asRead)
{
    const RecordFile& file = parts_[slot.part].file;
    // Never taken out again: the deletion of a line may yet be rolled back.
    const bool mayBeStored = !insertSorted(stored_, identity(slot.part, slot.code));
    if (asRead && !slot.asRead.empty()) {
        if (sameBody(slot.line, slot.asRead))
            return true;
        std::copy_n(slot.asRead.begin(), bodyOffset, file.buffer().begin());
        copyBody(slot.line.data(), file.buffer());
        return written(SMODIFIER(file));
    }

    const auto create = [&] {
        headOf(file.buffer()) = {{}, std::uint16_t(key), std::int16_t(slot.code)};
        copyBody(slot.line.data(), file.buffer());
        return written(SCREER(file));
    };
    // Refused if somebody has created the line since.
    const bool isNew = asRead && !mayBeStored && parts_[slot.part].isRead;
    if (isNew && create())
        return true;
    if (!found(seekLine(file, key, slot.code)))
        return create();
    if (sameBody(slot.line, file.buffer()))
        return true;
    copyBody(slot.line.data(), file.buffer());
    return written(SMODIFIER(file));
}

bool Class_BulletinRubrique::EcrireFichier(int key)
{
    if (key == 0) {
        reportFailure(bases_, Echec::NumeroNul);
        return false;
    }
    if (!openFiles())
        return false;

    const bool asRead = baseIsAsRead(key);
    readingCommitted_.reset();

    Transaction transaction(parts_.front().file);
    if (!deleteRemovedLines(key))
        return false;
    for (const auto& slot : slots_) {
        if (slot->code == 0 || !slot->modified)
            continue;
        if (!writeLine(*slot, key, asRead))
            return false;
    }
    return transaction.commit();
}

} // namespace ravo
