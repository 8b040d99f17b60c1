// A record while a user changes it: as it was read, and as he has it now. A save reads it again and
// puts only his own changes over it, so that nothing done meanwhile is undone, by another
// workstation or in another window of this one.
#pragma once

#include "core/database/generated.h"
#include "core/database/record_file.h"

#include <functional>
#include <optional>
#include <vector>

namespace ravo {

// A value that was changed on both sides. The user's own stands unless he takes the other.
struct Clash {
    QString title;
    QString mine;
    QString theirs;
    std::function<void()> takeTheirs;
    // Where the two lie, when they are one field that a screen may word better.
    ValueRef own = {};
    ValueRef other = {};
};
using Clashes = std::vector<Clash>;

// What a window edits beside its record, such as its lines, and writes with it.
class EditedPart {
public:
    virtual ~EditedPart() = default;
    // Whether the base still holds what was read.
    virtual bool isAsRead() = 0;
    // Puts the user's changes over what the base holds now.
    virtual Clashes merge() = 0;
};

class RecordEdit {
public:
    RecordEdit() = default;
    // `edited` is the buffer that his fields are bound to. Only merge() needs the table.
    RecordEdit(const TableDescription* table, RecordBytes edited);

    // The edited record becomes what the base holds.
    void load(std::span<const std::uint8_t> stored);
    // The base holds this, whatever was typed before it was read.
    void setRead(std::span<const std::uint8_t> stored);
    // What the edited record holds now is no change of the user's.
    void markUnchanged();

    bool modified() const;
    // The edited record before the user's changes.
    std::span<const std::uint8_t> before() const { return before_; }

    bool isAsRead(std::span<const std::uint8_t> stored) const;
    Clashes merge(std::span<const std::uint8_t> stored);

private:
    using Fields = std::vector<const FieldDescription*>;

    std::vector<Fields> values() const;
    Clash clashOf(const Fields& value);

    const TableDescription* table_ = nullptr;
    RecordBytes edited_;
    std::vector<std::uint8_t> read_;
    std::vector<std::uint8_t> before_; // as read, but for what the screen adjusted itself
};

template <RecordLayout R>
RecordBytes recordBytes(R& record)
{
    return {reinterpret_cast<std::uint8_t*>(&record), sizeof record};
}

// `stored` with the changes that lead from `read` to `edited`: those stand where both changed.
template <DictionaryRecord R>
R withChanges(R stored, R read, R edited)
{
    RecordEdit edit(&R::table(), recordBytes(read));
    edit.load(recordBytes(read));
    read = edited;
    edit.merge(recordBytes(stored));
    return read;
}

// The record before the changes, at an address that does not move.
template <RecordLayout R>
const R& recordBefore(const RecordEdit& edit)
{
    return *reinterpret_cast<const R*>(edit.before().data());
}

// What the company's dictionary says of a table: the titles of its fields, and for each the
// position of the first field of its value (none: each field is a value by itself).
struct ValueNotes {
    const TableNotes* notes = nullptr;
    std::span<const std::uint16_t> heads;
};
void setValueNotes(std::function<ValueNotes(const TableDescription&)> find);

// A code that a user has typed and that leads nowhere, as another window or workstation has deleted
// what it names.
struct LostCode {
    const FieldDescription* field = nullptr;
    QString title;
};
struct ChangedRecord {
    const TableDescription& table;
    std::span<const std::uint8_t> now;
    std::span<const std::uint8_t> before;
};
using LostCodeFinder = std::function<std::optional<LostCode>(Database&, const ChangedRecord&)>;
// The first among the changes. The data model knows where codes lead.
std::optional<LostCode> findLostCode(Database& base, const ChangedRecord& record);
void setLostCodeFinder(LostCodeFinder find);

} // namespace ravo
