#include "core/payroll/selection/work_file.h"

#include "core/database/keys.h"
#include "core/database/record_backend.h"
#include "core/payroll/employees/criteria.h"

#include <algorithm>
#include <map>

namespace ravo {
namespace {

KeySegment employeeField(std::string_view name)
{
    const TableDescription& table = F_SAL::table();
    return {std::uint16_t(table.field(name) - table.fields.data())};
}

std::vector<std::string_view> sortFieldsOf(int genre)
{
    using namespace GenreCritere;
    switch (genre) {
    case Matricule:
        return {"SA_Matricule"};
    case Departement:
        return {"OR_Departement"};
    case Service:
        return {"OR_Service"};
    case Unite:
        return {"OR_Unite"};
    case Categorie:
        return {"OR_Categorie"};
    case Etablissement:
        return {"ET_Etablissement"};
    case Nom:
    case NomDeNaissance:
        return {"SA_Nom", "SA_Prenom", "SA_Matricule"};
    default:
        return {};
    }
}

class MemoryWorkFile final : public RecordBackend {
public:
    MemoryWorkFile(std::vector<KeySegment> order, std::span<const SortValueField> values)
        : fields_(F_SAL::table().fields.begin(), F_SAL::table().fields.end()),
          order_(std::move(order))
    {
        table_.name = "TRISAL";
        table_.bufferSize = sizeof(F_SAL);
        for (const SortValueField& value : values) {
            order_.push_back({std::uint16_t(fields_.size())});
            fields_.push_back(
                {"CHAMP", value.type, std::uint16_t(table_.bufferSize), std::uint16_t(value.size)});
            table_.bufferSize += value.size;
        }
        descriptions_ = {IndexDescription{std::span(&number_, 1)}, IndexDescription{order_}};
        table_.fields = fields_;
        table_.indexes = descriptions_;
    }

    const TableDescription& table() const override { return table_; }

    Status first(RecordBytes buffer, int index) override
    {
        return read(buffer, index, entries(index).begin());
    }

    Status last(RecordBytes buffer, int index) override
    {
        return readBefore(buffer, index, entries(index).end());
    }

    Status next(RecordBytes buffer, int index) override
    {
        if (current_.empty())
            return first(buffer, index);
        return read(buffer, index, entries(index).upper_bound(entryKey(index, current_)));
    }

    Status previous(RecordBytes buffer, int index) override
    {
        if (current_.empty())
            return last(buffer, index);
        return readBefore(buffer, index, entries(index).lower_bound(entryKey(index, current_)));
    }

    Status search(RecordBytes buffer, int index, bool) override
    {
        const Index& all = entries(index);
        const std::string key = index == 0 ? entryKey(0, buffer) : keyOf(table_, index, buffer);
        const auto entry = index == 0 ? all.find(key) : all.lower_bound(key);
        const Status status = read(buffer, index, entry);
        return hasRecord(status) && entry->first.starts_with(key) ? Status::Done : status;
    }

    Status create(RecordBytes buffer, WriteMode) override
    {
        records_.emplace_back();
        positionOf(buffer) = RecordNumber(records_.size());
        enter(buffer);
        return Status::Done;
    }

    Status modify(RecordBytes buffer, WriteMode) override
    {
        if (!withdraw(positionOf(buffer)))
            return Status::RewriteRefused;
        enter(buffer);
        return Status::Done;
    }

    Status remove(RecordBytes buffer, WriteMode) override
    {
        return withdraw(positionOf(buffer)) ? Status::None : Status::Refused;
    }

    FileCounts counts(bool) override
    {
        constexpr int alwaysFree = 500;
        return {alwaysFree, int(indexes_[0].size())};
    }

    RecordNumber currentRecord() const override
    {
        return current_.empty() ? 0 : *reinterpret_cast<const RecordPosition*>(current_.data());
    }

    // Nobody else sees this file.
    Status lock(RecordBytes buffer, RecordNumber number) override
    {
        if (!exists(number))
            return Status::Gone;
        standOn(number, buffer);
        return Status::Done;
    }
    Status unlock(RecordNumber) override { return Status::Done; }

private:
    using Record = std::vector<std::uint8_t>;
    using Index = std::map<std::string, RecordNumber>;

    const Index& entries(int index) const
    {
        if (index < 0 || index >= int(indexes_.size()))
            fatalRecordError(FatalRecordError::UnknownIndex, index, "TRISAL");
        return indexes_[index];
    }

    // The record number ends every key: it orders equal ones.
    std::string entryKey(int index, std::span<const std::uint8_t> record) const
    {
        std::string key = index == 0 ? std::string() : keyOf(table_, index, record);
        return key.append(reinterpret_cast<const char*>(record.data()), sizeof(RecordPosition));
    }

    bool exists(RecordNumber number) const
    {
        return number >= 1 && number <= records_.size() && !records_[number - 1].empty();
    }

    void standOn(RecordNumber number, RecordBytes buffer)
    {
        current_ = records_[number - 1];
        std::ranges::copy(current_, buffer.begin());
    }

    Status read(RecordBytes buffer, int index, Index::const_iterator entry)
    {
        current_.clear();
        if (entry == entries(index).end())
            return Status::None;
        standOn(entry->second, buffer);
        return Status::Read;
    }

    Status readBefore(RecordBytes buffer, int index, Index::const_iterator entry)
    {
        const Index& all = entries(index);
        return read(buffer, index, entry == all.begin() ? all.end() : std::prev(entry));
    }

    void enter(RecordBytes buffer)
    {
        const RecordNumber number = positionOf(buffer);
        current_.assign(buffer.begin(), buffer.end());
        records_[number - 1] = current_;
        for (int index = 0; index < int(indexes_.size()); ++index)
            indexes_[index].emplace(entryKey(index, current_), number);
    }

    // The cursor keeps the record's keys, so that a walk goes on past it.
    bool withdraw(RecordNumber number)
    {
        if (!exists(number))
            return false;
        current_ = std::exchange(records_[number - 1], {});
        for (int index = 0; index < int(indexes_.size()); ++index)
            indexes_[index].erase(entryKey(index, current_));
        return true;
    }

    std::vector<FieldDescription> fields_;
    const KeySegment number_ = employeeField("SA_No_Salarie");
    std::vector<KeySegment> order_;
    std::array<IndexDescription, 2> descriptions_;
    TableDescription table_;

    std::vector<Record> records_; // by number; empty once deleted
    std::array<Index, 3> indexes_;
    Record current_;
};

RecordFile openOn(std::unique_ptr<RecordBackend> backend)
{
    RecordFile file;
    file.attach(std::move(backend));
    return file;
}

} // namespace

RecordFile createWorkFile(const F_SEL& selection)
{
    std::vector<KeySegment> order;
    for (const Critere& critere : criteresDe(selection)) {
        for (const std::string_view name : sortFieldsOf(critere.No))
            order.push_back(employeeField(name));
    }
    if (order.empty())
        order.push_back(employeeField("SA_Matricule"));
    return openOn(std::make_unique<MemoryWorkFile>(order, std::span<const SortValueField>()));
}

RecordFile createWorkFile(std::span<const SortValueField> values)
{
    return openOn(std::make_unique<MemoryWorkFile>(std::vector<KeySegment>(), values));
}

} // namespace ravo
