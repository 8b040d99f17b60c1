#include "core/database/record_edit.h"

#include "core/database/audit/audit_trail.h"

#include <QStringList>

#include <algorithm>

namespace ravo {
namespace {

constexpr qsizetype longestText = 80;

std::function<ValueNotes(const TableDescription&)> findValueNotes;
LostCodeFinder lostCodeFinder;

ValueNotes notesOf(const TableDescription& table)
{
    return findValueNotes ? findValueNotes(table) : ValueNotes();
}

using Bytes = std::span<const std::uint8_t>;
using Value = std::vector<const FieldDescription*>;

Bytes partOf(Bytes record, const FieldDescription& field)
{
    return record.subspan(field.offset, field.size);
}

bool differs(Bytes a, Bytes b, const FieldDescription& field)
{
    return !std::ranges::equal(partOf(a, field), partOf(b, field));
}

bool differs(Bytes a, Bytes b, const Value& value)
{
    return std::ranges::any_of(value, [=](auto* field) { return differs(a, b, *field); });
}

void copy(const Value& value, Bytes from, RecordBytes to)
{
    for (const FieldDescription* field : value)
        std::ranges::copy(partOf(from, *field), to.begin() + field->offset);
}

QString textOf(const Value& fields, Bytes record)
{
    QStringList texts;
    for (const FieldDescription* field : fields) {
        const QString text = SUIVI_TexteChamp(*field, record).trimmed();
        if (!text.isEmpty())
            texts << text;
    }
    const QString all = texts.join(", ");
    return all.size() > longestText ? all.left(longestText) + "…" : all;
}

} // namespace

std::optional<LostCode> findLostCode(Database& base, const ChangedRecord& record)
{
    return lostCodeFinder ? lostCodeFinder(base, record) : std::nullopt;
}

void setLostCodeFinder(LostCodeFinder find)
{
    lostCodeFinder = std::move(find);
}

void setValueNotes(std::function<ValueNotes(const TableDescription&)> find)
{
    findValueNotes = std::move(find);
}

RecordEdit::RecordEdit(const TableDescription* table, RecordBytes edited)
    : table_(table), edited_(edited), before_(edited.begin(), edited.end())
{
}

void RecordEdit::load(std::span<const std::uint8_t> stored)
{
    std::ranges::copy(stored, edited_.begin());
    setRead(stored);
    markUnchanged();
}

void RecordEdit::setRead(std::span<const std::uint8_t> stored)
{
    read_.assign(stored.begin(), stored.end());
}

void RecordEdit::markUnchanged()
{
    before_.assign(edited_.begin(), edited_.end());
}

bool RecordEdit::modified() const
{
    return !std::ranges::equal(edited_, before_);
}

bool RecordEdit::isAsRead(std::span<const std::uint8_t> stored) const
{
    constexpr std::size_t head = sizeof(RecordPosition);
    return read_.empty() ||
           std::ranges::equal(stored.subspan(head), std::span(read_).subspan(head));
}

std::vector<RecordEdit::Fields> RecordEdit::values() const
{
    const std::span heads = notesOf(*table_).heads;
    std::vector<Fields> values(table_->fields.size());
    for (std::size_t rank = 0; rank < values.size(); ++rank)
        values[heads.empty() ? rank : heads[rank]].push_back(&table_->fields[rank]);
    std::erase_if(values, &Fields::empty);
    return values;
}

Clashes RecordEdit::merge(std::span<const std::uint8_t> stored)
{
    // The record keeps its own place in the file: the changes may come from another one.
    const std::span place = stored.first(sizeof(RecordPosition));
    std::ranges::copy(place, edited_.begin());
    std::ranges::copy(place, before_.begin());
    Clashes clashes;
    if (isAsRead(stored))
        return clashes;
    for (const Fields& value : values()) {
        if (!differs(read_, stored, value))
            continue;
        const bool mine = differs(edited_, before_, value);
        copy(value, stored, before_);
        if (!mine)
            copy(value, stored, edited_);
        if (differs(edited_, stored, value))
            clashes.push_back(clashOf(value));
    }
    setRead(stored);
    return clashes;
}

// `before_` holds the other side's value by now.
Clash RecordEdit::clashOf(const Fields& value)
{
    Fields differing;
    std::ranges::copy_if(value, std::back_inserter(differing),
                         [this](auto* field) { return differs(edited_, before_, *field); });
    const TableNotes* notes = notesOf(*table_).notes;
    Clash clash{.title = notes ? notes->titleOf(*value.front()) : QString(),
                .mine = textOf(differing, edited_),
                .theirs = textOf(differing, before_),
                .takeTheirs = [this, value] { copy(value, before_, edited_); }};
    clash.own = fieldValue(edited_, *differing.front());
    if (differing.size() == 1)
        clash.other = fieldValue(before_, *differing.front());
    return clash;
}

} // namespace ravo
